/** The menu over a running game. */

import { saveGame } from '../../systems/saves/saveGame';
import { messageBox } from '../notify';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { showFeatures } from '../settings/featuresWindow';
import { showSettings } from '../settings/settingsWindow';
import { t } from '../words';
import { agoText } from './ago';
import { type MenuHost, pickSave } from './menuActions';
import { showLoadWindow, showSaveWindow } from './savesWindow';

/** What leaving would cost: everything, or what happened since the last save. */
function lossText(): string {
  const last = saveGame.lastSave;
  if (!last) return t('menu.exit.allLost');
  return t('menu.exit.lostSince', { when: agoText(last.savedAt, Date.now()) });
}

async function askToLeave(): Promise<boolean> {
  const buttons = [t('menu.exit.yes'), t('keys.cancel')];
  return (await messageBox(lossText(), { title: t('menu.exit.title'), buttons })) === 0;
}

/** A character of the shared world has one save, and nothing to choose. */
function saveNow(): void {
  const result = saveGame.quickSave();
  void messageBox(t(result.ok ? 'menu.save.saved' : result.reason), { title: t('menu.rail.save') });
}

/** Opens the menu over the game; the answer closes it. */
export function runEnhancedMenu({ onAction }: MenuHost): () => void {
  return showWindow(
    (close) => (
      <Window title={t('keys.action.pause')} size="small" onClose={close}>
        <ActionRow label={t('menu.rail.resume')} onPress={close} />
        <ActionRow label={t('menu.rail.save')} onPress={saveGame.keptElsewhere ? saveNow : showSaveWindow} />
        <ActionRow
          label={t('menu.rail.load')}
          disabled={saveGame.keptElsewhere}
          note={saveGame.keptElsewhere ? t('menu.load.rareziLockedWhy') : undefined}
          onPress={() =>
            showLoadWindow(({ slot }) => {
              pickSave(slot);
              close();
              onAction('load');
            })
          }
        />
        <ActionRow label={t('menu.rail.settings')} onPress={() => showSettings()} />
        <ActionRow label={t('menu.rail.features')} onPress={() => showFeatures()} />
        <ActionRow
          label={t('menu.exit.title')}
          note={t('menu.exit.blurb')}
          onPress={async () => {
            if (!(await askToLeave())) return;
            close();
            onAction('leave');
          }}
        />
      </Window>
    ),
    () => onAction('resume'),
  );
}
