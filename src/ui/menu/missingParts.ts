/** Tells the player which parts of their save this version could not read. */

import { messageBox } from '../notify';
import { t } from '../words';

/** `sections` are the keys of sections that are missing completely or in part. */
export function showMissingParts(sections: readonly string[]): void {
  if (sections.length === 0) return;
  const parts = [...new Set(sections.map((section) => t(`menu.save.part.${section}`)))];
  void messageBox(t('menu.save.missingParts', { parts }), { title: t('menu.rail.load') });
}
