/** Models that wilderness layouts refer to by number. */

import type { ModelStore } from '../stage';
import { CAMPS } from './camps';
import { ROADS } from './roads';
import { ROCKS } from './rocks';
import { RUINS } from './ruins';

export function addWildModels(store: ModelStore): void {
  for (const [id, draw] of [...CAMPS, ...RUINS, ...ROCKS, ...ROADS]) store.named(`wild ${id}`, draw, id);
}
