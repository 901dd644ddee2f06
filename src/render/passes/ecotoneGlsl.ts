/**
 * How the ground of two climates meets: not in a line, but in patches that grow thicker towards the other side. The
 * same rule stands here for the script and as shader text for the picture.
 */

import { clamp, smoothstep } from '../../core/maths/scalar';
import { MAP_PIXEL_METRES } from '../../core/units';

const SIDE = MAP_PIXEL_METRES;
/** Metres to either side of an edge. */
const HALF_WIDTH = 95;
/** Metres over which one ground gives way to the other before patches break it up. */
const BAND = 70;
/** What moves the edge itself, in metres, and what makes its patches, as shares: by cells to a map pixel. */
const WARP = [
  { cells: 5, weight: 34 },
  { cells: 13, weight: 12 },
] as const;
const PATCH = [
  { cells: 21, weight: 0.62 },
  { cells: 57, weight: 0.38 },
] as const;
const STRETCH = 1.5;
const SOFT_EDGE = 0.16;
const SALT_X = 11;
const SALT_Z = 31;

/** Noise from 0 to 1 at a point in map pixels, which repeats with every map pixel. */
export type EdgeNoise = (x: number, z: number, cells: number, salt: number) => number;

/** Share of the further side: 0 well before the edge, 1 well beyond it. */
export function ecotoneAxisBlend(
  noise: EdgeNoise,
  distance: number,
  x: number,
  z: number,
  salt: number,
): number {
  if (distance <= -HALF_WIDTH) return 0;
  if (distance >= HALF_WIDTH) return 1;
  let warped = distance;
  for (const [octave, { cells, weight }] of WARP.entries()) {
    warped += weight * (2 * noise(x, z, cells, salt + octave) - 1);
  }
  const t = clamp(0.5 + warped / (2 * BAND), 0, 1);
  let patch = 0;
  for (const [octave, { cells, weight }] of PATCH.entries()) {
    patch += weight * noise(x, z, cells, salt + 2 + octave);
  }
  patch = clamp((patch - 0.5) * STRETCH + 0.5, 0, 1);
  return smoothstep(-SOFT_EDGE, SOFT_EDGE, -SOFT_EDGE + (1 + 2 * SOFT_EDGE) * t - patch);
}

export interface EdgeBlend {
  /** Which neighbours are nearest: -1 or 1. */
  sx: number;
  sz: number;
  /** Weights of the map pixel itself, of its neighbours along x and z, and of the one across the corner. */
  own: number;
  nx: number;
  nz: number;
  nd: number;
}

export const AXIS_X = 1;
export const AXIS_Z = 2;

/** For a point in metres from the map pixel's corner; only the axes of the mask blend. */
export function ecotoneEdgeBlend(
  noise: EdgeNoise,
  x: number,
  z: number,
  axes = AXIS_X | AXIS_Z,
  out: EdgeBlend = { sx: 0, sz: 0, own: 1, nx: 0, nz: 0, nd: 0 },
): EdgeBlend {
  const ownShare = (along: number, axis: number, salt: number) => {
    const low = along < SIDE / 2;
    const distance = low ? along : along - SIDE;
    if (!(axes & axis) || Math.abs(distance) >= HALF_WIDTH) return 1;
    const share = ecotoneAxisBlend(noise, distance, x / SIDE, z / SIDE, salt);
    return low ? share : 1 - share;
  };
  const f = ownShare(x, AXIS_X, SALT_X);
  const p = ownShare(z, AXIS_Z, SALT_Z);
  out.sx = x < SIDE / 2 ? -1 : 1;
  out.sz = z < SIDE / 2 ? -1 : 1;
  out.own = f * p;
  out.nx = (1 - f) * p;
  out.nz = f * (1 - p);
  out.nd = (1 - f) * (1 - p);
  return out;
}

const glsl = (value: number) => value.toFixed(4);
const octaves = (list: readonly { readonly cells: number; readonly weight: number }[], salt: number) =>
  list
    .map(
      ({ cells, weight }, octave) =>
        `${glsl(weight)} * edgeNoise(region, ${glsl(cells)}, salt + ${glsl(salt + octave)})`,
    )
    .join(' + ');

/** `ecotoneOwn(region)`: the map pixel's own weights along x and z, for a point from 0 to 1 in it. */
export const ECOTONE_GLSL = `
float edgeNoise(vec2 region, float cells, float salt) {
  // The noise texture holds eight cells; whole numbers of its repeats let neighbours agree.
  return textureLod(noiseMap, region * max(1.0, floor(cells / 8.0 + 0.5)) + fract(salt * vec2(0.371, 0.713)), 0.0).r;
}

float ecotoneShare(float along, vec2 region, float salt) {
  bool low = along < 0.5;
  float distance = (low ? along : along - 1.0) * ${glsl(SIDE)};
  if (abs(distance) >= ${glsl(HALF_WIDTH)}) return 1.0;
  float warped = distance + 2.0 * (${octaves(WARP, 0)}) - ${glsl(WARP[0].weight + WARP[1].weight)};
  float t = clamp(0.5 + warped / ${glsl(2 * BAND)}, 0.0, 1.0);
  float patch_ = clamp((${octaves(PATCH, 2)} - 0.5) * ${glsl(STRETCH)} + 0.5, 0.0, 1.0);
  float share = smoothstep(${glsl(-SOFT_EDGE)}, ${glsl(SOFT_EDGE)}, ${glsl(-SOFT_EDGE)} + ${glsl(1 + 2 * SOFT_EDGE)} * t - patch_);
  return low ? share : 1.0 - share;
}

vec2 ecotoneOwn(vec2 region) {
  return vec2(ecotoneShare(region.x, region, ${glsl(SALT_X)}), ecotoneShare(region.y, region, ${glsl(SALT_Z)}));
}
`;
