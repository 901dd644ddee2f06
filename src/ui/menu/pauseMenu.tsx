/** The menu over a running game. */

import { useSignal } from '@preact/signals';
import type { Action } from '../../systems/input/actions';
import { MENU_BUTTONS, menuButtonName, ONLINE_MENU_BUTTONS } from '../../systems/input/handButtons';
import { input } from '../../systems/input/input';
import { saveGame } from '../../systems/saves/saveGame';
import type { SlotEntry } from '../../systems/saves/saveSlots';
import { labelled } from '../../text/compose';
import { announce } from '../announce';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionKey, ChoosePrompt, KeyButton } from '../parts/keyPrompt';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { showFeatures } from '../settings/featuresWindow';
import { showSettings } from '../settings/settingsWindow';
import { t } from '../words';
import { agoText } from './ago';
import { type MenuHost, pickSave } from './menuActions';
import { showOverhauls } from './overhaulsWindow';
import { showLoadWindow, showSaveWindow } from './savesWindow';
import { showTutorials } from './tutorialsWindow';
import { askToLeave, askToLoad } from './unsavedPlay';

/**
 * Each way out of the menu closes the window before it starts what follows, so that a loaded game
 * or a triggered action does not begin under an open menu.
 */
function PauseMenu({ close, onAction }: MenuHost & { close(): void }) {
  // Empty until a save succeeds in this menu; from then on it replaces the time of the last save
  // in the save row.
  const note = useSignal('');
  // With an external store, the save row saves directly instead of opening the list of slots,
  // loading is disabled with an explanation, and further buttons appear.
  const online = saveGame.usesExternalStore;
  const last = saveGame.lastSave;
  // Shared by the quick save and the save window, so both confirm in the same way: visibly in the
  // row and through `announce`.
  const saved = () => {
    note.value = t('menu.save.saved');
    announce(note.value);
  };
  // A failed save comes back as a result, not as an exception. Its `reason` is the key of the text
  // shown to the player.
  const saveNow = () => {
    const result = saveGame.quickSave();
    if (result.ok) saved();
    else void messageBox(t(result.reason), { title: t('menu.rail.save') });
  };
  // The player may refuse, and then the menu stays open with nothing changed. The slot must be
  // picked before `onAction`, because the action `load` does not carry it.
  const load = async ({ slot }: SlotEntry) => {
    if (!(await askToLoad())) return;
    pickSave(slot);
    close();
    onAction('load');
  };
  // Asks first, as `load` does; a refusal leaves the menu open.
  const leave = async () => {
    if (!(await askToLeave())) return;
    close();
    onAction('leave');
  };
  // Unavailable actions are left out of the common buttons, while the online ones are added
  // without this test. Availability is read on each render.
  const actions = [
    ...MENU_BUTTONS.map(([action]) => action).filter((action) => input.isAvailable(action)),
    ...(online ? ONLINE_MENU_BUTTONS : []),
  ];
  // For the buttons on the right: the menu closes first, then the action is triggered as if its
  // key had been pressed.
  const go = (action: Action) => {
    close();
    input.trigger(action);
  };
  return (
    <Window
      title={t('keys.action.pause')}
      onClose={close}
      footer={
        <>
          <ChoosePrompt label={t('keys.window.choose')} />
          <KeyButton does={{ action: 'quickSave' }} label={t('menu.rail.saveNow')} onPress={saveNow} />
        </>
      }
    >
      <div class="halves">
        <div>
          <ActionRow label={t('menu.rail.resume')} onPress={close} />
          <ActionRow
            label={t('menu.rail.save')}
            note={
              note.value ||
              labelled(
                t('menu.exit.lastSave'),
                last ? agoText(last.savedAt, Date.now()) : t('menu.exit.none'),
              )
            }
            onPress={online ? saveNow : () => showSaveWindow(saved)}
          />
          <ActionRow
            label={t('menu.rail.load')}
            disabled={online}
            value={online ? t('menu.load.rareziLocked') : undefined}
            note={online ? t('menu.load.rareziLockedWhy') : undefined}
            onPress={() => showLoadWindow((entry) => void load(entry))}
          />
          <ActionRow opens label={t('menu.rail.settings')} onPress={() => showSettings()} />
          <ActionRow opens label={t('menu.rail.features')} onPress={() => showFeatures()} />
          <ActionRow opens label={t('menu.rail.overhauls')} onPress={showOverhauls} />
          <ActionRow opens label={t('pause.tab.tutorials')} onPress={showTutorials} />
          <ActionRow label={t('menu.exit.title')} note={t('menu.exit.blurb')} onPress={leave} />
        </div>
        <nav class="ways">
          {actions.map((action) => (
            <Button key={action} onPress={() => go(action)}>
              {menuButtonName(action)} <ActionKey action={action} />
            </Button>
          ))}
        </nav>
      </div>
    </Window>
  );
}

/** Opens the menu over the game. Returns the function that closes it. */
export const runEnhancedMenu = ({ onAction }: MenuHost): (() => void) =>
  showWindow(
    (close) => <PauseMenu close={close} onAction={onAction} />,
    () => onAction('resume'),
  );
