/** Splits a body and tight clothes along the seams at which clothes end. */

import { mix, smoothstep } from '../../../src/core/maths/scalar';
import type { Vec3 } from '../../../src/core/units';
import type { Body } from '../art/figures/body';
import { type Frame, unit } from '../art/solids/frame';
import type { Material } from '../art/solids/solid';
import { copyHull, filterTriangles, type Hull, type Patch } from './surfaces/hull';
import { splitAt } from './surfaces/splitting';

/** From the trunk outwards. */
export const PIECES = [
  'head',
  'neck',
  'chest',
  'belly',
  'hips',
  'upperArms',
  'forearms',
  'hands',
  'thighs',
  'shins',
  'feet',
] as const;
export type Piece = (typeof PIECES)[number];

/** Bodies are symmetric: seams are defined for the left side, and points are mirrored to it. */
interface Seam {
  readonly inner: Piece;
  readonly outer: Piece;
  /** Distance beyond the seam in metres; negative before it. */
  readonly beyond: (point: Vec3) => number;
}

export function seamsOf(body: Body): Seam[] {
  const { chest, waist, pelvis, neck, leftArm, leftLeg, scale: s } = body;
  const across = (frame: Frame, [x, y, z]: Vec3, [a, b, c]: Vec3) => {
    const [ox, oy, oz] = frame.origin;
    const away = unit([
      frame.x[0] * a + frame.y[0] * b + frame.z[0] * c,
      frame.x[1] * a + frame.y[1] * b + frame.z[1] * c,
      frame.x[2] * a + frame.y[2] * b + frame.z[2] * c,
    ]);
    return (Math.abs(x) - ox) * away[0] + (y - oy) * away[1] + (z - oz) * away[2];
  };
  const seam = (inner: Piece, outer: Piece, at: Frame, away: Vec3): Seam => ({
    inner,
    outer,
    beyond: (point) => across(at, point, away),
  });
  return [
    // Sleeves begin at the roundest part of the shoulder.
    {
      inner: 'neck',
      outer: 'upperArms',
      beyond: (point) =>
        Math.min(
          across(leftArm.root.move(0, 0.012 * s, 0), point, [0.42, -1, 0]),
          across(leftArm.root.move(-0.085 * s, 0, 0), point, [1, 0, 0]),
        ),
    },
    seam('neck', 'head', neck.move(0, 0.068 * s, 0), [0, 1, 0.12]),
    seam('neck', 'chest', chest.move(0, 0.055 * s, 0), [0, -1, 0]),
    seam('chest', 'belly', chest.move(0, -0.075 * s, 0), [0, -1, 0]),
    seam('belly', 'hips', waist.move(0, -0.045 * s, 0), [0, -1, 0]),
    seam('hips', 'thighs', pelvis.move(0.1 * s, -0.105 * s, 0), [0.5, -1, 0]),
    seam('upperArms', 'forearms', leftArm.middle, [0, -1, 0]),
    seam('forearms', 'hands', leftArm.end.move(0, 0.004, 0), [0, -1, 0]),
    seam('thighs', 'shins', leftLeg.middle, [0, -1, 0]),
    seam('shins', 'feet', leftLeg.end.move(0, 0.03 * s, 0), [0, -1, 0]),
  ];
}

/** Distance outwards from the neckline in metres. The line is lower in front than behind. */
export const besideNeck =
  ({ neck: { origin }, scale: s }: Body, wide: number) =>
  ([x, y, z]: Vec3): number => {
    const low = mix(0.01, 0.07, smoothstep(-0.04, 0.03, z - origin[2]));
    return Math.max(Math.hypot(x, (z - origin[2]) * 0.9) - wide * s, (origin[1] - low * s - y) * 0.8);
  };

/** The neckline of clothes, which is wider than the body's own seam. */
export function clothSeamsOf(body: Body): Seam[] {
  const neckline: Seam = { inner: 'neck', outer: 'chest', beyond: besideNeck(body, NECKLINE) };
  return seamsOf(body).map((seam) => (seam.inner === 'neck' && seam.outer === 'chest' ? neckline : seam));
}
export const NECKLINE = 0.076;

/** Splits the surface into pieces. Pieces that end at a seam extend `over` metres past it, to avoid gaps. */
export function splitIntoPieces(
  hull: Hull,
  seams: readonly Seam[],
  materials: Readonly<Partial<Record<Piece, Material>>>,
  over = 0,
): Hull {
  const patches = new Map<string, Patch>();
  const nothing: Material = { ramp: 0, tone: 0, hidden: true };
  for (const piece of PIECES) patches.set(piece, { piece, material: materials[piece] ?? nothing });
  const out: Hull = { ...copyHull(hull), patches: hull.patches.map(() => patches.get('neck')!) };
  for (const { inner, outer, beyond } of seams) {
    const reach = (materials[inner] ? over : 0) - (materials[outer] ? over : 0);
    splitAt(out, patches.get(inner)!, patches.get(outer)!, (point) => beyond(point) - reach);
  }
  return out;
}

/** The part beyond a piece's own seam, and a short stump that extends into the body. */
export function outerPart(hull: Hull, seams: readonly Seam[], piece: Piece): Hull {
  const { beyond } = seams.find(({ outer }) => outer === piece)!;
  const kinds = new Map<Patch, readonly [inner: Patch, outer: Patch]>();
  for (const patch of hull.patches)
    if (!kinds.has(patch)) kinds.set(patch, [{ ...patch }, { ...patch, piece }]);
  const out: Hull = { ...copyHull(hull), patches: hull.patches.map((patch) => kinds.get(patch)![0]) };
  const wanted = new Set<Patch>();
  for (const [inner, outer] of kinds.values()) {
    wanted.add(outer);
    splitAt(out, inner, outer, (point) => beyond(point) + INTO);
  }
  const { points, normals, patches } = out;
  const sunk = points.map((number, at) => {
    const corner = at - (at % 3);
    const off = beyond([points[corner]!, points[corner + 1]!, points[corner + 2]!]);
    return off < 0 ? number - normals[at]! * SUNK : number;
  });
  return filterTriangles({ ...out, points: sunk }, (triangle) => wanted.has(patches[triangle]!));
}

/** Length of the stump in metres, and how much thinner it is than the part around it. */
const INTO = 0.02;
const SUNK = 0.0015;
