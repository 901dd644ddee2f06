/** Basic shapes (solids) of figures, animals and items, and their materials. */

import type { GRAINS } from '../../../../src/assets/tarnwick/body';
import type { Vec3 } from '../../../../src/core/units';
import type { Ramp } from '../palette';
import { Frame, length } from './frame';

/** Surface texture. */
export type Grain = (typeof GRAINS)[number];

export interface Material {
  readonly ramp: Ramp;
  /** Shade under normal light, 0 to 15. */
  readonly tone: number;
  readonly grain?: Grain;
  /** Strength of the shading: about a third for faces, which would look dirty otherwise, and 0 for flames. */
  readonly shading?: number;
  /** Strength of reflections, 0 to 1. */
  readonly shine?: number;
  /** Invisible, but hides what is behind it. */
  readonly hidden?: boolean;
  /**
   * Replaces the plain colour. Gets the position in the solid's own coordinates in metres, and returns undefined to
   * keep the plain colour.
   */
  readonly paint?: (x: number, y: number, z: number) => Pick<Material, 'ramp' | 'tone'> | undefined;
}

export const KIND = { ball: 0, limb: 1, box: 2, ring: 3, turned: 4, plate: 5 } as const;

export interface Solid {
  readonly kind: (typeof KIND)[keyof typeof KIND];
  readonly frame: Frame;
  /** Meaning depends on the kind: radii, lengths. */
  readonly sizes: readonly number[];
  readonly material: Material;
  /** Bounding capsule: a line through the solid, and a radius around it. */
  readonly reach: { readonly from: Vec3; readonly to: Vec3; readonly radius: number };
}

/** A smooth union of solids, such as muscles. `softness` is the width of the transition in metres. */
export interface Blend {
  readonly softness: number;
  readonly parts: readonly Solid[];
}

export type Part = Solid | Blend;

export function blend(softness: number, ...parts: readonly Solid[]): Blend {
  return { softness, parts };
}

export function ball(frame: Frame, radii: Vec3 | number, material: Material): Solid {
  const sizes = typeof radii === 'number' ? [radii, radii, radii] : radii;
  const reach = { from: frame.origin, to: frame.origin, radius: Math.max(...sizes) };
  return { kind: KIND.ball, frame, sizes, material, reach };
}

export interface LimbShape {
  /** Added to the radius in the middle, as for a calf or a thigh. */
  readonly swell?: number;
  /** Position of the largest swelling along the limb, 0 to 1. */
  readonly at?: number;
  /** Depth relative to the width. */
  readonly flat?: number;
  /** Normal of the flattened side. */
  readonly front?: Vec3;
}

/** A tapered bar with round ends between two points. */
export function limb(
  from: Vec3,
  to: Vec3,
  start: number,
  end: number,
  material: Material,
  shape: LimbShape = {},
): Solid {
  const frame = Frame.along(from, to, shape.front ?? [0, 0, 1]);
  const long = length([to[0] - from[0], to[1] - from[1], to[2] - from[2]]);
  const swell = shape.swell ?? 0;
  return {
    kind: KIND.limb,
    frame,
    sizes: [long, start, end, swell, shape.at ?? 0.4, shape.flat ?? 1],
    material,
    reach: { from, to, radius: (Math.max(start, end) + Math.max(0, swell)) * Math.max(1, shape.flat ?? 1) },
  };
}

/** `half` has half of each side's length; `round` is the radius of the edges. */
export function box(frame: Frame, half: Vec3, material: Material, round = 0.01): Solid {
  const long = half.indexOf(Math.max(...half));
  const ends = [-1, 1].map((side) =>
    frame.point(...(half.map((size, axis) => (axis === long ? size * side : 0)) as [number, number, number])),
  );
  const radius = Math.hypot(...half.map((size, axis) => (axis === long ? 0 : size)));
  return {
    kind: KIND.box,
    frame,
    sizes: [...half.map((size) => Math.max(0, size - round)), round],
    material,
    reach: { from: ends[0]!, to: ends[1]!, radius: radius + 0.001 },
  };
}

/** Lies around the frame's y axis. */
export function ring(frame: Frame, radius: number, thickness: number, material: Material): Solid {
  const reach = { from: frame.origin, to: frame.origin, radius: radius + thickness };
  return { kind: KIND.ring, frame, sizes: [radius, thickness], material, reach };
}

const TURNED_POINTS = 6;

/** A solid of revolution. The outline has up to six points of height and radius, lowest first. */
export function turned(
  frame: Frame,
  outline: readonly (readonly [height: number, radius: number])[],
  material: Material,
): Solid {
  if (outline.length > TURNED_POINTS) throw new Error('[solids] an outline has too many points');
  const points = Array.from({ length: TURNED_POINTS }, (_, at) => outline[Math.min(at, outline.length - 1)]!);
  return {
    kind: KIND.turned,
    frame,
    sizes: points.flat(),
    material,
    reach: {
      from: frame.point(0, outline[0]![0], 0),
      to: frame.point(0, outline.at(-1)![0], 0),
      radius: Math.max(...outline.map(([, radius]) => radius)),
    },
  };
}

/** A thin triangle: wings, fins, leaves, blades. */
export function plate(a: Vec3, b: Vec3, c: Vec3, thickness: number, material: Material): Solid {
  const middle: Vec3 = [(a[0] + b[0] + c[0]) / 3, (a[1] + b[1] + c[1]) / 3, (a[2] + b[2] + c[2]) / 3];
  const to = (p: Vec3): number[] => [p[0] - middle[0], p[1] - middle[1], p[2] - middle[2]];
  const corners = [a, b, c].map(to);
  return {
    kind: KIND.plate,
    frame: new Frame(middle),
    sizes: [...corners.flat(), thickness],
    material,
    reach: {
      from: middle,
      to: middle,
      radius: Math.max(...corners.map((p) => Math.hypot(...p))) + thickness,
    },
  };
}
