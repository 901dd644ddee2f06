/** Name of the dungeon under a town, which differs from the town's own name. */

import type { LocationRecord } from '../assets/records';
import { isTown } from '../core/codes/places';
import { nameOfPlace } from '../land/places/placeNames';
import { t } from '../text/textManager';

/** Empty for dungeons that are places of their own. */
export const nameBeneath = (location: LocationRecord): string =>
  isTown(location.mapTableData.locationType) ? t('place.beneath', { name: nameOfPlace(location) }) : '';
