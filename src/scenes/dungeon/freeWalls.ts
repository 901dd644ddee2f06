/** Flat pieces of wall beside the rooms that somebody lives in, where something can stand that one goes up to. */

import type { RandomSource } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/** Metres above the floor at which one looks for a wall, how near and how far it may be, and how far things stand out. */
const WAIST = 1;
const [NEAREST, FARTHEST] = [1.6, 7];
const STANDS_OUT = 0.35;
/** Half of the piece of wall that is taken up, how flat it has to be, and how level the floor before it. */
const WIDE = 0.9;
const FLAT = 0.25;
const LEVEL = 0.3;
/** Metres between two of them. */
const APART = 5;
const DIRECTIONS = 8;

/** The foot of one wall after the other, at most one for each room; the same for everybody with the same chance. */
export function* freeWalls(
  collider: Pick<ColliderQueries, 'raycast'>,
  rooms: readonly Vec3[],
  random: RandomSource,
): Generator<Vec3, undefined> {
  const left = [...rooms];
  const taken: Vec3[] = [];
  while (left.length > 0) {
    const [room] = left.splice(Math.floor(random() * left.length), 1);
    const first = Math.floor(random() * DIRECTIONS);
    for (let turn = 0; room && turn < DIRECTIONS; turn++) {
      const foot = footOfWall(collider, room, ((first + turn) / DIRECTIONS) * Math.PI * 2);
      if (!foot || taken.some((other) => Math.hypot(other[0] - foot[0], other[2] - foot[2]) < APART))
        continue;
      taken.push(foot);
      yield foot;
      break;
    }
  }
  return undefined;
}

function footOfWall(collider: Pick<ColliderQueries, 'raycast'>, [x, y, z]: Vec3, yaw: number): Vec3 | null {
  const [east, north] = [Math.sin(yaw), Math.cos(yaw)];
  const wallFrom = (aside: number) =>
    collider.raycast([x + north * aside, y + WAIST, z - east * aside], [east, 0, north], FARTHEST);
  const away = wallFrom(0);
  if (!(away >= NEAREST) || away > FARTHEST) return null;
  // No door, no corner, no way through.
  if ([-WIDE, WIDE].some((aside) => !(Math.abs(wallFrom(aside) - away) < FLAT))) return null;
  const out = away - STANDS_OUT;
  const [px, pz] = [x + east * out, z + north * out];
  const fall = collider.raycast([px, y + WAIST, pz], [0, -1, 0], WAIST * 2);
  return Math.abs(fall - WAIST) < LEVEL ? [px, y + WAIST - fall, pz] : null;
}
