/** Burnt ground around a breach: bare and cracked, with burnt trees. */

import { GROUND } from '../../core/codes/ground';
import { groundHeightAt, tileIndex } from '../../core/groundGrid';
import { MAP_PIXEL_METRES, TILE_METRES } from '../../core/units';
import type { WaysidePiece } from '../roads/wayside';
import { hashPoint, noiseAt } from './noise';

/** Radii around the middle of the map pixel, in metres. */
const MIDDLE = MAP_PIXEL_METRES / 2;
const BURNT_RADIUS_M = 58;
const CRACKED_RADIUS_M = 26;
/** Kept free for fights. */
const ARENA_RADIUS_M = 11;
/** Distance in metres from the middle southwards to the cultists' fire, and from the fire to their tents. */
export const RITE_DISTANCE_M = 46;
const TENTS_RADIUS_M = 9;
/** Kept free around the cultists' fire, for them, their casket and their tents. */
const CAMP_RADIUS_M = 12;
const TENTS = 3;
const TRUNKS = 16;
const CRACKS = 13;

/** Replaces the tiles of the burnt area, and returns the objects on it. */
export function scorch(tiles: Uint8Array, heights: Float32Array, px: number, py: number): WaysidePiece[] {
  const [first, last] = [MIDDLE - BURNT_RADIUS_M * 1.3, MIDDLE + BURNT_RADIUS_M * 1.3].map((at) =>
    Math.floor(at / TILE_METRES),
  );
  for (let column = first!; column <= last!; column++) {
    for (let row = first!; row <= last!; row++) {
      const away = Math.hypot((column + 0.5) * TILE_METRES - MIDDLE, (row + 0.5) * TILE_METRES - MIDDLE);
      const edge = 0.7 + 0.6 * noiseAt(column / 2.6, row / 2.6, 761);
      if (away < BURNT_RADIUS_M * edge)
        tiles[tileIndex(column, row)] = away < CRACKED_RADIUS_M * edge ? GROUND.Stone : GROUND.Earth;
    }
  }
  const around = (kind: WaysidePiece['kind'], count: number, from: number, to: number) =>
    Array.from({ length: count }, (_, place): WaysidePiece => {
      const dice = hashPoint(px * 31 + place, py, kind.length);
      const angle = ((place + dice * 0.8) / count) * Math.PI * 2;
      const away = from + (to - from) * hashPoint(place, px + py, 762);
      const [x, z] = [MIDDLE + Math.sin(angle) * away, MIDDLE + Math.cos(angle) * away];
      return { kind, position: [x, groundHeightAt(heights, x, z), z], yaw: dice * 40 };
    });
  const tents = Array.from({ length: TENTS }, (_, place): WaysidePiece => {
    const angle = Math.PI * (0.6 + place * 0.4);
    const [x, z] = [
      MIDDLE + Math.sin(angle) * TENTS_RADIUS_M,
      MIDDLE - RITE_DISTANCE_M + Math.cos(angle) * TENTS_RADIUS_M,
    ];
    return { kind: 'tent', position: [x, groundHeightAt(heights, x, z), z], yaw: angle + Math.PI / 2 };
  });
  const isInCamp = ({ position: [x, , z] }: WaysidePiece) =>
    Math.hypot(x - MIDDLE, z - MIDDLE + RITE_DISTANCE_M) < CAMP_RADIUS_M;
  const burnt = [
    ...around('burntTree', TRUNKS, CRACKED_RADIUS_M, BURNT_RADIUS_M),
    ...around('emberCrack', CRACKS, ARENA_RADIUS_M, BURNT_RADIUS_M * 0.8),
  ];
  return [...tents, ...burnt.filter((piece) => !isInCamp(piece))];
}

/** Whether a point is too near to a breach for plants. `x` and `z` are metres from the map pixel's corner. */
export const isBurnt = (x: number, z: number): boolean => Math.hypot(x - MIDDLE, z - MIDDLE) < BURNT_RADIUS_M;
