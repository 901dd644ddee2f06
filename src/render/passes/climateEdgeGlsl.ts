/** How the ground of two climates meets: not in a line, but in patches that grow thicker towards the other side. */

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
