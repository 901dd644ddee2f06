/** Single landmarks on bare land that give the player something to walk to: stones on moors, old walls in the sand. */

import { CLIMATE } from '../../core/codes/places';
import type { LandmarkKind } from '../../core/codes/wayside';
import { groundHeightAt } from '../../core/groundGrid';
import { MAP_PIXEL_METRES } from '../../core/units';
import type { WaysidePiece } from '../roads/wayside';
import { hashPoint } from './noise';

/** Pieces in a circle: distance from the middle, number, and height of the model's origin above the ground. */
interface Ring {
  readonly kind: LandmarkKind;
  readonly count: number;
  readonly radius: number;
  readonly lift: number;
}

const CIRCLE: readonly Ring[] = [
  { kind: 'tallStone', count: 6, radius: 9, lift: 1.7 },
  { kind: 'leaningStone', count: 3, radius: 8.6, lift: 0 },
];
const LONE_STONES: readonly Ring[] = [
  { kind: 'tallStone', count: 1, radius: 0, lift: 1.7 },
  { kind: 'brokenStone', count: 2, radius: 4, lift: 0 },
];
/** Mostly buried in sand. */
const DROWNED_HALL: readonly Ring[] = [
  { kind: 'column', count: 7, radius: 11, lift: 0.9 },
  { kind: 'oldWall', count: 3, radius: 15, lift: -0.7 },
  { kind: 'fallenDrum', count: 3, radius: 6, lift: 0.2 },
];
const LONE_COLUMNS: readonly Ring[] = [
  { kind: 'column', count: 2, radius: 3, lift: 1.6 },
  { kind: 'fallenDrum', count: 2, radius: 6, lift: 0.3 },
];

const STANDING: Readonly<Record<number, readonly (readonly Ring[])[]>> = {
  [CLIMATE.Moor]: [CIRCLE, LONE_STONES, LONE_STONES],
  [CLIMATE.Highlands]: [LONE_STONES],
  [CLIMATE.Steppe]: [LONE_STONES, CIRCLE],
  [CLIMATE.Desert]: [DROWNED_HALL, LONE_COLUMNS, LONE_COLUMNS],
  [CLIMATE.Badlands]: [LONE_COLUMNS, DROWNED_HALL],
};
const CHANCE = 0.75;
/** Maximum difference in height across the landmark, in metres. */
const MAX_RISE_M = 7;
/** Number of positions that are tried to find level ground. */
const TRIES = 4;
const MARGIN = 90;

export function landmarksOn(
  heights: Float32Array,
  px: number,
  py: number,
  climate: number,
): readonly WaysidePiece[] {
  const kinds = STANDING[climate];
  if (!kinds || hashPoint(px, py, 771) > CHANCE) return [];
  const rings = kinds[Math.floor(hashPoint(px, py, 772) * kinds.length)]!;
  const spot = levelSpot(heights, px, py);
  if (!spot) return [];
  const [x, z] = spot;
  return rings.flatMap(({ kind, count, radius, lift }, ring) =>
    Array.from({ length: count }, (_, place): WaysidePiece => {
      const dice = hashPoint(px + place, py + ring, 775);
      const angle = ((place + dice * 0.4 + ring * 0.5) / count) * Math.PI * 2;
      const [east, north] = [x + Math.sin(angle) * radius, z + Math.cos(angle) * radius];
      return {
        kind,
        position: [east, groundHeightAt(heights, east, north) + lift, north],
        yaw: angle + dice,
      };
    }),
  );
}

function levelSpot(heights: Float32Array, px: number, py: number): readonly [x: number, z: number] | null {
  for (let tries = 0; tries < TRIES; tries++) {
    const along = (salt: number) =>
      MARGIN + hashPoint(px, py, salt + tries * 8) * (MAP_PIXEL_METRES - 2 * MARGIN);
    const [x, z] = [along(773), along(774)];
    const corners = [-12, 12].flatMap((dx) => [-12, 12].map((dz) => groundHeightAt(heights, x + dx, z + dz)));
    if (Math.min(...corners) > 3 && Math.max(...corners) - Math.min(...corners) < MAX_RISE_M) return [x, z];
  }
  return null;
}
