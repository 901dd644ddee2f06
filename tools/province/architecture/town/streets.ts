/** The blocks that towns are made of. Streets cross in the middle of each, so that they meet across its edges. */

import type { TownBlock } from '../../../../src/assets/records';
import { GROUND } from '../../../../src/core/codes/ground';
import type { ModelStore } from '../stage';
import { BlockBuilder } from './blockBuilder';

/** Where the streets run, and how far the house fronts stand from their middle. */
const STREET = 51.2;
const FRONT = 4.2;

export function buildTownBlocks(store: ModelStore): TownBlock[] {
  const block = new BlockBuilder(store, 'STREET01.RMB');
  block.pave(GROUND.Cobbles, [7, 8], [0, 15]);
  block.pave(GROUND.Cobbles, [0, 15], [7, 8]);
  block.house('tavern', 36, STREET - FRONT, 0);
  block.house('generalStore', 66, STREET + FRONT, Math.PI);
  block.at([STREET + 4.5, 0, STREET - 4.5], 0, (stage) => stage.lamp('streetLamp', [0, 0, 0]));
  return [block.finish()];
}
