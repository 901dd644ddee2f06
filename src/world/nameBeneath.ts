/** What lies under a town, as a door, a map and a quest call it: the town itself stands above. */

import type { LocationRecord } from '../assets/records';
import { isTown } from '../core/codes/places';
import { t } from '../text/textManager';

/** Empty for a dungeon that is a place of its own. */
export const nameBeneath = ({ name, mapTableData }: LocationRecord): string =>
  isTown(mapTableData.locationType) ? t('place.beneath', { name }) : '';
