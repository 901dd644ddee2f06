/**
 * How near a whole ray comes to a solid: never more than the least that `measure` would find anywhere along it. Most
 * rays that miss are known by this before they are followed.
 */

import { clamp } from '../../../../src/core/maths/scalar';
import { FOUND, FRAME_SIZE } from './distance';
import { KIND } from './solid';

/** For solids of which nothing is known but that they are near. */
const MAY_MEET = -1;

/** `ray` holds, from `turned` on, the spot of the picture in the solid's own frame, as for `measure`. */
export function pass(
  kind: number,
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  asked: Float64Array,
): void {
  if (kind === KIND.limb) passLimb(list, solid, ray, turned, asked);
  else if (kind === KIND.ball) passBall(list, solid, ray, turned, asked);
  else if (kind === KIND.turned) passTurned(list, solid, ray, turned, asked);
  else if (kind === KIND.plate) passPlate(list, solid, ray, turned, asked);
  else asked[FOUND] = MAY_MEET;
}

/** Measured in a space in which the ball is round and its radius 1. */
function passBall(
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  asked: Float64Array,
): void {
  const at = solid + FRAME_SIZE;
  const rx = list[at]!;
  const ry = list[at + 1]!;
  const rz = list[at + 2]!;
  const x = ray[turned]! / rx;
  const y = ray[turned + 1]! / ry;
  const z = ray[turned + 2]! / rz;
  const dx = list[solid + 5]! / rx;
  const dy = list[solid + 8]! / ry;
  const dz = list[solid + 11]! / rz;
  const along = x * dx + y * dy + z * dz;
  const size = x * x + y * y + z * z - (along * along) / (dx * dx + dy * dy + dz * dz);
  asked[FOUND] = size <= 1 ? MAY_MEET : (Math.sqrt(size) - 1) * Math.min(rx, ry, rz);
}

/** Into how many lengths a limb is cut, each as thick as its thickest place. */
const LENGTHS = 4;

function passLimb(
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  asked: Float64Array,
): void {
  const at = solid + FRAME_SIZE;
  const long = list[at]!;
  const start = list[at + 1]!;
  const taper = list[at + 2]! - start;
  const swell = Math.max(0, list[at + 3]!);
  const top = list[at + 4]!;
  // A flat limb is round where its depth is stretched.
  const flat = list[at + 5]!;
  const x = ray[turned]!;
  const y = ray[turned + 1]!;
  const z = ray[turned + 2]! / flat;
  const dx = list[solid + 5]!;
  const dy = list[solid + 8]!;
  const dz = list[solid + 11]! / flat;
  // Seen along the ray, the squared distance to the place `share` of the limb is a parabola.
  const square = dx * dx + dy * dy + dz * dz;
  const along = (x * dx + y * dy + z * dz) / square;
  const slant = (dy * long) / square;
  const none = x * x + y * y + z * z - along * along * square;
  const one = long * y - along * slant * square;
  const two = long * long - slant * slant * square;
  const nearest = two > 1e-12 ? one / two : 0;
  let least = Number.POSITIVE_INFINITY;
  for (let length = 0; length < LENGTHS; length++) {
    const from = length / LENGTHS;
    const to = (length + 1) / LENGTHS;
    const share = clamp(nearest, from, to);
    const off = Math.sqrt(Math.max(0, none - 2 * one * share + two * share * share));
    const thick = clamp(top, from, to);
    const rise = thick < top ? thick / top : thick > top ? (1 - thick) / (1 - top) : 1;
    const radius = start + taper * (taper > 0 ? to : from) + swell * rise * (2 - rise);
    least = Math.min(least, off - radius);
  }
  asked[FOUND] = flat < 1 ? least * flat : least;
}

/** Each piece of the outline stands in an upright box, as the ray sees it. */
function passTurned(
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  asked: Float64Array,
): void {
  const at = solid + FRAME_SIZE;
  const dx = list[solid + 5]!;
  const dy = list[solid + 8]!;
  const dz = list[solid + 11]!;
  const upright = Math.sqrt(dx * dx + dz * dz);
  if (upright < 0.01) {
    asked[FOUND] = MAY_MEET;
    return;
  }
  const beside = Math.abs(ray[turned]! * dz - ray[turned + 2]! * dx) / upright;
  const height = ray[turned + 1]! / upright;
  const tilt = Math.abs(dy);
  let least = Number.POSITIVE_INFINITY;
  for (let i = at; i < at + 10; i += 2) {
    const radius = Math.max(list[i + 1]!, list[i + 3]!);
    const low = Math.min(list[i]!, list[i + 2]!) * upright - radius * tilt;
    const high = Math.max(list[i]!, list[i + 2]!) * upright + radius * tilt;
    const right = Math.max(0, beside - radius);
    const up = Math.max(0, low - height, height - high);
    least = Math.min(least, right * right + up * up);
  }
  asked[FOUND] = Math.sqrt(least);
}

/** As the ray sees it the sheet is a triangle in a plane: how far outside the farthest of its sides. */
function passPlate(
  list: Float64Array,
  solid: number,
  ray: Float64Array,
  turned: number,
  asked: Float64Array,
): void {
  const at = solid + FRAME_SIZE;
  const dx = list[solid + 5]!;
  const dy = list[solid + 8]!;
  const dz = list[solid + 11]!;
  let farthest = 0;
  for (let corner = 0; corner < 3; corner++) {
    const from = at + corner * 3;
    const to = at + ((corner + 1) % 3) * 3;
    const third = at + ((corner + 2) % 3) * 3;
    const x = list[from]!;
    const y = list[from + 1]!;
    const z = list[from + 2]!;
    const ex = list[to]! - x;
    const ey = list[to + 1]! - y;
    const ez = list[to + 2]! - z;
    const nx = ey * dz - ez * dy;
    const ny = ez * dx - ex * dz;
    const nz = ex * dy - ey * dx;
    const size = Math.sqrt(nx * nx + ny * ny + nz * nz);
    if (size < 1e-6) continue;
    const here = (ray[turned]! - x) * nx + (ray[turned + 1]! - y) * ny + (ray[turned + 2]! - z) * nz;
    const wide = (list[third]! - x) * nx + (list[third + 1]! - y) * ny + (list[third + 2]! - z) * nz;
    farthest = Math.max(
      farthest,
      (wide > 0 ? Math.max(-here, here - wide) : Math.max(here, wide - here)) / size,
    );
  }
  asked[FOUND] = farthest - list[at + 9]!;
}
