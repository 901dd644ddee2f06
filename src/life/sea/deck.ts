/** Where people can stand on a ship: her drawing says, and she need not lie still for it. */

import type { Vec3 } from '../../core/units';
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

/** Heights of the drawing over one point of the plan, those of level faces first. */
function surfacesAt({ positions, indices }: Drawing, x: number, z: number): { y: number; level: boolean }[] {
  const found: { y: number; level: boolean }[] = [];
  for (let at = 0; at < indices.length; at += 3) {
    const a = indices[at]! * 3;
    const b = indices[at + 1]! * 3;
    const c = indices[at + 2]! * 3;
    // Of thousands of faces a few lie over the point.
    if (isAside(positions, a, b, c, x) || isAside(positions, a + 2, b + 2, c + 2, z)) continue;
    const [ax, ay, az] = [positions[a]!, positions[a + 1]!, positions[a + 2]!];
    const [bx, by, bz] = [positions[b]! - ax, positions[b + 1]! - ay, positions[b + 2]! - az];
    const [cx, cy, cz] = [positions[c]! - ax, positions[c + 1]! - ay, positions[c + 2]! - az];
    const area = bx * cz - bz * cx;
    if (Math.abs(area) < 1e-9) continue;
    const u = ((x - ax) * cz - (z - az) * cx) / area;
    const v = (bx * (z - az) - bz * (x - ax)) / area;
    if (u < 0 || v < 0 || u + v > 1) continue;
    const slope = Math.hypot(by * cz - bz * cy, bx * cy - by * cx);
    found.push({ y: ay + u * by + v * cy, level: slope < Math.abs(area) * 0.4 });
  }
  return found;
}

/** Whether three numbers all lie on the same side of another. */
function isAside(numbers: ArrayLike<number>, a: number, b: number, c: number, from: number): boolean {
  const isBelow = numbers[a]! < from;
  if (isBelow) return numbers[b]! < from && numbers[c]! < from;
  return numbers[a]! > from && numbers[b]! > from && numbers[c]! > from;
}

/** 0, then a step to either side, two steps, and on up to `most`. */
function* bothWays(step: number, most: number): Generator<number> {
  yield 0;
  for (let away = step; away <= most; away += step) {
    yield away;
    yield -away;
  }
}

const known = new WeakMap<Hull, readonly Vec3[]>();

/** Places on her deck, in metres of the hull; those in the middle first, then towards the rails. */
export function deckPlaces(hull: Hull, drawing: Drawing): readonly Vec3[] {
  const before = known.get(hull);
  if (before) return before;
  const { length, beam, deck, masts } = hull;
  const floorAt = (x: number, z: number): number | null => {
    const surfaces = surfacesAt(drawing, x, z);
    const floor = surfaces.find(({ y, level }) => level && Math.abs(y - deck[1]) < STEP);
    const isFree = floor && !surfaces.some(({ y }) => y > floor.y + 0.1 && y < floor.y + HEADROOM);
    return isFree ? floor.y : null;
  };
  const places: Vec3[] = [];
  // A small boat has room for one on either side.
  for (const x of bothWays(Math.min(APART, beam * 0.5), beam - FROM_RAIL)) {
    for (const z of bothWays(APART, length / 2)) {
      if (masts.some((mast) => Math.hypot(x, z - mast) < FROM_MAST)) continue;
      const y = floorAt(x, z);
      if (y === null) continue;
      const isInboard = [-FROM_RAIL, FROM_RAIL].every((by) => floorAt(x + by, z) !== null);
      if (isInboard) places.push([x, y, z]);
    }
  }
  known.set(hull, places);
  return places;
}
