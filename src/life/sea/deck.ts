/** Where people can stand on a ship: her drawing says, and she need not lie still for it. */

import { lengthOf } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import type { Hull } from './hulls';

interface Drawing {
  readonly positions: ArrayLike<number>;
  readonly indices: ArrayLike<number>;
}

/** Metres between two places, and from the rail and the masts. */
const [APART, FROM_RAIL, FROM_MAST] = [1.3, 0.55, 0.8];
/** A hatch is stepped on, a cabin's roof is another floor. */
const STEP = 0.5;
const HEADROOM = 1.8;
/** Upward part of a plank's normal. */
const LEVEL = 0.93;
/** Height over the planks at which guns, walls and stairs are in one's way, and thwarts are not. */
const BELT = 0.7;
/** Half the width of somebody who stands there. */
const ELBOWS = 0.35;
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

/** 0, then a step to either side, two steps, and on up to `most`. */
function* bothWays(step: number, most: number): Generator<number> {
  yield 0;
  for (let away = step; away <= most; away += step) {
    yield away;
    yield -away;
  }
}

/** All places that one gets to from the first: nobody is put behind a cabin, where nobody ever finds them. */
function withinReach(places: readonly Vec3[], isOpen: (from: Vec3, to: Vec3) => boolean): Set<Vec3> {
  const reached = new Set(places.slice(0, 1));
  for (const from of reached) {
    for (const to of places) if (!reached.has(to) && isOpen(from, to)) reached.add(to);
  }
  return reached;
}

const known = new WeakMap<Hull, readonly Vec3[]>();

/** Places on her deck, in metres of the hull; those in the middle first, then towards the rails. */
export function deckPlaces(hull: Hull, drawing: Drawing): readonly Vec3[] {
  const before = known.get(hull);
  if (before) return before;
  const { length, beam, deck, masts } = hull;
  const ship = new SolidWorld();
  ship.addMesh('ship', drawing.positions, drawing.indices, IN_PLACE);
  const floorAt = (x: number, z: number): number | null => {
    const { dist, normal } = ship.raycastHit([x, deck[1] + STEP, z], DOWN, STEP * 2);
    const y = deck[1] + STEP - dist;
    const isFree = normal[1] > LEVEL && !Number.isFinite(ship.raycast([x, y + 0.1, z], UP, HEADROOM));
    return isFree ? y : null;
  };
  const places: Vec3[] = [];
  // A small boat has room for one on either side.
  const abreast = Math.min(APART, beam * 0.5);
  for (const x of bothWays(abreast, beam - FROM_RAIL)) {
    for (const z of bothWays(APART, length / 2)) {
      if (masts.some((mast) => lengthOf(x, z - mast) < FROM_MAST)) continue;
      const y = floorAt(x, z);
      if (y === null) continue;
      const isInboard = [-FROM_RAIL, FROM_RAIL].every((by) => floorAt(x + by, z) !== null);
      const hasRoom = ROUND.every((way) => !Number.isFinite(ship.raycast([x, y + BELT, z], way, ELBOWS)));
      if (isInboard && hasRoom) places.push([x, y, z]);
    }
  }
  const isOpen = ([ax, ay, az]: Vec3, [bx, , bz]: Vec3): boolean => {
    const away = lengthOf(bx - ax, bz - az);
    // The mast stands between its neighbours.
    if (away > APART * 2.1) return false;
    const way: Vec3 = [(bx - ax) / away, 0, (bz - az) / away];
    return !Number.isFinite(ship.raycast([ax, ay + BELT, az], way, away));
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
