/** Reefs that rise from the bed of the open sea to where a diver reaches them, each with a shaft in its middle. */

import { TILE_METRES } from '../../core/units';
import { RING_SIDE } from '../ground/heights';
import { hashPoint } from '../ground/noise';

/** One map pixel of the open sea in so many has one. */
const REEF_IN = 24;
/** Metres under the water: its level top, and the bed of its shaft. */
const [TOP, SHAFT] = [14, 22];
/** Metres from its middle: as far as the shaft is level, where its wall ends, and where the reef begins to fall. */
const [FLOOR, WALL, EDGE] = [9.4, 15, 30];
/** Metres that it falls in each metre. */
const STEEP = 0.85;
/** Tiles from the map pixel's edge between which its middle lies: all of it has to find room. */
const [NEAREST, SPREAD] = [46, 36];

export interface Reef {
  /** The middle of its shaft: metres east and north of the map pixel's corner. */
  readonly x: number;
  readonly z: number;
  /** From 0 to 1: those below a share are so many of all. */
  readonly rank: number;
}

/** The reef of a map pixel, where there is open sea all over it; null for most. */
export function reefOn(px: number, py: number): Reef | null {
  if (hashPoint(px, py, 91) * REEF_IN >= 1) return null;
  const along = (salt: number) => (NEAREST + Math.floor(hashPoint(px, py, salt) * SPREAD)) * TILE_METRES;
  return { x: along(92), z: along(93), rank: hashPoint(px, py, 94) };
}

function heightOf(away: number): number {
  if (away < WALL) return away < FLOOR ? -SHAFT : -SHAFT + ((away - FLOOR) / (WALL - FLOOR)) * (SHAFT - TOP);
  return -TOP - Math.max(0, away - EDGE) * STEEP;
}

/** `ringed` are the map pixel's heights with their ring; where any land is near, nothing rises. */
export function raiseReef(ringed: Float32Array, px: number, py: number): void {
  const reef = reefOn(px, py);
  if (!reef || ringed.some((height) => height > -TOP)) return;
  for (let column = 1; column < RING_SIDE - 1; column++) {
    const east = (column - 1) * TILE_METRES - reef.x;
    for (let row = 1; row < RING_SIDE - 1; row++) {
      const away = Math.hypot(east, (row - 1) * TILE_METRES - reef.z);
      const at = column * RING_SIDE + row;
      const height = heightOf(away);
      // The shaft goes down into the reef, wherever the bed lies.
      ringed[at] = away < EDGE ? height : Math.max(ringed[at]!, height);
    }
  }
}

/** Whether a reef has risen there. */
export const standsReef = (heightOfShaft: number): boolean => Math.abs(heightOfShaft + SHAFT) < 0.5;
