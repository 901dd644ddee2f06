/**
 * Simulates play without a world, for tests of windows: they open by their keys and buttons, and message boxes pop up.
 */

import { CharacterCreation } from '../../rules/character/chargen';
import type { Entity } from '../../rules/entity';
import { type Action, DEFAULT_KEYS } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import { mountEnhancedChargen } from '../../ui/character/enhancedChargen';
import { runEnhancedMenu } from '../../ui/menu/pauseMenu';
import { messageBox } from '../../ui/notify';
import { ChatBox } from '../../ui/online/chatBox';
import { yesNo } from '../../ui/parts/messageBox';
import { closeAllWindows } from '../../ui/parts/windowStack';

/** Actions that open a window, and the window's name in the lab. */
const OPENS = {
  inventory: 'inventory',
  characterSheet: 'stats',
  castSpell: 'spells',
  logBook: 'journal',
  travelMap: 'travel',
  automap: 'town',
} as const satisfies Partial<Record<Action, string>>;

type Windows = Readonly<Record<string, (entity: Entity) => void>>;

/** Functions for tests, which call them as globals of the page. */
export function playBelow(windows: Windows, someone: () => Entity): Readonly<Record<string, unknown>> {
  let chat: ChatBox | undefined;
  const creation = new CharacterCreation();
  const begin = () => {
    const canvas = document.createElement('canvas');
    document.body.append(canvas);
    input.attach(canvas);
    for (const [action, name] of Object.entries(OPENS))
      input.onPressed(action as Action, () => windows[name]!(someone()));
    input.onPressed('pause', () => runEnhancedMenu({ onAction: () => {} }));
    chat = new ChatBox(
      document.body,
      () => {},
      () => {},
    );
    const frame = () => {
      input.update();
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  };
  return {
    padButtons: () =>
      Object.fromEntries(
        [...(Object.keys(OPENS) as Action[]), 'pause' as const].map((action) => [
          action,
          Number(DEFAULT_KEYS[action].pad?.slice('Pad'.length)),
        ]),
      ),
    playBelow: () => {
      closeAllWindows();
      if (!chat) begin();
      return new Promise((seen) => requestAnimationFrame(() => requestAnimationFrame(seen)));
    },
    /** `answered` becomes the button's index, or -1 if the box was closed. */
    askInPlay: () => {
      Object.assign(globalThis, { answered: null });
      const box = messageBox('Your purse, or your life?', { buttons: yesNo() }).addNext('They ride on.');
      void box.then((answered) => Object.assign(globalThis, { answered }));
    },
    writeInChat: () => chat?.open(),
    /** Always for the same character, as after a step back. */
    makeOwnClass: () => {
      creation.applyHit({ customClass: true });
      void mountEnhancedChargen(creation);
    },
  };
}
