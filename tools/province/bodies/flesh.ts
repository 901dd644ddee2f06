/** Bodies in underwear and tight clothes, split into the parts that clothes replace. */

import type { PartName } from '../../../src/assets/tarnwick/tarnItemMap';
import type { Gender } from '../../../src/core/codes/races';
import { smoothstep } from '../../../src/core/maths/scalar';
import type { Body } from '../art/figures/body';
import { bareBody, type Covering, inUnderwear } from '../art/figures/flesh';
import { LINEN, skin } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { between } from '../art/solids/frame';
import { type Blend, limb, type Material, type Solid } from '../art/solids/solid';
import { SurfaceQuery } from '../art/solids/surfaceQuery';
import { handsHull } from './hands';
import { besideNeck, clothSeamsOf, NECKLINE, seamsOf, splitIntoPieces } from './seams';
import { RESTING } from './skeleton';
import { addHems, combineHulls, filterTriangles, type Hull } from './surfaces/hull';
import { withExactNormals } from './surfaces/meshParts';
import { meshUnion } from './surfaces/meshUnion';
import { simplify } from './surfaces/simplify';
import { splitAt } from './surfaces/splitting';
import { withBand } from './surfaces/trimming';

/** Placeholder: each race replaces it by its own skin. */
export const SKIN = skin(RAMP.skin, 10);

/** Distance between vertices before simplification, in metres. */
const BODY_STEP = 0.012;
const CLOTH_STEP = 0.015;
/** Largest deviation by simplification, in metres. */
const BODY_WITHIN = 0.0012;
const CLOTH_WITHIN = 0.0018;
/**
 * Metres by which clothes extend past their seams, the depth of their hems, and the distance of some clothes from the
 * skin.
 */
const OVER = 0.016;
const HEM = 0.021;
const ANKLE = 0.028;
const GLOVE = 0.0035;
const MANTLE_LOOSE = 0.011;

const patch = { piece: 'neck', material: SKIN };

/** Modelled separately, with more detail. */
const DETAILED_PIECES: ReadonlySet<string> = new Set(['head', 'hands']);

export function bodyHull(body: Body, gender: Gender): Hull {
  const female = gender === 'female';
  const mittens: Material = { ...SKIN };
  const covering = { ...inUnderwear(SKIN, female), hands: mittens };
  const [flesh] = bareBody(body, covering, { female, muscle: 0.7 }) as [Blend];
  const u = body.scale * body.build.head;
  const neck = limb(
    body.neck.point(0, -0.05 * u, -0.005),
    body.head.point(0, -0.04 * u, -0.014 * u),
    0.0415 * u,
    0.0395 * u,
    SKIN,
  );
  // Smooth unions bulge. Without the hands, the arms end as narrow as a wrist.
  const rest = flesh.parts.filter(({ material }) => material !== mittens);
  const whole: Blend = { ...flesh, parts: [...rest, neck] };
  const parted = splitIntoPieces(meshUnion(whole, BODY_STEP, patch), seamsOf(body), {
    ...covering,
    neck: SKIN,
  });
  // The shoulders belong to the chest, so that clothes replace them. The neck is visible in every neckline.
  const neckPatch = parted.patches.find(({ piece }) => piece === 'neck')!;
  splitAt(parted, neckPatch, { piece: 'chest', material: SKIN }, besideNeck(body, NECKLINE + 0.012));
  const own = filterTriangles(parted, (triangle) => !DETAILED_PIECES.has(parted.patches[triangle]!.piece));
  const smooth = withExactNormals(simplify(own, BODY_WITHIN), new SurfaceQuery([whole]));
  const isFoot = (triangle: number) => smooth.patches[triangle]!.piece === 'feet';
  const parts = [
    filterTriangles(smooth, (triangle) => !isFoot(triangle)),
    // Under a long skirt, no leg mesh would close the feet's upper ends.
    addHems(filterTriangles(smooth, isFoot), ANKLE),
    handsHull(body, SKIN),
  ];
  return handsOnBones(combineHulls(parts), body);
}

/** Moves the lower arms so that both sexes hold weapons in the same position. */
function handsOnBones(hull: Hull, { leftArm: { middle, end } }: Body): Hull {
  const way = RESTING.leftHand.origin.map((part, axis) => part - end.origin[axis]!);
  const points = hull.points.map((number, at) => {
    const x = hull.points[at - (at % 3)]!;
    const side = at % 3 === 0 ? Math.sign(x) : 1;
    return number + way[at % 3]! * side * smoothstep(middle.origin[0], end.origin[0], Math.abs(x));
  });
  return { ...hull, points };
}

/** Clothes over some parts of the body: scaled by `thick`, and moved out by some metres. */
export function coverHull(
  body: Body,
  gender: Gender,
  covers: Partial<Covering>,
  thick: number,
  loose: number,
): Hull {
  const { girth, shoulders, hips } = body.build;
  const wide = 1 + (thick - 1) * 0.5;
  const thicker: Body = {
    ...body,
    build: { ...body.build, girth: girth * thick, shoulders: shoulders * wide, hips: hips * wide },
  };
  const hidden: Material = { ...LINEN, hidden: true };
  const all = inUnderwear(hidden, false);
  const nothing = Object.fromEntries(Object.keys(all).map((part) => [part, hidden])) as unknown as Covering;
  const shape = { female: gender === 'female', thick: thick * 1.03 };
  const [flesh] = bareBody(thicker, { ...nothing, ...covers }, shape) as [Blend];
  const covering = flesh.parts.filter(({ material }) => !material.hidden);
  const whole = { ...flesh, parts: flesh.parts.filter((part) => covering.some((one) => meet(one, part))) };
  const parted = splitIntoPieces(meshUnion(whole, CLOTH_STEP, patch), clothSeamsOf(body), covers, OVER);
  const own = filterTriangles(parted, (triangle) => {
    const { piece, material } = parted.patches[triangle]!;
    return !material.hidden && !DETAILED_PIECES.has(piece);
  });
  const cover = asCloth(withBand(own), whole, loose);
  const gloved = covers.hands ? combineHulls([cover, handsHull(body, covers.hands, GLOVE)]) : cover;
  return handsOnBones(gloved, body);
}

/** Covers both shoulders and the neck. */
export function mantleHull(body: Body, material: Material): Hull {
  const { neck, scale: s } = body;
  const [, height, depth] = neck.origin;
  const thicker: Body = { ...body, build: { ...body.build, girth: body.build.girth * 1.12 } };
  const [flesh] = bareBody(thicker, inUnderwear(material, false), { thick: 1.1 }) as [Blend];
  const upper = flesh.parts.filter(({ reach }) => Math.max(reach.from[1], reach.to[1]) > height - 0.25 * s);
  const whole = { ...flesh, softness: 0.07 * s, parts: upper };
  const rest = { piece: '', material };
  const mantle = { piece: 'collar', material };
  const net = meshUnion(whole, CLOTH_STEP, rest);
  splitAt(net, rest, mantle, ([x, y, z]) =>
    Math.min(
      0.25 * s - Math.hypot(x * 0.94, (y - height) * 1.1, (z - depth) * 0.95),
      Math.max(Math.hypot(x, (z - depth) * 0.9) - 0.068 * s, height - 0.05 * s - y),
    ),
  );
  const own = filterTriangles(net, (triangle) => net.patches[triangle] === mantle);
  return asCloth(own, whole, MANTLE_LOOSE);
}

/** Simplifies a surface, moves it out by `loose` metres and adds hems. */
function asCloth(hull: Hull, whole: Blend, loose: number): Hull {
  const smooth = withExactNormals(simplify(hull, CLOTH_WITHIN), new SurfaceQuery([whole]));
  const points = smooth.points.map((number, at) => number + smooth.normals[at]! * loose);
  return addHems({ ...smooth, points }, HEM);
}

/** Whether two solids are close enough to merge. */
function meet({ reach: a }: Solid, { reach: b }: Solid): boolean {
  const [one, other] = [between(a.from, a.to, 0.5), between(b.from, b.to, 0.5)];
  const apart = Math.hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2]);
  const half = ({ from, to, radius }: Solid['reach']) =>
    Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]) / 2 + radius;
  return apart < half(a) + half(b);
}

/** Splits a surface by the body parts of its patches. */
export function inPieces(hull: Hull): [PartName, Hull][] {
  const names = new Set(hull.patches.map(({ piece }) => piece));
  return [...names].map((name) => [
    name as PartName,
    filterTriangles(hull, (triangle) => hull.patches[triangle]!.piece === name),
  ]);
}
