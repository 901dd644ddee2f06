/** Reefs in the open sea. They rise from the bed to a depth that divers can reach, and have a shaft in their middle. */

import { TILE_METRES } from '../../core/units';
import { RING_SIDE } from '../ground/heights';
import { hashPoint } from '../ground/noise';

/** One in this many map pixels of the open sea has a reef. */
const PIXELS_PER_REEF = 24;
/** Depth of the reef's flat top, and of the shaft's floor, in metres. */
const [TOP, SHAFT] = [14, 22];
/**
 * Distances from the middle in metres: end of the shaft's floor, end of its wall, and start of the reef's outer slope.
 */
const [FLOOR, WALL, EDGE] = [9.4, 15, 30];
/** Slope of its sides, in metres per metre. */
const STEEP = 0.85;
/**
 * Smallest distance of its middle from the map pixel's edge, and range beyond that, in tiles: the whole reef must fit
 * in.
 */
const [NEAREST, SPREAD] = [46, 36];

export interface Reef {
  /** Middle of the shaft: metres east and north of the map pixel's corner. */
  readonly x: number;
  readonly z: number;
  /** Random from 0 to 1. To select a fraction of all reefs, take those below it. */
  readonly rank: number;
}

/** The reef of a map pixel, if it is all open sea; null for most. */
export function reefOn(px: number, py: number): Reef | null {
  if (hashPoint(px, py, 91) * PIXELS_PER_REEF >= 1) return null;
  const along = (salt: number) => (NEAREST + Math.floor(hashPoint(px, py, salt) * SPREAD)) * TILE_METRES;
  return { x: along(92), z: along(93), rank: hashPoint(px, py, 94) };
}

function heightOf(away: number): number {
  if (away < WALL) return away < FLOOR ? -SHAFT : -SHAFT + ((away - FLOOR) / (WALL - FLOOR)) * (SHAFT - TOP);
  return -TOP - Math.max(0, away - EDGE) * STEEP;
}

/** `ringed` are the heights of the map pixel with their border. Does nothing if any of it is near the surface. */
export function raiseReef(ringed: Float32Array, px: number, py: number): void {
  const reef = reefOn(px, py);
  if (!reef || ringed.some((height) => height > -TOP)) return;
  for (let column = 1; column < RING_SIDE - 1; column++) {
    const east = (column - 1) * TILE_METRES - reef.x;
    for (let row = 1; row < RING_SIDE - 1; row++) {
      const away = Math.hypot(east, (row - 1) * TILE_METRES - reef.z);
      const at = column * RING_SIDE + row;
      const height = heightOf(away);
      // The shaft is cut into the reef, whatever the depth of the bed.
      ringed[at] = away < EDGE ? height : Math.max(ringed[at]!, height);
    }
  }
}

/** Whether there is a reef, by the height at its shaft. */
export const hasReef = (heightOfShaft: number): boolean => Math.abs(heightOfShaft + SHAFT) < 0.5;
