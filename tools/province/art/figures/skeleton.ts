/** A skeleton in the pose of a body. */

import { ball, blend, limb, type Material, type Part, ring } from '../solids/solid';
import { skull } from '../things/household';
import type { Body, LimbBones } from './body';
import { headUnit } from './body';
import { BONE } from './materials';

/**
 * Builds bones between the joints of a finished body, so the skeleton follows its pose. Most sizes
 * grow with the body's scale, but the skull uses the head's own unit and so fits bodies with
 * larger heads.
 */
export function bones(body: Body, material: Material = BONE): Part[] {
  const s = body.scale;
  const u = headUnit(body);
  const spine = [
    body.pelvis.origin,
    body.waist.point(0, 0, -0.02),
    body.chest.point(0, 0.05 * s, -0.04),
    body.neck.point(0, 0.05 * s, 0),
  ];
  // Four rings from top to bottom, at 0.1, 0.038, -0.024 and -0.086 from the chest's origin,
  // before scaling. The two in the middle are wider, 0.126 against 0.108, which rounds the rib
  // cage.
  const ribs = [0, 1, 2, 3].map((row) => {
    const at = body.chest.move(0, (0.1 - row * 0.062) * s, 0.005);
    return ring(at, (0.108 + (row === 1 || row === 2 ? 0.018 : 0)) * s, 0.012 * s, material);
  });
  // After `slice(1)`, `index` points at the joint before `to`, so four points give three connected
  // pieces.
  return [
    ...spine.slice(1).map((to, index) => limb(spine[index]!, to, 0.026 * s, 0.024 * s, material)),
    ...ribs,
    limb(
      body.chest.point(0, 0.11 * s, 0.105 * s),
      body.chest.point(0, -0.06 * s, 0.12 * s),
      0.017 * s,
      0.013 * s,
      material,
    ),
    limb(body.leftArm.root.origin, body.rightArm.root.origin, 0.018 * s, 0.018 * s, material),
    blend(
      0.03 * s,
      ...[1, -1].map((side) =>
        ball(body.pelvis.move(side * 0.065 * s, 0, 0), [0.062 * s, 0.075 * s, 0.045 * s], material),
      ),
    ),
    ...skull(body.head.move(0, -0.11 * u, 0.005), 0.215 * u),
    ...[body.leftArm, body.rightArm].flatMap((arm) => [
      ...shafts(arm, 0.022 * s, material),
      ball(arm.end.move(0, -0.045 * s, 0.01), [0.026 * s, 0.045 * s, 0.032 * s], material),
    ]),
    ...[body.leftLeg, body.rightLeg].flatMap((leg) => [
      ...shafts(leg, 0.027 * s, material),
      ball(leg.end.move(0, -0.045 * s, 0.05 * s), [0.035 * s, 0.024 * s, 0.085 * s], material),
    ]),
  ];
}

/**
 * The negative swell makes each shaft thinnest halfway, and a thicker ball marks the joint. For an
 * arm of radius 0.022 that ball has about 0.032.
 */
function shafts({ root, middle, end }: LimbBones, radius: number, material: Material): Part[] {
  return [
    limb(root.origin, middle.origin, radius * 1.15, radius, material, { swell: -radius * 0.3, at: 0.5 }),
    ball(middle, radius * 1.45, material),
    limb(middle.origin, end.origin, radius, radius * 0.85, material, { swell: -radius * 0.2, at: 0.5 }),
  ];
}
