/** Clockwise quarter turns around the centre of a block. */

import type { WallSide } from '../kit/rooms';
import { MIDDLE, type Spot } from './dungeonBuilder';

export type Turns = 0 | 1 | 2 | 3;

/** The order of the sides in clockwise rotation. */
const ROUND: readonly WallSide[] = ['south', 'west', 'north', 'east'];

export const turnedSide = (side: WallSide, turns: Turns): WallSide =>
  ROUND[(ROUND.indexOf(side) + turns) % 4]!;

export function turnedSpot([x, z]: Spot, turns: Turns): Spot {
  let [dx, dz] = [x - MIDDLE, z - MIDDLE];
  for (let turn = 0; turn < turns; turn++) [dx, dz] = [dz, -dx];
  return [dx + MIDDLE, dz + MIDDLE];
}
