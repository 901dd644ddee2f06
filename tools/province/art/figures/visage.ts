/** Faces in close-up: eyes with irises, lids and lips, and individual features. */

import { RAMP, type Ramp } from '../palette';
import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import type { Body } from './body';
import { headUnit } from './body';

export interface Visage {
  readonly skin: Material;
  readonly hair: Material;
  readonly eyes: readonly [Ramp, number];
  /** Widths and lengths relative to normal. */
  readonly jaw: number;
  readonly long: number;
  readonly nose: number;
  readonly brow: number;
  readonly lips: readonly [Ramp, number];
  /** Upward slant of eyes and brows, in radians. */
  readonly slant: number;
  readonly ears: 'round' | 'pointed';
  /** Faces of women and children: a slender neck, a small chin, larger eyes and dark lashes. */
  readonly soft?: boolean;
  readonly mark?: 'scar' | 'paint' | 'freckles' | 'patch' | 'wrinkles';
}

/** Deep shadows make a soft face look unshaven. */
const SOFT_SHADING = 0.48;

export function visage(body: Body, own: Visage): Part[] {
  const u = headUnit(body);
  const at = body.head;
  const { shading = 1 } = own.skin;
  const face: Visage = own.soft
    ? { ...own, skin: { ...own.skin, shading: Math.min(shading, SOFT_SHADING) } }
    : own;
  const { skin, long } = face;
  const p = (x: number, y: number, z: number) => at.point(x * u, y * u * long, z * u);
  const bone = (x: number, y: number, z: number, radii: readonly [number, number, number]): Solid =>
    ball(
      at.move(x * u, y * u * long, z * u),
      [radii[0] * u, radii[1] * u * long, radii[2] * u],
      painted(face, u, x, y, z),
    );
  const cheeks = [1, -1].map((side) => bone(side * 0.038, -0.016, 0.048, [0.016, 0.016, 0.018]));
  const neck = (face.soft ? 0.034 : 0.045) * u;
  const throat = limb(body.neck.point(0, -0.05 * u, -0.005), p(0, -0.04, -0.014), neck * 1.04, neck, skin);
  const head = face.soft
    ? blend(
        0.024 * u,
        bone(0, 0.014, -0.01, [0.071, 0.088, 0.085]),
        bone(0, -0.044, 0.026, [0.034 * face.jaw, 0.036, 0.044]),
        bone(0, -0.068, 0.046, [0.016 * face.jaw, 0.014, 0.016]),
        ...cheeks,
        throat,
      )
    : blend(
        0.03 * u,
        bone(0, 0.014, -0.01, [0.073, 0.09, 0.086]),
        bone(0, -0.052, 0.022, [0.04 * face.jaw, 0.044, 0.048]),
        bone(0, -0.072, 0.042, [0.024 * face.jaw, 0.019, 0.02]),
        ...cheeks,
        throat,
      );
  const nose = blend(
    0.008 * u,
    limb(
      p(0, 0.018, 0.074),
      p(0, -0.016, 0.088 + 0.006 * face.nose),
      0.0085 * u,
      0.0105 * u * face.nose,
      skin,
    ),
    ...[1, -1].map((side) =>
      ball(
        at.move(side * 0.0105 * u * face.nose, -0.0195 * u * long, 0.081 * u),
        0.0075 * u * face.nose,
        skin,
      ),
    ),
  );
  const shaded: Material = face.soft
    ? { ramp: RAMP.dark, tone: 3, shading: 0.3 }
    : { ...skin, tone: skin.tone - 1.6 };
  return [
    head,
    nose,
    ...[1, -1].flatMap((side) => eye(body, face, side, shaded)),
    ...mouth(body, face),
    ...[1, -1].map((side) => earOf(body, face, side)),
  ];
}

const PATCH: Material = { ramp: RAMP.dark, tone: 5 };

function eye(
  body: Body,
  { eyes, hair, slant, brow, skin, long, mark, soft }: Visage,
  side: number,
  shaded: Material,
): Part[] {
  const u = headUnit(body);
  const at = body.head;
  const p = (x: number, y: number, z: number) => at.point(side * x * u, y * u * long, z * u);
  const white: Material = {
    ramp: RAMP.cream,
    tone: 12.5,
    shading: 0.35,
    paint: (x, y) => {
      const reach = Math.hypot(x, y + 0.001 * u) / u;
      return reach < 0.0042
        ? { ramp: RAMP.dark, tone: 1 }
        : reach < 0.0088
          ? { ramp: eyes[0], tone: eyes[1] }
          : undefined;
    },
  };
  const lift = slant * 0.02;
  const lid = (soft ? 0.0036 : 0.0052) * u;
  const calm = brow < 0.85 ? 0.0035 : 0;
  if (mark === 'patch' && side < 0)
    return [
      ball(at.move(side * 0.0305 * u, 0.006 * u * long, 0.068 * u), [0.021 * u, 0.019 * u, 0.017 * u], PATCH),
    ];
  return [
    ball(
      at.move(side * 0.0305 * u, 0.007 * u * long, 0.0695 * u),
      [0.0165 * u, (soft ? 0.0116 : 0.0105) * u, 0.0125 * u],
      white,
    ),
    limb(p(0.0145, 0.0155, 0.0795), p(0.046, 0.0155 + lift, 0.07), lid, lid * 0.9, shaded),
    limb(p(0.0165, -0.0035, 0.0785), p(0.045, -0.0015 + lift * 0.6, 0.0695), 0.0036 * u, 0.0032 * u, skin),
    limb(
      p(0.014, 0.0315 + calm, 0.08),
      p(0.05, 0.036 + lift * 1.4, 0.068),
      (soft ? 0.0038 : 0.006) * u * brow,
      (soft ? 0.0028 : 0.0034) * u * brow,
      {
        ...hair,
        tone: Math.max(2, hair.tone - 1.5),
      },
    ),
  ];
}

function mouth(body: Body, { lips, long, jaw, soft }: Visage): Part[] {
  const u = headUnit(body);
  const at = body.head;
  const lip: Material = { ramp: lips[0], tone: lips[1], shading: 0.6 };
  const wide = (soft ? 0.018 : 0.0195) * jaw;
  const p = (x: number, y: number, z: number) => at.point(x * u, y * u * long, z * u);
  return [1, -1].flatMap((side) => [
    limb(p(0, -0.0455, 0.0795), p(side * wide, -0.0475, 0.071), 0.0056 * u, 0.0028 * u, {
      ...lip,
      tone: lip.tone - 1.4,
    }),
    limb(p(0, -0.0535, 0.0785), p(side * wide * 0.85, -0.0505, 0.071), 0.0066 * u, 0.003 * u, lip),
  ]);
}

function earOf(body: Body, { skin, ears }: Visage, side: number): Part {
  const u = headUnit(body);
  const at = body.head;
  if (ears === 'round')
    return ball(at.move(side * 0.074 * u, 0, -0.004 * u), [0.011 * u, 0.022 * u, 0.015 * u], skin);
  return limb(
    at.point(side * 0.07 * u, -0.008 * u, 0),
    at.point(side * 0.1 * u, 0.066 * u, -0.034 * u),
    0.0165 * u,
    0.004 * u,
    skin,
    { flat: 0.6, front: at.x },
  );
}

/** A line on a face, relative to the head's size: its middle, slant and length. */
export interface FaceLine {
  readonly runs: 'up' | 'across';
  readonly at: number;
  readonly leans: number;
  readonly half: number;
  readonly from: number;
  readonly to: number;
  readonly ramp: Ramp;
  readonly tone: number;
}

/** Scars, face paint and wrinkles. */
export function faceLines({
  mark,
  skin: { ramp, tone },
}: Pick<Visage, 'mark' | 'skin'>): readonly FaceLine[] {
  switch (mark) {
    case 'scar':
      return [
        { runs: 'up', at: 0.033, leans: 0.3, half: 0.0024, from: -0.045, to: 0.06, ramp: RAMP.red, tone: 8 },
      ];
    case 'paint':
      return [-0.044, 0.044].map((at) => ({
        runs: 'up',
        at,
        leans: 0,
        half: 0.005,
        from: -0.045,
        to: 0,
        ramp: RAMP.blue,
        tone: 6,
      }));
    case 'patch':
      return [
        { runs: 'across', at: 0.012, leans: 0.6, half: 0.003, from: -0.1, to: 0.1, ramp: RAMP.dark, tone: 4 },
      ];
    case 'wrinkles':
      return [5, 6, 7, 8, 9].map((row) => ({
        runs: 'across',
        at: row / 95,
        leans: 0,
        half: 0.08 / 95,
        from: -0.1,
        to: 0.1,
        ramp,
        tone: tone - 1.6,
      }));
    default:
      return [];
  }
}

/** Lines and freckles are positioned on the whole head, not on a single bone. */
function painted(face: Visage, u: number, boneX: number, boneY: number, boneZ: number): Material {
  const { mark, skin } = face;
  if (!mark) return skin;
  const lines = faceLines(face);
  const freckle = { ramp: skin.ramp, tone: skin.tone - 2.4 };
  return {
    ...skin,
    paint: (x, y, z) => {
      if (z / u + boneZ < 0) return undefined;
      const a = x / u + boneX;
      const b = y / u + boneY;
      if (mark === 'freckles')
        return b < 0 && b > -0.04 && Math.sin(a * 900) * Math.sin(b * 800) > 0.86 ? freckle : undefined;
      return lines.find(({ runs, at, leans, half, from, to }) => {
        const [along, aside] = runs === 'up' ? [b, a] : [a, b];
        return along > from && along < to && Math.abs(aside - at - along * leans) < half;
      });
    },
  };
}
