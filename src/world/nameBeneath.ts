/** Name of the dungeon under a town, which differs from the town's own name. */

import type { LocationRecord } from '../assets/records';
import { isTown } from '../core/codes/places';
import { t } from '../text/textManager';

/** Empty for dungeons that are places of their own. */
export const nameBeneath = ({ name, mapTableData }: LocationRecord): string =>
  isTown(mapTableData.locationType) ? t('place.beneath', { name }) : '';
