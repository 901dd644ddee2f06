/** The player's choice of an installed font for all text but headings. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { getPref, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { compareNames } from '../../text/textManager';
import { pickFromList } from '../parts/pickFromList';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

/** Browsers list the installed fonts only with the player's permission. */
interface FontHolder {
  /**
   * Optional because not every browser has this function. Each entry describes one face, so a
   * family with a regular and a bold face appears twice.
   */
  queryLocalFonts?(): Promise<readonly { readonly family: string }[]>;
}

export function FontRow() {
  const note = useSignal('');
  const font = useSignal(getPref('font'));
  // Keeps the shown name in step with the preference, also when it is changed elsewhere. The empty
  // dependency list subscribes once, and the value returned by watchPref serves as the effect's
  // cleanup.
  useEffect(() => watchPref('font', (name) => (font.value = name)), []);
  const choose = async () => {
    try {
      // A browser without the function gives undefined here, which becomes an empty list and so
      // the same note as a computer without fonts.
      const faces = (await (window as FontHolder).queryLocalFonts?.()) ?? [];
      // The Set reduces the faces to one entry per family before sorting.
      const families = [...new Set(faces.map(({ family }) => family))].sort(compareNames);
      note.value = families.length === 0 ? t('menu.font.none') : '';
      // The note is already set at this point, and a list with only the game's own font would
      // offer no choice.
      if (families.length === 0) return;
      pickFromList(
        [t('menu.font.own'), ...families],
        (index) => setPref('font', index === 0 ? '' : families[index - 1]!),
        t('menu.font.pickBelow', { n: families.length }),
      );
    } catch (error) {
      // A refused permission makes the call reject and ends up here. The player sees the same note
      // as for an empty list, and the chosen font stays as it was.
      console.warn('[fonts] the faces of this computer cannot be listed:', error);
      note.value = t('menu.font.none');
    }
  };
  return (
    <ActionRow
      label={t('menu.font.installed')}
      note={note.value}
      value={font.value || t('menu.font.own')}
      onPress={() => void choose()}
    />
  );
}
