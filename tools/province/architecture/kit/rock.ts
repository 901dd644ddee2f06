/** Hills of rock and earth, drawn as rings around a centre. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from './mesh';

/** Deterministic noise from -1 to 1 for a vertex. */
export function rough(a: number, b: number, seed: number): number {
  const wave = Math.sin(a * 127.1 + b * 311.7 + seed * 74.7) * 43758.5453;
  return 2 * (wave - Math.floor(wave)) - 1;
}

export interface Mound {
  readonly radius: number;
  readonly height: number;
  readonly surface: Surface;
  readonly seed: number;
  readonly sides?: number;
  readonly rings?: number;
  /** Largest z of the hill, so that it does not fill a doorway in its northern side. */
  readonly front?: number;
}

/** A round hill. */
export function drawMound(b: MeshBuilder, mound: Mound): void {
  const sides = mound.sides ?? 14;
  const rings = mound.rings ?? 4;
  const front = mound.front ?? Infinity;
  const corner = (side: number, ring: number): Vec3 => {
    const angle = Math.PI / 2 + (side / sides) * 2 * Math.PI;
    const share = ring / rings;
    const wild = side % sides;
    // Steep flanks and a rounded top.
    const radius = mound.radius * (1 - share ** 1.6) * (1 + rough(wild, ring, mound.seed) * 0.09);
    const height =
      mound.height * share ** 0.75 * (ring === 0 ? 0 : 1 + rough(wild, ring + 9, mound.seed) * 0.1);
    if (ring === rings) return [0, mound.height, 0];
    return [Math.cos(angle) * radius, ring === 0 ? -0.5 : height, Math.min(front, Math.sin(angle) * radius)];
  };
  for (let side = 0; side < sides; side++) {
    for (let ring = 0; ring < rings; ring++) {
      const [a, c, d, e] = [
        corner(side, ring),
        corner(side + 1, ring),
        corner(side + 1, ring + 1),
        corner(side, ring + 1),
      ];
      b.face(mound.surface, [a, c, d]);
      if (ring < rings - 1) b.face(mound.surface, [a, d, e]);
    }
  }
}

/** A boulder around its centre, half buried in the ground. */
export function drawBoulder(b: MeshBuilder, surface: Surface, size: Vec3, seed: number): void {
  const sides = 7;
  const point = (side: number, ring: number): Vec3 => {
    const angle = ((side % sides) / sides) * 2 * Math.PI;
    const tilt = [-0.5, 0.15, 0.75][ring]!;
    const flat = Math.cos((tilt * Math.PI) / 2) * (1 + rough(side % sides, ring, seed) * 0.18);
    return [
      Math.cos(angle) * flat * size[0],
      Math.sin((tilt * Math.PI) / 2) * size[1] * (1 + rough(side % sides, ring + 5, seed) * 0.15),
      Math.sin(angle) * flat * size[2],
    ];
  };
  for (let side = 0; side < sides; side++) {
    for (let ring = 0; ring < 2; ring++) {
      b.face(surface, [point(side, ring), point(side + 1, ring), point(side + 1, ring + 1)]);
      b.face(surface, [point(side, ring), point(side + 1, ring + 1), point(side, ring + 1)]);
    }
    b.face(surface, [point(side, 2), point(side + 1, 2), [0, size[1], 0]]);
  }
}
