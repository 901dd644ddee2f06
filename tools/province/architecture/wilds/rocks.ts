/** Rocks in the wilderness: rounded stones around their centre, scaled by the layouts. */

import type { MutableVec3, Vec3 } from '../../../../src/core/units';
import { ROCK_SIZES } from '../../../../src/land/wilderness/rocks';
import { faceNormal, type MeshBuilder } from '../kit/mesh';
import { rough } from '../kit/rock';

/**
 * Builds each rock in `ROCK_SIZES` as a ball of triangles, stretched along three axes and dented
 * by noise seeded from its model number. Corners are computed afresh for each facet, so equal side
 * and ring must give equal points, or the surface would tear.
 */
const SIDES = 11;
const RINGS = 7;
/** Smoothness of a rock's shading: 0 shows every face, 1 none. */
const WORN = 0.65;

function drawRock(b: MeshBuilder, size: Vec3, seed: number): void {
  const corner = (side: number, ring: number): MutableVec3 => {
    const pole = ring === 0 || ring === RINGS;
    // Side 11 becomes side 0, which closes the ring. At a pole all sides share one point.
    const around = pole ? 0 : side % SIDES;
    const angle = ((around + (ring % 2) * 0.5) / SIDES) * 2 * Math.PI;
    const tilt = (ring / RINGS - 0.5) * Math.PI;
    const bulge = 1 + rough(around, ring, seed) * (pole ? 0.05 : 0.13);
    const flat = Math.cos(tilt) * bulge;
    return [
      Math.cos(angle) * flat * size[0],
      Math.sin(tilt) * size[1] * (pole ? 1 : bulge),
      Math.sin(angle) * flat * size[2],
    ];
  };
  for (let side = 0; side < SIDES; side++) {
    for (let ring = 0; ring < RINGS; ring++) {
      const low = [corner(side, ring), corner(side + 1, ring)] as const;
      const high = [corner(side, ring + 1), corner(side + 1, ring + 1)] as const;
      // At either pole two corners coincide, so the triangle without area is skipped.
      if (ring > 0) drawFacet(b, [low[0], low[1], high[0]], size);
      if (ring < RINGS - 1) drawFacet(b, [low[1], high[1], high[0]], size);
    }
  }
}

function drawFacet(b: MeshBuilder, corners: readonly Vec3[], size: Vec3): void {
  const flat = faceNormal(corners);
  const normals = corners.map((point): Vec3 => {
    // Dividing by the squared size gives the direction of a smooth ellipsoid's normal, which is
    // then mixed with the flat one.
    const round = point.map((metres, axis) => metres / size[axis]! ** 2);
    const length = Math.hypot(...round) || 1;
    const worn = flat.map((way, axis) => way * (1 - WORN) + (round[axis]! / length) * WORN);
    const whole = Math.hypot(...worn) || 1;
    return [worn[0]! / whole, worn[1]! / whole, worn[2]! / whole];
  });
  b.face('caveRock', corners, { normals });
}

export const ROCKS: readonly (readonly [id: number, draw: (b: MeshBuilder) => void])[] = Object.entries(
  ROCK_SIZES,
).map(([id, size]) => [Number(id), (b) => drawRock(b, size, Number(id) % 97)]);
