/** Finds walls to run up and ledges to hold. */

import type { Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';

export interface Ledge {
  /** Position of the feet on top. */
  readonly feet: Vec3;
  /** Points out of the wall. */
  readonly normal: Vec3;
  readonly lipY: number;
  readonly key: string | null;
}

export interface Wall {
  readonly dist: number;
  readonly normal: Vec3;
  readonly key: string | null;
}

type Feelers = Partial<ColliderQueries>;

/** Reach of the hands beyond the body's radius. */
export const LEDGE_REACH_MARGIN = 0.45;
/** Heights of the probes as fractions of the body: knees, chest and eyes. */
export const WALL_PROBE_FRACTIONS: readonly number[] = [0.3, 0.6, 0.9];
export const WALL_PROBE_EXTRA = 0.15;
export const WALL_MAX_NORMAL_Y = 0.35;

/** Rows of the ledge probe, from ROWS_ABOVE above the given level downwards. */
const ROWS = 14;
const ROW_STEP = 0.05;
const ROWS_ABOVE = 0.15;
/** Distance of the feet behind the edge. */
const FOOTING = 0.3;
/** Needed height above a ledge: the player pulls up in a crouch. */
const HEADROOM = 1;
const LEDGE_LEVEL = 0.7;
/** Greatest height in metres of a rim along the edge, above the feet. */
export const RIM_M = 0.15;

/** The nearest wall ahead, with a horizontal normal. */
export function nearestWall(
  collider: Feelers,
  position: Vec3,
  direction: Vec3,
  height: number,
  reach: number,
  extra = WALL_PROBE_EXTRA,
): Wall | null {
  if (!collider.raycastHit) return null;
  let nearest: Wall | null = null;
  for (const share of WALL_PROBE_FRACTIONS) {
    const origin: Vec3 = [position[0], position[1] + height * share, position[2]];
    const { dist, normal, key } = collider.raycastHit(origin, direction, reach + extra);
    if (!Number.isFinite(dist) || Math.abs(normal[1]) > WALL_MAX_NORMAL_Y) continue;
    if (nearest && dist >= nearest.dist) continue;
    const length = Math.hypot(normal[0], normal[2]);
    // A wall may be a single face: its outer side is where the body is.
    const side = normal[0] * direction[0] + normal[2] * direction[2] > 0 ? -1 : 1;
    nearest = { dist, normal: [(normal[0] / length) * side, 0, (normal[2] / length) * side], key };
  }
  return nearest;
}

/**
 * A ledge that can be climbed at the height of the hands. `headroom` requires room above it. `again` allows a second
 * search for edges without a wall below, such as rails, sills and beams.
 */
export function findLedge(
  collider: Feelers,
  position: Vec3,
  direction: Vec3,
  level: number,
  body: { readonly radius: number },
  headroom = true,
  again = true,
): Ledge | null {
  if (!collider.raycastHit || !Number.isFinite(level)) return null;
  const probe = { raycastHit: collider.raycastHit.bind(collider) };
  const reach = body.radius + LEDGE_REACH_MARGIN;
  const walls: number[] = [];
  const found = ledgeOnWall(probe, position, direction, level, reach, headroom, walls);
  if (found || !again) return found;
  for (const [row, dist] of walls.entries()) {
    if (Math.abs(dist - reach) <= 0.03) continue;
    if (!Number.isFinite(dist) && backOfRow(probe, position, direction, level, reach, row)) continue;
    return ledgeInTheAir(probe, position, direction, level, reach, headroom);
  }
  return null;
}

type Probe = Pick<ColliderQueries, 'raycastHit'>;

/** Finds the row where a wall ends, and room for the feet behind its edge. */
function ledgeOnWall(
  probe: Probe,
  position: Vec3,
  direction: Vec3,
  level: number,
  reach: number,
  headroom: boolean,
  walls: number[],
): Ledge | null {
  let above = Infinity;
  let found: Ledge | null = null;
  for (let row = 0; row < ROWS; row++) {
    const origin: Vec3 = [position[0], level + ROWS_ABOVE - ROW_STEP * row, position[2]];
    const { dist } = probe.raycastHit(origin, direction, reach);
    walls.push(dist);
    if (!found && Number.isFinite(dist) && above > dist + FOOTING * 0.6) {
      found = footingBehind(probe, position, direction, level, dist, headroom);
    }
    above = dist;
  }
  return found;
}

/** Searches downwards within reach, whether or not there is a wall below. */
function ledgeInTheAir(
  probe: Probe,
  position: Vec3,
  direction: Vec3,
  level: number,
  reach: number,
  headroom: boolean,
): Ledge | null {
  for (const share of [0.55, 0.8, 1]) {
    const found = footingBehind(probe, position, direction, level, reach * share - FOOTING / 2, headroom);
    if (found) return found;
  }
  return null;
}

function footingBehind(
  probe: Probe,
  position: Vec3,
  direction: Vec3,
  level: number,
  wall: number,
  headroom: boolean,
): Ledge | null {
  const x = position[0] + direction[0] * (wall + FOOTING);
  const z = position[2] + direction[2] * (wall + FOOTING);
  const start = level + ROWS_ABOVE + 0.05;
  const floor = probe.raycastHit([x, start, z], [0, -1, 0], ROW_STEP * ROWS + 0.1);
  // The back of a face is the upper side of a ceiling, which is out of bounds.
  if (!Number.isFinite(floor.dist) || floor.back || Math.abs(floor.normal[1]) < LEDGE_LEVEL) return null;
  const y = start - floor.dist;
  if (headroom && Number.isFinite(probe.raycastHit([x, y + 0.05, z], [0, 1, 0], HEADROOM).dist)) return null;
  // The way over the edge must be free.
  const over: Vec3 = [position[0], y + RIM_M, position[2]];
  if (Number.isFinite(probe.raycastHit(over, direction, wall + FOOTING).dist)) return null;
  return { feet: [x, y, z], normal: [-direction[0], 0, -direction[2]], lipY: y, key: floor.key };
}

/** Searches back towards the body: a face that is visible only from behind is not a wall. */
function backOfRow(
  probe: Probe,
  position: Vec3,
  direction: Vec3,
  level: number,
  reach: number,
  row: number,
): boolean {
  const ahead: Vec3 = [
    position[0] + direction[0] * reach,
    level + ROWS_ABOVE - ROW_STEP * row,
    position[2] + direction[2] * reach,
  ];
  return Number.isFinite(probe.raycastHit(ahead, [-direction[0], 0, -direction[2]], reach).dist);
}
