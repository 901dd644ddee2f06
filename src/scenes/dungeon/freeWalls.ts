/**
 * Finds flat pieces of wall near a dungeon's rooms, where an object can be placed for the player to walk up
 * to.
 */

import type { RandomSource } from '../../core/random';
import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/**
 * Metres: height above the floor of the search, minimum and maximum distance of the wall, and depth of the
 * object.
 */
const WAIST = 1;
const [NEAREST, FARTHEST] = [1.6, 7];
const STANDS_OUT = 0.35;
/** Metres: half the width of the wall needed, its maximum unevenness, and that of the floor. */
const WIDE = 0.9;
const FLAT = 0.25;
const LEVEL = 0.3;
/** Minimum distance between two objects in metres. */
const APART = 5;
const DIRECTIONS = 8;

/**
 * Yields positions at the foot of walls, at most one for each room. The same random source gives the same
 * positions.
 */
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
  // Excludes doors, corners and passages.
  if ([-WIDE, WIDE].some((aside) => !(Math.abs(wallFrom(aside) - away) < FLAT))) return null;
  const out = away - STANDS_OUT;
  const [px, pz] = [x + east * out, z + north * out];
  const fall = collider.raycast([px, y + WAIST, pz], [0, -1, 0], WAIST * 2);
  return Math.abs(fall - WAIST) < LEVEL ? [px, y + WAIST - fall, pz] : null;
}
