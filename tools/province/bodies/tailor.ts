/** Parts a body, and what fits it closely, into pieces along the seams at which clothes end. */

import type { Vec3 } from '../../../src/core/units';
import type { Body } from '../art/figures/body';
import { type Frame, unit } from '../art/solids/frame';
import type { Material } from '../art/solids/solid';
import { addCorner, emptyHull, type Hull, kept, type Patch } from './hull';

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

/** Both sides of a body are alike, so a seam is asked with the left side's measures. */
interface Seam {
  /**
   * The piece that gets divided; other pieces are left as they are, even where they lie beyond the
   * seam.
   */
  readonly inner: Piece;
  readonly outer: Piece;
  /** Metres beyond the seam. */
  readonly beyond: (point: Vec3) => number;
}

/**
 * Seams for the bare body. Their order is part of the result, since `pieced` applies them one
 * after another.
 */
export function seamsOf(body: Body): Seam[] {
  const { chest, waist, pelvis, neck, leftArm, leftLeg, scale: s } = body;
  // Signed distance from the plane through the frame's origin, with the direction given along the
  // frame's own axes. Taking x without its sign mirrors the right side onto the left. The
  // direction is made a unit vector so that the result is in metres: [0.5, -1, 0] becomes about
  // [0.447, -0.894, 0].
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
  // A seam can only divide a piece that an earlier one has produced, so the list runs outwards
  // from the neck, with which `pieced` starts. The arms come off before the chest, because the
  // seam from neck to chest would otherwise take them along with everything below it.
  return [
    // Sleeves begin where the shoulder is roundest.
    {
      inner: 'neck',
      outer: 'upperArms',
      // The smaller distance is positive only where both are, so an arm has to be beyond both
      // planes.
      beyond: (point) =>
        Math.min(
          across(leftArm.root.move(0, 0.012 * s, 0), point, [0.42, -1, 0]),
          across(leftArm.root.move(-0.085 * s, 0, 0), point, [1, 0, 0]),
        ),
    },
    seam('neck', 'head', neck.move(0, 0.035 * s, 0), [0, 1, 0.12]),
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

/** Clothes end around the neck, where the body itself ends at the linen. */
export function clothSeamsOf(body: Body): Seam[] {
  const { neck, scale: s } = body;
  const [, height, depth] = neck.origin;
  const neckline: Seam = {
    inner: 'neck',
    outer: 'chest',
    // The larger distance is positive where either is, so the chest begins outside the ring or
    // below the given height. The factor 0.9 lengthens the ring in depth, from 0.076 to about
    // 0.084 at scale 1. The factor 0.8 leaves the seam in place, but an overlap of 0.01 reaches
    // 0.0125 down.
    beyond: ([x, y, z]) =>
      Math.max(Math.hypot(x, (z - depth) * 0.9) - 0.076 * s, (height - 0.07 * s - y) * 0.8),
  };
  // Replaced in place, which keeps the order that the seams depend on.
  return seamsOf(body).map((seam) => (seam.inner === 'neck' && seam.outer === 'chest' ? neckline : seam));
}

/**
 * The surface in pieces. What ends at a seam reaches `over` metres past it, so that nothing gapes there.
 */
export function pieced(
  hull: Hull,
  seams: readonly Seam[],
  materials: Readonly<Partial<Record<Piece, Material>>>,
  over = 0,
): Hull {
  // One object per piece, because `partedAt` compares patches by identity.
  const patches = new Map<string, Patch>();
  // Pieces without a material stay in the surface, but hidden.
  const nothing: Material = { ramp: 0, tone: 0, hidden: true };
  for (const piece of PIECES) patches.set(piece, { piece, material: materials[piece] ?? nothing });
  let out: Hull = { ...hull, patches: hull.patches.map(() => patches.get('neck')!) };
  for (const { inner, outer, beyond } of seams) {
    // Moves the seam towards the side that has no material. With 0.01, a sleeve that ends here
    // runs 0.01 further out, and one that begins here starts 0.01 earlier. If both sides or
    // neither have a material, the two terms cancel out.
    const reach = (materials[inner] ? over : 0) - (materials[outer] ? over : 0);
    out = partedAt(out, patches.get(inner)!, patches.get(outer)!, (point) => beyond(point) - reach);
  }
  return out;
}

/** A head without the neck that belongs to the body, but for what goes into that. */
export function headPart(hull: Hull, seams: readonly Seam[]): Hull {
  // The seams must include one that leads to the head; without it this throws.
  const { beyond } = seams.find(({ outer }) => outer === 'head')!;
  // Each patch gets a version for either side of the cut, so that different materials on the head
  // survive it.
  const kinds = new Map<Patch, readonly [inner: Patch, outer: Patch]>();
  for (const patch of hull.patches)
    if (!kinds.has(patch))
      kinds.set(patch, [
        { ...patch, piece: 'neck' },
        { ...patch, piece: 'head' },
      ]);
  let out: Hull = { ...hull, patches: hull.patches.map((patch) => kinds.get(patch)![0]) };
  for (const [inner, outer] of kinds.values())
    out = partedAt(out, inner, outer, (point) => beyond(point) + INTO);
  const { points, normals, patches } = out;
  // The cut lies 0.02 before the seam, and corners in that strip move inwards along their normals,
  // so that the head's neck sits inside the body's. The loop runs over single numbers: index 7 is
  // the y of the corner that starts at 6.
  const sunk = points.map((number, at) => {
    const corner = at - (at % 3);
    const off = beyond([points[corner]!, points[corner + 1]!, points[corner + 2]!]);
    return off < 0 ? number - normals[at]! * SUNK : number;
  });
  return kept({ ...out, points: sunk }, (triangle) => patches[triangle]!.piece === 'head');
}

/** Metres that a head's neck goes into the body's, and how much thinner it is there. */
const INTO = 0.02;
const SUNK = 0.0015;

/** Corners as near as this to a seam are taken to lie on it, in metres. */
const ON_SEAM = 5e-4;

/**
 * Builds new lists of triangles and patches but takes over the hull's own arrays of points and
 * normals, so existing corners keep their numbers. Triangles of `inner` come first in the result,
 * whatever their place before.
 */
function partedAt(hull: Hull, inner: Patch, outer: Patch, beyond: (point: Vec3) => number): Hull {
  const { points, normals } = hull;
  const out: Hull = { ...emptyHull(), points, normals };
  const known = new Map<number, number>();
  const offOf = (corner: number): number => {
    let off = known.get(corner);
    if (off === undefined) {
      off = beyond([points[corner * 3]!, points[corner * 3 + 1]!, points[corner * 3 + 2]!]);
      // Without this, a seam passing just beside a corner would cut off slivers. An offset of
      // 0.0003 counts as 0.
      if (Math.abs(off) < ON_SEAM) off = 0;
      known.set(corner, off);
    }
    return off;
  };
  // New corners by edge, so that both triangles at an edge use the same one and the surface stays
  // closed.
  const crossings = new Map<string, number>();
  const cross = (a: number, b: number): number => {
    const key = a < b ? `${a} ${b}` : `${b} ${a}`;
    let corner = crossings.get(key);
    if (corner === undefined) {
      // Called only for ends with opposite signs, so the divisor is not 0. Offsets of -0.01 and
      // 0.03 give a share of 0.25.
      const share = offOf(a) / (offOf(a) - offOf(b));
      const between = (list: readonly number[]): Vec3 => [
        list[a * 3]! + (list[b * 3]! - list[a * 3]!) * share,
        list[a * 3 + 1]! + (list[b * 3 + 1]! - list[a * 3 + 1]!) * share,
        list[a * 3 + 2]! + (list[b * 3 + 2]! - list[a * 3 + 2]!) * share,
      ];
      corner = addCorner(out, between(points), unit(between(normals)));
      known.set(corner, 0);
      crossings.set(key, corner);
    }
    return corner;
  };
  // Corners must be in order around a convex outline. Fewer than three add nothing.
  const put = (patch: Patch, corners: readonly number[]) => {
    for (let at = 2; at < corners.length; at++) {
      out.triangles.push(corners[0]!, corners[at - 1]!, corners[at]!);
      out.patches.push(patch);
    }
  };
  // Kept back until all crossings are known, as a later triangle may still add one to a shared
  // edge.
  const others: [Patch, readonly number[]][] = [];
  for (const [triangle, patch] of hull.patches.entries()) {
    const corners = hull.triangles.slice(triangle * 3, triangle * 3 + 3);
    if (patch !== inner) {
      others.push([patch, corners]);
      continue;
    }
    const near: number[] = [];
    const far: number[] = [];
    for (const [side, corner] of corners.entries()) {
      const off = offOf(corner);
      if (off <= 0) near.push(corner);
      if (off >= 0) far.push(corner);
      const next = corners[(side + 1) % 3]!;
      // Corners on the seam go to both sides and need no crossing. Offsets of -1, 1, 1 leave a
      // triangle near and a quad far.
      if (off * offOf(next) < 0) {
        const crossing = cross(corner, next);
        near.push(crossing);
        far.push(crossing);
      }
    }
    const isFar = corners.some((corner) => offOf(corner) > 0);
    const isNear = corners.some((corner) => offOf(corner) < 0);
    // A triangle that only touches the seam goes over whole, and one lying entirely on it stays
    // with `inner`.
    if (isNear || !isFar) put(inner, isFar ? near : corners);
    if (isFar) put(outer, isNear ? far : corners);
  }
  // Neighbours take over the corners that are new on the edges they share.
  for (const [patch, corners] of others) {
    put(
      patch,
      corners.flatMap((corner, side) => {
        const next = corners[(side + 1) % 3]!;
        const crossing = crossings.get(corner < next ? `${corner} ${next}` : `${next} ${corner}`);
        return crossing === undefined ? [corner] : [corner, crossing];
      }),
    );
  }
  return out;
}
