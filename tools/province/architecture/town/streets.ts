/** Every block of the towns. */

import type { TownBlock } from '../../../../src/assets/records';
import type { ModelStore } from '../stage';
import { buildCountryside } from './countryside';
import { buildDelves } from './delves';
import { buildDistricts } from './districts';
import { buildHarbours } from './harbour';
import { buildRim } from './rim';

export function buildTownBlocks(store: ModelStore): TownBlock[] {
  return [
    ...buildDistricts(store),
    ...buildRim(store),
    ...buildHarbours(store),
    ...buildCountryside(store),
    ...buildDelves(store),
  ];
}
