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
const SEARCH_HEIGHT_M = 1;
const [MIN_WALL_M, MAX_WALL_M] = [1.6, 7];
const OBJECT_DEPTH_M = 0.35;
/** Metres: half the width of the wall needed, its maximum unevenness, and that of the floor. */
const HALF_WIDTH_M = 0.9;
const MAX_WALL_UNEVENNESS_M = 0.25;
const MAX_FLOOR_UNEVENNESS_M = 0.3;
/** Minimum distance between two objects in metres. */
const MIN_GAP_M = 5;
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
      if (!foot || taken.some((other) => Math.hypot(other[0] - foot[0], other[2] - foot[2]) < MIN_GAP_M))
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
    collider.raycast(
      [x + north * aside, y + SEARCH_HEIGHT_M, z - east * aside],
      [east, 0, north],
      MAX_WALL_M,
    );
  const away = wallFrom(0);
  if (!(away >= MIN_WALL_M) || away > MAX_WALL_M) return null;
  // Excludes doors, corners and passages.
  if (
    [-HALF_WIDTH_M, HALF_WIDTH_M].some((aside) => !(Math.abs(wallFrom(aside) - away) < MAX_WALL_UNEVENNESS_M))
  )
    return null;
  const out = away - OBJECT_DEPTH_M;
  const [px, pz] = [x + east * out, z + north * out];
  const fall = collider.raycast([px, y + SEARCH_HEIGHT_M, pz], [0, -1, 0], SEARCH_HEIGHT_M * 2);
  return Math.abs(fall - SEARCH_HEIGHT_M) < MAX_FLOOR_UNEVENNESS_M
    ? [px, y + SEARCH_HEIGHT_M - fall, pz]
    : null;
}
