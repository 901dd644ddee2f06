/** A town's apothecary is a help to whoever brews, cooks or sets stones there, if the shop is a good one. */

import { BUILDING } from '../../core/codes/places';
import type { Uses } from '../uses';

const GOOD = 14;

/** Steps that the apothecary of the town at hand lends. */
export const apothecarySteps = (world: Uses<'townHere'>): number =>
  Number(
    (world.townHere()?.sites ?? []).some(
      ({ building: { data } }) => data.buildingType === BUILDING.Alchemist && data.quality >= GOOD,
    ),
  );
