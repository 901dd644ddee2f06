/**
 * Bounds for ray marching: the depth at which a ray first comes near a solid, just in front of its surface and never
 * behind it. Rays that hit nothing are rejected early.
 */

import { FOUND, FRAME_SIZE } from './distance';
import { KIND } from './solid';

/** The ray never comes that close. */
export const NEVER = -1e9;
/** Unknown: the ray is near the solid from the start. */
const ANYWHERE = 1e9;

/**
 * With a distance in `FOUND`, replaces it by the first depth at which the ray comes that close. `ray` has, from index
 * `turned`, the pixel's position in the solid's own coordinates, as for `measure`.
 */
export function boundRay(
  kind: number,
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  query: Float64Array,
): void {
  const room = query[FOUND]!;
  const at = solid + FRAME_SIZE;
  from[0] = ray[turned]!;
  from[1] = ray[turned + 1]!;
  from[2] = ray[turned + 2]!;
  way[0] = list[solid + 5]!;
  way[1] = list[solid + 8]!;
  way[2] = list[solid + 11]!;
  if (kind === KIND.limb) passLimb(list, at, room, query);
  else if (kind === KIND.ball) passBall(list, at, room, query);
  else if (kind === KIND.box) passBox(list, at, room, query);
  else if (kind === KIND.plate) passPlate(list, at, room, query);
  else if (kind === KIND.turned) passTurned(list, at, room, query);
  else passDrum(list[at]! + list[at + 1]! + room, -list[at + 1]! - room, list[at + 1]! + room, query);
  if (query[FOUND]! > NEVER) query[FOUND]! += list[solid + 2]!;
}

/** The ray in the solid's own coordinates: a point and its direction. */
const from = new Float64Array(3);
const way = new Float64Array(3);

/** In coordinates scaled so that the ellipsoid is a unit sphere. */
function passBall(list: Float64Array, at: number, room: number, query: Float64Array): void {
  const rx = list[at]!;
  const ry = list[at + 1]!;
  const rz = list[at + 2]!;
  const reach = 1 + room / Math.min(rx, ry, rz);
  toBall(from[0]! / rx, from[1]! / ry, from[2]! / rz, way[0]! / rx, way[1]! / ry, way[2]! / rz, reach, query);
}

function toBall(
  x: number,
  y: number,
  z: number,
  dx: number,
  dy: number,
  dz: number,
  radius: number,
  query: Float64Array,
): void {
  const square = dx * dx + dy * dy + dz * dz;
  const along = x * dx + y * dy + z * dz;
  const inside = along * along - square * (x * x + y * y + z * z - radius * radius);
  query[FOUND] = inside < 0 ? NEVER : (Math.sqrt(inside) - along) / square;
}

/** A cone between two spheres. A swelling is added over its whole length. */
function passLimb(list: Float64Array, at: number, room: number, query: Float64Array): void {
  const long = list[at]!;
  // Scaled so that a flattened limb is round.
  const flat = list[at + 5]!;
  const more = Math.max(0, list[at + 3]!) + (flat < 1 ? room / flat : room);
  const start = list[at + 1]! + more;
  const end = list[at + 2]! + more;
  const taper = long > 0 ? (end - start) / long : 0;
  const x = from[0]!;
  const y = from[1]!;
  const z = from[2]! / flat;
  const dx = way[0]!;
  const dy = way[1]!;
  const dz = way[2]! / flat;
  const radius = start + taper * y;
  const square = dx * dx + dz * dz - taper * taper * dy * dy;
  if (square < 1e-6) {
    query[FOUND] = ANYWHERE;
    return;
  }
  const along = x * dx + z * dz - taper * dy * radius;
  const inside = along * along - square * (x * x + z * z - radius * radius);
  const depth = (Math.sqrt(Math.max(0, inside)) - along) / square;
  const height = y + depth * dy;
  if (inside >= 0 && height >= 0 && height <= long) query[FOUND] = depth;
  // A ray that misses the cone may still hit the sphere at its thinner end.
  else if (inside >= 0 ? height > long : end < start) toBall(x, y - long, z, dx, dy, dz, end, query);
  else toBall(x, y, z, dx, dy, dz, start, query);
}

/** Slab test: the ray is inside the box where the ranges of all three axes overlap. */
function passBox(list: Float64Array, at: number, room: number, query: Float64Array): void {
  let enters = ANYWHERE;
  let leaves = -ANYWHERE;
  for (let axis = 0; axis < 3; axis++) {
    const half = list[at + axis]! + list[at + 3]! + room;
    const step = Math.abs(way[axis]!) < 1e-9 ? 1e-9 : way[axis]!;
    const middle = -from[axis]! / step;
    const aside = Math.abs(half / step);
    enters = Math.min(enters, middle + aside);
    leaves = Math.max(leaves, middle - aside);
  }
  query[FOUND] = leaves > enters ? NEVER : enters;
}

/** Each segment of the outline has a bounding cylinder. */
function passTurned(list: Float64Array, at: number, room: number, query: Float64Array): void {
  let first = NEVER;
  for (let i = at; i < at + 10; i += 2) {
    const bottom = list[i]!;
    const top = list[i + 2]!;
    if (i > at && top === bottom) continue;
    passDrum(Math.max(list[i + 1]!, list[i + 3]!) + room, bottom - room, top + room, query);
    first = Math.max(first, query[FOUND]!);
  }
  query[FOUND] = first;
}

/** A cylinder around the y axis. */
function passDrum(radius: number, bottom: number, top: number, query: Float64Array): void {
  const x = from[0]!;
  const z = from[2]!;
  const dx = way[0]!;
  const dz = way[2]!;
  const square = Math.max(1e-12, dx * dx + dz * dz);
  const along = x * dx + z * dz;
  const inside = along * along - square * (x * x + z * z - radius * radius);
  if (inside < 0) {
    query[FOUND] = NEVER;
    return;
  }
  const aside = Math.sqrt(inside);
  const step = Math.abs(way[1]!) < 1e-9 ? 1e-9 : way[1]!;
  const toBottom = (bottom - from[1]!) / step;
  const toTop = (top - from[1]!) / step;
  const enters = Math.min((aside - along) / square, Math.max(toBottom, toTop));
  const leaves = Math.max((-aside - along) / square, Math.min(toBottom, toTop));
  query[FOUND] = leaves > enters ? NEVER : enters;
}

/** The ray must be between the plate's two planes and inside the triangle's three edges. */
function passPlate(list: Float64Array, at: number, room: number, query: Float64Array): void {
  const thick = list[at + 9]! + room;
  const dx = way[0]!;
  const dy = way[1]!;
  const dz = way[2]!;
  for (let corner = 0; corner < 3; corner++) {
    const one = at + corner * 3;
    const next = at + ((corner + 1) % 3) * 3;
    const third = at + ((corner + 2) % 3) * 3;
    const x = list[one]!;
    const y = list[one + 1]!;
    const z = list[one + 2]!;
    const ex = list[next]! - x;
    const ey = list[next + 1]! - y;
    const ez = list[next + 2]! - z;
    const nx = ey * dz - ez * dy;
    const ny = ez * dx - ex * dz;
    const nz = ex * dy - ey * dx;
    const size = Math.sqrt(nx * nx + ny * ny + nz * nz);
    const here = (from[0]! - x) * nx + (from[1]! - y) * ny + (from[2]! - z) * nz;
    const wide = (list[third]! - x) * nx + (list[third + 1]! - y) * ny + (list[third + 2]! - z) * nz;
    if ((wide > 0 ? Math.max(-here, here - wide) : Math.max(here, wide - here)) > thick * size) {
      query[FOUND] = NEVER;
      return;
    }
  }
  const ax = list[at + 3]! - list[at]!;
  const ay = list[at + 4]! - list[at + 1]!;
  const az = list[at + 5]! - list[at + 2]!;
  const bx = list[at + 6]! - list[at]!;
  const by = list[at + 7]! - list[at + 1]!;
  const bz = list[at + 8]! - list[at + 2]!;
  const nx = ay * bz - az * by;
  const ny = az * bx - ax * bz;
  const nz = ax * by - ay * bx;
  const size = Math.sqrt(nx * nx + ny * ny + nz * nz);
  // A triangle with collinear corners has no area.
  if (size === 0) {
    query[FOUND] = NEVER;
    return;
  }
  const towards = nx * dx + ny * dy + nz * dz;
  const off = nx * (from[0]! - list[at]!) + ny * (from[1]! - list[at + 1]!) + nz * (from[2]! - list[at + 2]!);
  query[FOUND] =
    Math.abs(towards) < size * 0.01 ? ANYWHERE : (thick * size) / Math.abs(towards) - off / towards;
}
