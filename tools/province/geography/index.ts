/** Geography of the sample province: heights, climates, regions, roads and places. */

import type { MapPlanes } from '../../../src/assets/classic/mapsFile';
import { seededRandom } from '../../../src/core/random';
import type { PlacePlan, PlaceRequest } from '../parts';
import { drawBorders } from './borders';
import { fineHeights, growRelief, reliefBytes } from './relief';
import { layRoads } from './roads';
import { type Settlement, settle } from './settle';
import { Sites } from './sites';

export interface Geography extends Settlement {
  readonly heights: Uint8Array;
  readonly fineHeights: Uint8Array;
  readonly planes: MapPlanes;
}

const SEED = 405;

export function makeGeography(planPlace: (request: PlaceRequest) => PlacePlan): Geography {
  // `Sites` and `settle` share this generator, so the order of the calls matters: one more draw in
  // the first changes what the second gets.
  const random = seededRandom(SEED);
  const relief = growRelief();
  const borders = drawBorders(relief);
  const sites = new Sites(relief, borders, random);
  // The callback lets `settle` lay roads for a list of places while it works. The roads in the
  // result are laid again, from the final places.
  const settlement = settle(sites, borders, random, planPlace, (places) => layRoads(relief, places).roads);
  return {
    ...settlement,
    heights: reliefBytes(relief),
    fineHeights: fineHeights(sites.calm),
    planes: { ...borders, ...layRoads(relief, settlement.places) },
  };
}
