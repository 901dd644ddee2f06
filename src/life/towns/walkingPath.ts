/** A path: its points, and the distance from the start to each of them. */

export type PathPoint = readonly [x: number, z: number];

export interface WalkingPath {
  readonly pts: readonly PathPoint[];
  readonly cum: readonly number[];
  readonly len: number;
}

export interface PathPlace {
  x: number;
  z: number;
  yaw: number;
}

export function walkingPath(pts: readonly PathPoint[]): WalkingPath {
  let len = 0;
  const cum = pts.map((point, index) => {
    const before = pts[index - 1] ?? point;
    len += Math.hypot(point[0] - before[0], point[1] - before[1]);
    return len;
  });
  return { pts, cum, len };
}

/** Position and yaw after a distance on the path. Pass `into` in code that runs every frame, to avoid allocations. */
export function pointAlongPath(
  { pts, cum, len }: WalkingPath,
  distance: number,
  into: PathPlace = { x: 0, z: 0, yaw: 0 },
): PathPlace {
  if (pts.length < 2) {
    into.x = pts[0]?.[0] ?? 0;
    into.z = pts[0]?.[1] ?? 0;
    into.yaw = 0;
    return into;
  }
  const walked = Math.max(0, Math.min(len, distance));
  let next = 1;
  while (next < pts.length - 1 && cum[next]! < walked) next++;
  const from = pts[next - 1]!;
  const to = pts[next]!;
  const long = cum[next]! - cum[next - 1]!;
  const share = long > 0 ? (walked - cum[next - 1]!) / long : 0;
  into.x = from[0] + (to[0] - from[0]) * share;
  into.z = from[1] + (to[1] - from[1]) * share;
  into.yaw = Math.atan2(to[0] - from[0], to[1] - from[1]);
  return into;
}
