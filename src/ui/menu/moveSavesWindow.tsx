/** Exports saves to move them to another computer, and imports them. */

import { pickFiles, saveFile, unpackPicked } from '../../systems/data/pickedFiles';
import { writeZip } from '../../systems/data/zip';
import { pageStorage } from '../../systems/pageStorage';
import { exportSaves, importSaves, SAVE_FILES } from '../../systems/saves/moveSaves';
import { saveGame } from '../../systems/saves/saveGame';
import type { SlotEntry } from '../../systems/saves/saveSlots';
import { withMore } from '../../text/compose';
import { NoticeLine, useNotice } from '../parts/notice';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { agoText } from './ago';
import { slotName } from './saveTile';

/** The player's name for a save, or its character and place. */
const nameOf = ({ info }: SlotEntry): string =>
  info ? info.title || withMore(info.name, info.place) : t('menu.save.broken');

/**
 * Both directions of a move end in a line at the foot of this window, through `notice`, so the
 * window stays open for another export or import.
 */
function MoveSavesWindow({ close }: { close(): void }) {
  const notice = useNotice();
  // Undefined when the page does not run in the desktop shell; the message then uses the web text,
  // which gets no path.
  const path = window.corvelShell?.savesPath;

  // Takes the word `folder` or a list of file extensions, unpacks what was picked and hands it to
  // `importSaves`. An error in either step ends in the refusal below.
  const take = async (wanted: 'folder' | readonly string[]) => {
    // Screenshots are stored under their save's name, which another archive may also use.
    const files = await pickFiles(wanted, false);
    // Nothing was picked, so the window stays as it was, without a notice.
    if (!files) return;
    try {
      const found = await unpackPicked(files, SAVE_FILES);
      const moved = importSaves(found, pageStorage, saveGame.slots);
      // The three counts are added up for the choice of text: an archive whose saves were all
      // skipped or failed still reports its counts, and only 0 + 0 + 0 says that nothing was
      // found.
      const { n, skipped, failed } = moved;
      notice.say(
        t(n + skipped + failed > 0 ? 'menu.transfer.imported' : 'menu.transfer.noneIn', {
          ...moved,
        }),
      );
    } catch (error) {
      // Only the first file is named in the message, even if a whole folder was picked.
      const [file] = files;
      notice.refuse(
        t('menu.transfer.readFailed', {
          file: file?.name ?? '',
          error: error instanceof Error ? error.message : String(error),
        }),
      );
    }
  };
  /** All saves, or only one. */
  const give = async (only?: SlotEntry) => {
    // Without an entry the slot is undefined, which asks for all saves.
    const files = exportSaves(pageStorage, saveGame.slots, only?.slot);
    if (files.length === 0) {
      notice.refuse(t('menu.transfer.nothing'));
      return;
    }
    try {
      // Each run of characters other than letters, digits and spaces becomes one space, so that a
      // title can serve as a file name. “Dawn?” gives `Dawn.zip`, while “???” is empty after
      // trimming and gives `Saves.zip`, like an export of all saves.
      const name = only ? nameOf(only).replace(/[^\p{L}\p{N} ]+/gu, ' ') : '';
      if (await saveFile(`${name.trim() || 'Saves'}.zip`, writeZip(files)))
        notice.say(t('menu.transfer.exported'));
    } catch (error) {
      console.error('[save] the saves could not be handed out:', error);
      notice.refuse(t('menu.transfer.exportFailed'));
    }
  };

  const giveOne = () => {
    // The list is read once, because the index that comes back from the picker must point into the
    // same array the labels were made from.
    const entries = saveGame.slots.list();
    const labels = entries.map((entry) => {
      const ago = entry.info ? ` · ${agoText(entry.info.savedAt, Date.now())}` : '';
      return `${nameOf(entry)} · ${slotName(entry)}${ago}`;
    });
    pickFromList(labels, (at) => void give(entries[at]!), t('menu.transfer.exportOne'));
  };

  return (
    <Window title={t('menu.transfer.title')} size="middle" onClose={close}>
      <p class="message">{path ? t('menu.transfer.app', { path }) : t('menu.transfer.web')}</p>
      <ActionRow label={t('menu.transfer.export')} onPress={() => void give()} />
      <ActionRow
        opens
        label={t('menu.transfer.exportOne')}
        disabled={saveGame.slots.list().length === 0}
        onPress={giveOne}
      />
      <ActionRow label={t('menu.transfer.importZip')} onPress={() => void take(['.zip'])} />
      <ActionRow label={t('menu.transfer.importFolder')} onPress={() => void take('folder')} />
      <NoticeLine of={notice} />
    </Window>
  );
}

export const showMoveSaves = (onClose: () => void): (() => void) =>
  showWindow((close) => <MoveSavesWindow close={close} />, onClose);
