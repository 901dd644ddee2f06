/** Tells the player what of their save this build could not read, before they play on without it. */

import { currentLanguage } from '../../text/textManager';
import { messageBox } from '../notify';
import { t } from '../words';

/** Takes the keys of the sections that are missing, wholly or in part. */
export function showMissing(sections: readonly string[]): void {
  if (sections.length === 0) return;
  const names = new Set(sections.map((section) => t(`menu.save.part.${section}`)));
  const parts = new Intl.ListFormat(currentLanguage()).format(names);
  void messageBox(t('menu.save.missingParts', { parts }), { title: t('menu.rail.load') });
}
