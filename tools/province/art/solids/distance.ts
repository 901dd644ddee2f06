/**
 * Signed distance functions of all solids, in the solid's own coordinates; negative inside. Points and results are
 * passed in one small array, because passing them as arguments would allocate boxed numbers.
 */

import { clamp, mix } from '../../../../src/core/maths/scalar';
import { KIND } from './solid';

/** Layout of a solid in the list: position and rotation, then its sizes. */
export const FRAME_SIZE = 12;
export const SOLID_SIZE = FRAME_SIZE + 12;

/** Indices in the array for the depth (input) and the distance (result). */
export const DEPTH = 0;
export const FOUND = 1;

/**
 * `solid` is the solid's offset in the list. `ray` has, from index `turned`, the pixel's position in the solid's own
 * coordinates, to which the part along the ray is added.
 */
export function measureSolid(
  kind: number,
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  query: Float64Array,
): void {
  const dz = query[DEPTH]! - list[solid + 2]!;
  const x = ray[turned]! + dz * list[solid + 5]!;
  const y = ray[turned + 1]! + dz * list[solid + 8]!;
  const z = ray[turned + 2]! + dz * list[solid + 11]!;
  const at = solid + FRAME_SIZE;
  if (kind === KIND.limb) {
    const long = list[at]!;
    const share = y <= 0 ? 0 : y >= long ? 1 : y / long;
    const start = list[at + 1]!;
    const swell = list[at + 3]!;
    let radius = start + (list[at + 2]! - start) * share;
    if (swell !== 0) {
      const top = list[at + 4]!;
      const rise = share < top ? share / top : (1 - share) / (1 - top);
      radius += swell * rise * (2 - rise);
    }
    const flat = list[at + 5]!;
    const past = y - share * long;
    const deep = flat === 1 ? z : z / flat;
    const off = Math.sqrt(x * x + past * past + deep * deep) - radius;
    query[FOUND] = flat < 1 ? off * flat : off;
    return;
  }
  if (kind === KIND.ball) {
    const rx = list[at]!;
    const ry = list[at + 1]!;
    const rz = list[at + 2]!;
    const ax = x / rx;
    const ay = y / ry;
    const az = z / rz;
    const size = Math.sqrt(ax * ax + ay * ay + az * az);
    const bx = ax / rx;
    const by = ay / ry;
    const bz = az / rz;
    query[FOUND] =
      size < 1e-4 ? -Math.min(rx, ry, rz) : (size * (size - 1)) / Math.sqrt(bx * bx + by * by + bz * bz);
    return;
  }
  local[0] = x;
  local[1] = y;
  local[2] = z;
  toOther(kind, list, at, local);
  query[FOUND] = local[3]!;
}

const local = new Float64Array(4);

/** Offset in metres for numeric gradients. */
const GRADIENT_STEP_M = 0.004;

/**
 * Surface normal for a point near the surface, in the solid's own coordinates. The unit vector overwrites the point.
 */
export function writeGradient(kind: number, list: Float64Array, solid: number, point: Float64Array): void {
  const at = solid + FRAME_SIZE;
  const x = point[0]!;
  const y = point[1]!;
  const z = point[2]!;
  if (kind === KIND.limb) {
    const long = list[at]!;
    const flat = list[at + 5]!;
    const past = y < 0 ? y : y > long ? y - long : 0;
    const deep = z / flat;
    const off = Math.sqrt(x * x + past * past + deep * deep) || 1;
    point[0] = x / off;
    point[1] = past === 0 ? -widening(list, at, y / long) / long : past / off;
    point[2] = deep / flat / off;
  } else if (kind === KIND.ball) {
    point[0] = x / (list[at]! * list[at]!);
    point[1] = y / (list[at + 1]! * list[at + 1]!);
    point[2] = z / (list[at + 2]! * list[at + 2]!);
  } else {
    // From four surrounding points.
    const a = beside(kind, list, at, x + GRADIENT_STEP_M, y - GRADIENT_STEP_M, z - GRADIENT_STEP_M);
    const b = beside(kind, list, at, x - GRADIENT_STEP_M, y - GRADIENT_STEP_M, z + GRADIENT_STEP_M);
    const c = beside(kind, list, at, x - GRADIENT_STEP_M, y + GRADIENT_STEP_M, z - GRADIENT_STEP_M);
    const d = beside(kind, list, at, x + GRADIENT_STEP_M, y + GRADIENT_STEP_M, z + GRADIENT_STEP_M);
    point[0] = a - b - c + d;
    point[1] = -a - b + c + d;
    point[2] = -a + b - c + d;
  }
  const size = Math.sqrt(point[0]! * point[0]! + point[1]! * point[1]! + point[2]! * point[2]!) || 1;
  point[0]! /= size;
  point[1]! /= size;
  point[2]! /= size;
}

/** Derivative of a limb's radius at `share` of its length. */
function widening(list: Float64Array, at: number, share: number): number {
  const taper = list[at + 2]! - list[at + 1]!;
  const swell = list[at + 3]!;
  if (swell === 0) return taper;
  const top = list[at + 4]!;
  const rise = share < top ? share / top : (1 - share) / (1 - top);
  return taper + (swell * 2 * (1 - rise)) / (share < top ? top : top - 1);
}

function beside(kind: number, list: Float64Array, at: number, x: number, y: number, z: number): number {
  local[0] = x;
  local[1] = y;
  local[2] = z;
  toOther(kind, list, at, local);
  return local[3]!;
}

function toOther(kind: number, sizes: Float64Array, at: number, point: Float64Array): void {
  if (kind === KIND.box) toBox(sizes, at, point);
  else if (kind === KIND.ring) toRing(sizes, at, point);
  else if (kind === KIND.turned) toTurned(sizes, at, point);
  else toPlate(sizes, at, point);
}

function toRing(sizes: Float64Array, at: number, point: Float64Array): void {
  const out = Math.sqrt(point[0]! * point[0]! + point[2]! * point[2]!) - sizes[at]!;
  point[3] = Math.sqrt(out * out + point[1]! * point[1]!) - sizes[at + 1]!;
}

function toBox(sizes: Float64Array, at: number, point: Float64Array): void {
  const dx = Math.abs(point[0]!) - sizes[at]!;
  const dy = Math.abs(point[1]!) - sizes[at + 1]!;
  const dz = Math.abs(point[2]!) - sizes[at + 2]!;
  const ox = Math.max(0, dx);
  const oy = Math.max(0, dy);
  const oz = Math.max(0, dz);
  point[3] = Math.sqrt(ox * ox + oy * oy + oz * oz) + Math.min(0, Math.max(dx, dy, dz)) - sizes[at + 3]!;
}

/**
 * A solid of revolution. The outline consists of line segments; points closer to the axis than the outline are inside.
 */
function toTurned(sizes: Float64Array, at: number, point: Float64Array): void {
  const reach = Math.sqrt(point[0]! * point[0]! + point[2]! * point[2]!);
  const y = point[1]!;
  const bottom = sizes[at]!;
  const top = sizes[at + 10]!;
  let nearest = toSegment(reach, y, 0, bottom, sizes[at + 1]!, bottom);
  nearest = Math.min(nearest, toSegment(reach, y, 0, top, sizes[at + 11]!, top));
  let inside = false;
  for (let i = at; i < at + 10; i += 2) {
    const y0 = sizes[i]!;
    const y1 = sizes[i + 2]!;
    if (y1 <= y0) continue;
    // Segments that are vertically farther away than the current minimum can be skipped.
    const off = y < y0 ? y0 - y : y > y1 ? y - y1 : 0;
    if (off * off > nearest) continue;
    const r0 = sizes[i + 1]!;
    const r1 = sizes[i + 3]!;
    nearest = Math.min(nearest, toSegment(reach, y, r0, y0, r1, y1));
    if (y >= y0 && y < y1 && reach < mix(r0, r1, (y - y0) / (y1 - y0))) inside = true;
  }
  point[3] = inside ? -Math.sqrt(nearest) : Math.sqrt(nearest);
}

/** Squared distance to a line segment in 2D. */
function toSegment(x: number, y: number, ax: number, ay: number, bx: number, by: number): number {
  const dx = bx - ax;
  const dy = by - ay;
  const long = dx * dx + dy * dy;
  const share = long > 0 ? clamp(((x - ax) * dx + (y - ay) * dy) / long, 0, 1) : 0;
  const ox = x - ax - dx * share;
  const oy = y - ay - dy * share;
  return ox * ox + oy * oy;
}

/** Distance to a triangle: to its face if the point is above it, otherwise to the nearest edge. */
function toPlate(sizes: Float64Array, at: number, point: Float64Array): void {
  const x = point[0]!;
  const y = point[1]!;
  const z = point[2]!;
  const thickness = sizes[at + 9]!;
  const abx = sizes[at + 3]! - sizes[at]!;
  const aby = sizes[at + 4]! - sizes[at + 1]!;
  const abz = sizes[at + 5]! - sizes[at + 2]!;
  const acx = sizes[at + 6]! - sizes[at]!;
  const acy = sizes[at + 7]! - sizes[at + 1]!;
  const acz = sizes[at + 8]! - sizes[at + 2]!;
  const nx = aby * acz - abz * acy;
  const ny = abz * acx - abx * acz;
  const nz = abx * acy - aby * acx;
  let nearest = Number.POSITIVE_INFINITY;
  let above = true;
  for (let corner = 0; corner < 3; corner++) {
    const from = at + corner * 3;
    const to = at + ((corner + 1) % 3) * 3;
    const ex = sizes[to]! - sizes[from]!;
    const ey = sizes[to + 1]! - sizes[from + 1]!;
    const ez = sizes[to + 2]! - sizes[from + 2]!;
    const px = x - sizes[from]!;
    const py = y - sizes[from + 1]!;
    const pz = z - sizes[from + 2]!;
    // Side of the edge, seen along the face's normal.
    const side = (ey * nz - ez * ny) * px + (ez * nx - ex * nz) * py + (ex * ny - ey * nx) * pz;
    if (side > 0) above = false;
    const share = clamp((px * ex + py * ey + pz * ez) / (ex * ex + ey * ey + ez * ez), 0, 1);
    const ox = px - ex * share;
    const oy = py - ey * share;
    const oz = pz - ez * share;
    nearest = Math.min(nearest, ox * ox + oy * oy + oz * oz);
  }
  if (above) {
    const off = (x - sizes[at]!) * nx + (y - sizes[at + 1]!) * ny + (z - sizes[at + 2]!) * nz;
    point[3] = Math.abs(off) / Math.sqrt(nx * nx + ny * ny + nz * nz) - thickness;
    return;
  }
  point[3] = Math.sqrt(nearest) - thickness;
}
