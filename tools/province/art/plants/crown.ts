/** Forking branches with leaves. */

import type { Vec3 } from '../../../../src/core/units';
import { lit, type Paint, type PlantCanvas } from './canvas';

export interface Crown {
  readonly leaf: Paint;
  /** Length of a leaf in pixels. */
  readonly leafSize: number;
  /** Leaves per square metre of a clump's surface. */
  readonly density: number;
  /** Blossoms or fruit among the leaves. */
  readonly among?: Paint & { readonly share: number };
}

/** A ball of leaves, flattened by `flat`, and darker at its bottom and inside. */
export function clump(canvas: PlantCanvas, middle: Vec3, radius: number, flat: number, crown: Crown): void {
  const { random } = canvas;
  const count = Math.round(radius * radius * 4 * Math.PI * crown.density * 0.6);
  const tone = crown.leaf.tone + (random() - 0.5) * 1.2;
  for (let i = 0; i < count; i++) {
    const nz = random() * 1.25 - 0.25;
    const around = random() * Math.PI * 2;
    const level = Math.sqrt(Math.max(0, 1 - nz * nz));
    const nx = Math.cos(around) * level;
    const ny = Math.sin(around) * level;
    // Some twigs stick out.
    const out = radius * (0.78 + random() * 0.3 + (random() < 0.08 ? 0.12 : 0));
    const at: Vec3 = [middle[0] + nx * out, middle[1] + ny * out * flat, middle[2] + nz * out];
    // The underside is in the shade of the leaves above.
    const shade = tone + lit(nx, ny, nz) * 1.1 - Math.max(0, -ny) * 1.8 + (random() - 0.5) * 1.7;
    const special = crown.among && random() < crown.among.share && nz > 0;
    const paint = special ? crown.among! : crown.leaf;
    canvas.leaf(at, crown.leafSize, {
      ramp: paint.ramp,
      tone: special ? paint.tone + lit(nx, ny, nz) * 0.5 : shade,
    });
  }
}

export interface Growth {
  readonly bark: Paint;
  /** Angle between a branch and its parent, in radians. */
  readonly spread: number;
  /** Length in metres of the stem, of its branches, of their branches and so on. */
  readonly lengths: readonly number[];
  /** How strongly twigs bend upwards; negative values make them hang. */
  readonly rise: number;
  /** Called at the end of every twig, and at forks inside the crown. */
  readonly tip: (at: Vec3) => void;
}

/** Draws a branch of the given level, and from its end the next ones. */
export function grow(
  canvas: PlantCanvas,
  from: Vec3,
  direction: Vec3,
  radius: number,
  growth: Growth,
  level = 0,
): void {
  const { random } = canvas;
  const length = growth.lengths[level]! * (level === 0 ? 1 : 0.75 + random() * 0.5);
  // Two sections with a slight bend look more natural than a straight line.
  const kink = (): number => (random() - 0.5) * Math.max(0, 0.18 * length - radius * 0.8);
  const middle: Vec3 = [
    from[0] + direction[0] * length * 0.5 + kink(),
    from[1] + direction[1] * length * 0.5,
    from[2] + direction[2] * length * 0.5 + kink(),
  ];
  const to: Vec3 = [
    from[0] + direction[0] * length,
    from[1] + direction[1] * length,
    from[2] + direction[2] * length,
  ];
  canvas.branch(from, middle, radius, radius * 0.85, growth.bark);
  canvas.branch(middle, to, radius * 0.85, radius * 0.68, growth.bark);
  if (level === growth.lengths.length - 1) {
    growth.tip(to);
    return;
  }
  if (level > 0) growth.tip([to[0], to[1], to[2] - 0.2]);
  const children = random() < 0.4 ? 4 : 3;
  const start = random() * Math.PI * 2;
  for (let child = 0; child < children; child++) {
    const around = start + (child / children) * Math.PI * 2 + (random() - 0.5) * 0.8;
    const lean = growth.spread * (0.65 + random() * 0.7);
    const next: Vec3 = [
      direction[0] * Math.cos(lean) + Math.cos(around) * Math.sin(lean),
      direction[1] * Math.cos(lean) + growth.rise * 0.3,
      direction[2] * Math.cos(lean) + Math.sin(around) * Math.sin(lean),
    ];
    const size = Math.hypot(...next);
    grow(canvas, to, [next[0] / size, next[1] / size, next[2] / size], radius * 0.62, growth, level + 1);
  }
}
