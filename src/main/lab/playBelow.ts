/** Play without a world: windows open by their own keys and buttons, and questions come up by themselves. */

import type { Entity } from '../../rules/entity';
import { type Action, DEFAULT_KEYS } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import { runEnhancedMenu } from '../../ui/menu/pauseMenu';
import { messageBox } from '../../ui/notify';
import { ChatBox } from '../../ui/online/chatBox';
import { yesNo } from '../../ui/parts/messageBox';
import { closeAllWindows } from '../../ui/parts/windowStack';

/** Actions whose key opens a window, and its name in the lab. */
const OPENS = {
  inventory: 'inventory',
  characterSheet: 'stats',
  castSpell: 'spells',
  logBook: 'journal',
  travelMap: 'travel',
  automap: 'town',
} as const satisfies Partial<Record<Action, string>>;

type Windows = Readonly<Record<string, (entity: Entity) => void>>;

/** What tests of the windows may call: all of it by name in the page. */
export function playBelow(windows: Windows, someone: () => Entity): Readonly<Record<string, unknown>> {
  let chat: ChatBox | undefined;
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
    /** The answer is -1 for a question that was closed. */
    askInPlay: () => {
      Object.assign(globalThis, { answered: null });
      const box = messageBox('Your purse, or your life?', { buttons: yesNo() }).addNext('They ride on.');
      void box.then((answered) => Object.assign(globalThis, { answered }));
    },
    writeInChat: () => chat?.open(),
  };
}
