/** Finds places on a ship's deck where people can stand, from its model. Positions are in the ship's frame. */

import { lengthOf } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import type { Hull } from './hulls';

interface Drawing {
  readonly positions: ArrayLike<number>;
  readonly indices: ArrayLike<number>;
}

/** Metres between two places, and distance from rail and masts. */
const [PLACE_GAP_M, RAIL_GAP_M, MAST_GAP_M] = [1.3, 0.55, 0.8];
/** Maximum height of a step: a hatch can be stepped on, the roof of a cabin cannot. */
const MAX_STEP_M = 0.5;
const HEADROOM_M = 1.8;
/** Upward component of a plank's normal. */
const LEVEL = 0.93;
/** Height above the deck at which obstacles are tested: guns, walls and stairs count, thwarts do not. */
const OBSTACLE_HEIGHT_M = 0.7;
/** Half the width of a person. */
const HALF_WIDTH_M = 0.35;
const [UP, DOWN] = [
  [0, 1, 0],
  [0, -1, 0],
] as const;
const ROUND: readonly Vec3[] = [
  [1, 0, 0],
  [-1, 0, 0],
  [0, 0, 1],
  [0, 0, -1],
];
const IN_PLACE = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/** 0, then a step to either side, two steps, and so on up to `most`. */
function* bothWays(step: number, most: number): Generator<number> {
  yield 0;
  for (let away = step; away <= most; away += step) {
    yield away;
    yield -away;
  }
}

/** The places that can be reached from the first one. Others, such as behind a cabin, are not used. */
function withinReach(places: readonly Vec3[], isOpen: (from: Vec3, to: Vec3) => boolean): Set<Vec3> {
  const reached = new Set(places.slice(0, 1));
  for (const from of reached) {
    for (const to of places) if (!reached.has(to) && isOpen(from, to)) reached.add(to);
  }
  return reached;
}

const known = new WeakMap<Hull, readonly Vec3[]>();

/** Places on deck, in metres in the ship's frame. Those in the middle come first. Cached for each hull. */
export function deckPlaces(hull: Hull, drawing: Drawing): readonly Vec3[] {
  const before = known.get(hull);
  if (before) return before;
  const { length, beam, deck, masts } = hull;
  const ship = new SolidWorld();
  ship.addMesh('ship', drawing.positions, drawing.indices, IN_PLACE);
  const floorAt = (x: number, z: number): number | null => {
    const { dist, normal } = ship.raycastHit([x, deck[1] + MAX_STEP_M, z], DOWN, MAX_STEP_M * 2);
    const y = deck[1] + MAX_STEP_M - dist;
    const isFree = normal[1] > LEVEL && !Number.isFinite(ship.raycast([x, y + 0.1, z], UP, HEADROOM_M));
    return isFree ? y : null;
  };
  const places: Vec3[] = [];
  // A small boat has room for one person on either side.
  const abreast = Math.min(PLACE_GAP_M, beam * 0.5);
  for (const x of bothWays(abreast, beam - RAIL_GAP_M)) {
    for (const z of bothWays(PLACE_GAP_M, length / 2)) {
      if (masts.some((mast) => lengthOf(x, z - mast) < MAST_GAP_M)) continue;
      const y = floorAt(x, z);
      if (y === null) continue;
      const isInboard = [-RAIL_GAP_M, RAIL_GAP_M].every((by) => floorAt(x + by, z) !== null);
      const hasRoom = ROUND.every(
        (way) => !Number.isFinite(ship.raycast([x, y + OBSTACLE_HEIGHT_M, z], way, HALF_WIDTH_M)),
      );
      if (isInboard && hasRoom) places.push([x, y, z]);
    }
  }
  const isOpen = ([ax, ay, az]: Vec3, [bx, , bz]: Vec3): boolean => {
    const away = lengthOf(bx - ax, bz - az);
    // Places on both sides of a mast count as neighbours.
    if (away > PLACE_GAP_M * 2.1) return false;
    const way: Vec3 = [(bx - ax) / away, 0, (bz - az) / away];
    return !Number.isFinite(ship.raycast([ax, ay + OBSTACLE_HEIGHT_M, az], way, away));
  };
  const fromDeck = ([x, , z]: Vec3) => lengthOf(x - deck[0], z - deck[2]);
  const reached = withinReach(
    [...places].sort((a, b) => fromDeck(a) - fromDeck(b)),
    isOpen,
  );
  const found = places.filter((place) => reached.has(place));
  known.set(hull, found);
  return found;
}
