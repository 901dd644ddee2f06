/** Finds a way around a walled place. */

/** Metres east and north. */
export type Point = readonly [x: number, z: number];

export interface Bounds {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

/** Metres of distance to walls and ditches. */
const CLEARANCE_M = 12;

/**
 * Clips the segment to the place's span on each axis, as fractions of its length. With a place
 * from 0 to 10 both ways, going from (-10, 5) to (20, 5) enters at 1/3 and leaves at 2/3, so it
 * crosses.
 */
function crosses([ax, az]: Point, [bx, bz]: Point, { west, south, east, north }: Bounds): boolean {
  let [enters, leaves] = [0, 1];
  for (const [from, way, low, high] of [
    [ax, bx - ax, west, east],
    [az, bz - az, south, north],
  ] as const) {
    // A segment parallel to this axis would divide by zero below. Running exactly along an edge
    // counts as outside.
    if (way === 0 && (from <= low || from >= high)) return false;
    if (way === 0) continue;
    const [first, second] = [(low - from) / way, (high - from) / way];
    enters = Math.max(enters, Math.min(first, second));
    leaves = Math.min(leaves, Math.max(first, second));
  }
  return enters < leaves;
}

/** Corners to pass on the way; empty if the direct way is free, or begins or ends inside. */
export function aroundPlace(from: Point, to: Point, place: Bounds): readonly Point[] {
  const [west, east] = [place.west - CLEARANCE_M, place.east + CLEARANCE_M];
  const [south, north] = [place.south - CLEARANCE_M, place.north + CLEARANCE_M];
  const corners: readonly Point[] = [
    [west, south],
    [west, north],
    [east, north],
    [east, south],
  ];
  // Only neighbouring corners are paired, in both directions, because a leg between opposite
  // corners would cut through the place. That gives twelve ways.
  const ways = corners.flatMap((corner, index): readonly (readonly Point[])[] => {
    const next = corners[(index + 1) % corners.length]!;
    return [[corner], [corner, next], [next, corner]];
  });
  const lengthOf = (way: readonly Point[]) => {
    const all = [from, ...way, to];
    let length = 0;
    for (let at = 1; at < all.length; at++) {
      const [a, b] = [all[at - 1]!, all[at]!];
      length += crosses(a, b, place) ? Infinity : Math.hypot(b[0] - a[0], b[1] - a[1]);
    }
    return length;
  };
  // The direct way comes first and only a strictly shorter one replaces it. If an end lies inside,
  // all lengths are infinite and it stays.
  const best = [[], ...ways].reduce((one, other) => (lengthOf(other) < lengthOf(one) ? other : one));
  return Number.isFinite(lengthOf(best)) ? best : [];
}
