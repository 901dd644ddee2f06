/** Random round shapes on a jittered grid, at most one in each cell: knolls, rocks, hollows. */

import { hashPoint } from './noise';

/** Smoothstep from 0 to 1. */
export function ramp(t: number): number {
  return t <= 0 ? 0 : t >= 1 ? 1 : t * t * (3 - 2 * t);
}

interface BlobKind {
  /** Salts: chance, x, z, radius, angle, stretch, weight. */
  readonly salts: readonly [number, number, number, number, number, number, number];
  readonly radius: readonly [least: number, more: number];
  readonly stretch: number;
  /** Strength at a fraction `t` of the radius, with the blob's own random value and its radius in cells. */
  strength(t: number, value: number, radius: number): number;
}

function strongestBlob(x: number, z: number, cell: number, chance: number, kind: BlobKind): number {
  const fx = x / cell;
  const fz = z / cell;
  const column = Math.floor(fx);
  const row = Math.floor(fz);
  const [firstColumn, lastColumn] = neighbours(fx - column);
  const [firstRow, lastRow] = neighbours(fz - row);
  const [exists, east, north, size, angle, long, weight] = kind.salts;
  let strongest = 0;
  for (let cz = row + firstRow; cz <= row + lastRow; cz++) {
    for (let cx = column + firstColumn; cx <= column + lastColumn; cx++) {
      if (hashPoint(cx, cz, exists) >= chance) continue;
      const radius = cell * (kind.radius[0] + kind.radius[1] * hashPoint(cx, cz, size));
      const dx = x - (cx + 0.15 + 0.7 * hashPoint(cx, cz, east)) * cell;
      const dz = z - (cz + 0.15 + 0.7 * hashPoint(cx, cz, north)) * cell;
      if (Math.hypot(dx, dz) >= radius) continue;
      const turn = 2 * hashPoint(cx, cz, angle);
      const g = turn > 1 ? turn - 2 : turn;
      const cos = Math.cos(Math.PI * g);
      const sin = Math.sin(Math.PI * g);
      const stretch = 1 + kind.stretch * hashPoint(cx, cz, long);
      const far = Math.hypot(dx * cos + dz * sin, (dz * cos - dx * sin) * stretch);
      if (far >= radius) continue;
      strongest = Math.max(strongest, kind.strength(far / radius, hashPoint(cx, cz, weight), radius / cell));
    }
  }
  return strongest;
}

/** A blob can reach into the next cell only if it is in the outer 30 % of its own. */
function neighbours(share: number): readonly [first: number, last: number] {
  return [share < 0.3 ? -1 : 0, share > 0.7 ? 1 : 0];
}

/** Flat tops with a bank; `rim` is the width of the bank as a fraction of the radius. */
export function blobStrengthWithRim(x: number, z: number, cell: number, chance: number, rim: number): number {
  return strongestBlob(x, z, cell, chance, {
    salts: [1, 2, 3, 4, 6, 7, 5],
    radius: [0.2, 0.24],
    stretch: 0.6,
    strength: (t, value, radius) =>
      (0.35 + 0.4 * value + (0.25 * (radius - 0.2)) / 0.24) * ramp((1 - t) / rim) * (0.8 + 0.2 * (1 - t * t)),
  });
}

/** Rounded, or pointed if `sharp`. */
export function blobStrengthSmooth(
  x: number,
  z: number,
  cell: number,
  chance: number,
  sharp = false,
): number {
  return strongestBlob(x, z, cell, chance, {
    salts: [11, 12, 13, 14, 15, 16, 17],
    radius: [0.24, 0.18],
    stretch: 0.4,
    strength: (t, value) =>
      (0.45 + 0.55 * value) * (sharp ? (1 - t) ** 2 : 0.5 + 0.5 * Math.cos(Math.PI * t)),
  });
}
