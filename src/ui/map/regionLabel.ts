/** The label below the classic travel map. */

import { engineText } from '../../text/textManager';
import { t } from '../words';

export function regionLabel(at: {
  /** The region whose map is open; null if the whole province is shown. */
  readonly open: string | null;
  /** The region under the pointer; empty at sea. */
  readonly under: string;
  /** The place under the pointer. */
  readonly place: string | null;
}): string {
  const { open, under, place } = at;
  if (open !== null && place !== null) return t('travel.regionPlace', { region: under, place });
  if (open !== null && under && under !== open)
    return engineText('switchToRegion', t('travel.switchTo', { region: under }), under);
  return under;
}
