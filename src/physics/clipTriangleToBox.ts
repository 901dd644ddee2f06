import type { Vec3 } from '../core/units';

/** Lowest and highest point of a triangle within a vertical column; null if it is outside. */
export function clipTriangleToBox(
  a: Vec3,
  b: Vec3,
  c: Vec3,
  xMin: number,
  xMax: number,
  zMin: number,
  zMax: number,
): [lowest: number, highest: number] | null {
  let corners: Vec3[] = [a, b, c];
  corners = clip(corners, 0, xMin, 1);
  corners = clip(corners, 0, xMax, -1);
  corners = clip(corners, 2, zMin, 1);
  corners = clip(corners, 2, zMax, -1);
  if (corners.length === 0) return null;
  let lowest = Infinity;
  let highest = -Infinity;
  for (const [, y] of corners) {
    if (y < lowest) lowest = y;
    if (y > highest) highest = y;
  }
  return [lowest, highest];
}

/** Clips a polygon at a boundary and keeps the side that `side` points to, including the boundary. */
function clip(corners: readonly Vec3[], axis: 0 | 2, boundary: number, side: 1 | -1): Vec3[] {
  const kept: Vec3[] = [];
  for (let i = 0; i < corners.length; i++) {
    const from = corners[i]!;
    const to = corners[(i + 1) % corners.length]!;
    const fromInside = (from[axis] - boundary) * side >= 0;
    const toInside = (to[axis] - boundary) * side >= 0;
    if (fromInside) kept.push(from);
    if (fromInside !== toInside) {
      const t = (boundary - from[axis]) / (to[axis] - from[axis]);
      kept.push([
        from[0] + (to[0] - from[0]) * t,
        from[1] + (to[1] - from[1]) * t,
        from[2] + (to[2] - from[2]) * t,
      ]);
    }
  }
  return kept;
}
