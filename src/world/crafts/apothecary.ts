/** A good alchemist's shop in town gives a bonus for brewing, cooking and setting stones there. */

import { BUILDING } from '../../core/codes/places';
import type { Uses } from '../uses';

const MIN_QUALITY = 14;

/** The bonus in this town, in steps. */
export const apothecarySteps = (world: Uses<'townHere'>): number =>
  Number(
    (world.townHere()?.sites ?? []).some(
      ({ building: { data } }) => data.buildingType === BUILDING.Alchemist && data.quality >= MIN_QUALITY,
    ),
  );
