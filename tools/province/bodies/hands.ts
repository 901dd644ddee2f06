/** Hands that hold a grip, with bent fingers and thumb. */

import type { Vec3 } from '../../../src/core/units';
import type { Body } from '../art/figures/body';
import { type Blend, ball, limb, type Material, type Solid } from '../art/solids/solid';
import { SurfaceQuery } from '../art/solids/surfaceQuery';
import { outerPart, seamsOf } from './seams';
import { gripped } from './skeleton';
import { combineHulls, type Hull, mirroredHull } from './surfaces/hull';
import { withExactNormals } from './surfaces/meshParts';
import { meshSolid } from './surfaces/meshSolid';
import { meshUnion } from './surfaces/meshUnion';
import { simplify } from './surfaces/simplify';

/** Half the width of a man's wrist, in metres. */
const WRIST = 0.0247;

const STEP = 0.0038;
const WITHIN = 0.0009;
/** Radius of the filling in metres: thinner than any grip. */
const FILLED = 0.0104;

/** Position of each knuckle, starting with the forefinger, and relative length of the finger. */
const FINGERS = [
  [0.03, 0.95],
  [0.0095, 1.04],
  [-0.011, 1],
  [-0.0295, 0.84],
] as const;
/** Joints of a finger around a grip: outwards from the palm, and down from the wrist. */
const CURL = [
  [0.001, -0.081],
  [-0.017, -0.1065],
  [-0.043, -0.101],
  [-0.0505, -0.079],
] as const;
const THUMB: readonly Vec3[] = [
  [-0.008, -0.03, 0.024],
  [-0.028, -0.051, 0.038],
  [-0.047, -0.065, 0.036],
  [-0.0565, -0.083, 0.026],
];

function fist({ leftArm, build }: Body, stuff: Material, grow: number): Blend {
  const { end, middle } = leftArm;
  const wrist = WRIST * build.girth + grow;
  const chain = (joints: readonly Vec3[], thick: number, thin: number): Solid[] =>
    joints.slice(1).map((to, at) => {
      const radius = (joint: number) => thick + ((thin - thick) * joint) / (joints.length - 1) + grow;
      return limb(end.point(...joints[at]!), end.point(...to), radius(at), radius(at + 1), stuff);
    });
  return {
    softness: 0.005,
    parts: [
      limb(middle.origin, end.origin, 0.037 * build.girth + grow, wrist, stuff),
      limb(end.point(0, 0.01, 0), end.point(0, -0.03, 0.001), wrist, wrist, stuff),
      ball(end.move(0.001, -0.052, 0.001), [0.0165 + grow, 0.044 + grow, 0.041 + grow], stuff),
      ball(end.move(-0.013, -0.043, 0.02), [0.017 + grow, 0.026 + grow, 0.022 + grow], stuff),
      ...FINGERS.flatMap(([z, long]) =>
        chain(
          CURL.map(([x, y]) => [x, -0.05 + (y + 0.05) * long, z * (y < -0.1 ? 0.94 : 1)]),
          0.0102,
          0.0082,
        ),
      ),
      ...chain(THUMB, 0.0135, 0.0094),
    ],
  };
}

/** Both hands. `grow` is the additional thickness of gloves. */
export function handsHull(body: Body, stuff: Material, grow = 0): Hull {
  const whole = fist(body, stuff, grow);
  const net = meshUnion(whole, STEP, { piece: 'hands', material: stuff });
  const own = outerPart(net, seamsOf(body), 'hands');
  const outside = withExactNormals(simplify(own, WITHIN), new SurfaceQuery([whole]));
  // Fills the empty fist. A held object hides the filling.
  const grip = gripped(body.leftArm.end, 1);
  const palm = limb(grip.point(0, -0.024, 0), grip.point(0, 0.024, 0), FILLED, FILLED, stuff);
  const left = combineHulls([outside, meshSolid(palm, { piece: 'hands', material: stuff }, WITHIN, false)]);
  return combineHulls([left, mirroredHull(left)]);
}
