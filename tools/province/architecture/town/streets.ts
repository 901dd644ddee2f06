/** All town blocks. */

import type { TownBlock } from '../../../../src/assets/records';
import type { Land } from '../houses/designs';
import type { ModelStore } from '../stage';
import { buildCountryside } from './countryside';
import { buildDelves } from './delves';
import { buildDistricts } from './districts';
import { buildHarbours } from './harbour';
import { buildQuarters } from './quarters';
import { buildRim } from './rim';

/**
 * Runs the same five builders for a northern and a southern land and joins their blocks in one
 * flat list, northern ones first. The delves are added once at the end, built from the northern
 * land alone.
 */
export function buildTownBlocks(store: ModelStore): TownBlock[] {
  const north: Land = { store, manner: 'northern' };
  const blocks = ([north, { store, manner: 'southern' }] as const).flatMap((land) => [
    ...buildDistricts(land),
    ...buildQuarters(land),
    ...buildRim(land),
    ...buildHarbours(land),
    ...buildCountryside(land),
  ]);
  return [...blocks, ...buildDelves(north)];
}
