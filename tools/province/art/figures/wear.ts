/** Clothes and armour with their own shape. Tight clothes are materials of the body instead. */

import type { Vec3 } from '../../../../src/core/units';
import { between, Frame } from '../solids/frame';
import { ball, blend, box, limb, type Material, type Part, plate, ring, turned } from '../solids/solid';
import type { Body, LimbBones } from './body';
import { headUnit } from './body';
import { DARK_LEATHER, GOLD } from './materials';

/** A skirt or the lower part of a robe. A `length` of 1 reaches the ankles. */
export function skirt(body: Body, length: number, material: Material, flare = 1): Part {
  const s = body.scale;
  const left = body.leftLeg;
  const right = body.rightLeg;
  const knees = between(left.middle.origin, right.middle.origin, 0.5);
  const feet = between(left.end.origin, right.end.origin, 0.5);
  const hem =
    length <= 0.5 ? between(body.pelvis.origin, knees, length * 2) : between(knees, feet, length * 2 - 1);
  const top = body.pelvis.point(0, 0.11 * s, 0);
  const frame = Frame.along(hem, top, body.pelvis.z);
  const tall = Math.hypot(top[0] - hem[0], top[1] - hem[1], top[2] - hem[2]);
  const apart = Math.hypot(...left.end.origin.map((at, axis) => at - right.end.origin[axis]!)) / 2;
  const wide = (0.155 + 0.06 * length * flare) * s + Math.max(0, apart - 0.1 * s) * length * 0.55;
  const hips = 0.162 * s * body.build.hips * Math.max(1, body.build.girth);
  return turned(
    frame,
    [
      [0, wide],
      [tall * 0.45, hips + (wide - hips) * 0.45],
      [tall * 0.78, hips],
      [tall, 0.115 * s * body.build.girth],
    ],
    material,
  );
}

/** The skirt of a sitting person: over the thighs, and down to the feet if it is long. */
export function sittingSkirt(body: Body, length: number, material: Material): Part {
  const s = body.scale;
  const [left, right] = [body.leftLeg, body.rightLeg];
  const knees = between(left.middle.origin, right.middle.origin, 0.5);
  const feet = between(left.end.origin, right.end.origin, 0.5);
  const hips = body.pelvis.point(0, -0.01 * s, 0);
  const over = limb(hips, between(hips, knees, Math.min(1, length * 2)), 0.165 * s, 0.15 * s, material, {
    flat: 0.62,
    front: [0, 1, 0],
  });
  if (length <= 0.5) return blend(0.03 * s, over);
  const fall = limb(knees, between(knees, feet, length * 2 - 1), 0.14 * s, 0.17 * s, material, {
    flat: 0.55,
    front: [0, 0, 1],
  });
  return blend(0.06 * s, over, fall);
}

/** Hangs from the shoulders and swings with each step. */
export function cape(body: Body, material: Material, length = 1): Part {
  const s = body.scale;
  const drift = (body.leftLeg.end.origin[2] + body.rightLeg.end.origin[2]) * 0.1;
  const top = body.chest.point(0, 0.13 * s, -0.085 * s);
  const bottom: Vec3 = [
    body.pelvis.point(0, 0, 0)[0],
    Math.max(0.12 * s, top[1] - 1.15 * s * length),
    body.pelvis.point(0, 0, -0.2 * s)[2] - drift,
  ];
  const lying = body.chest.y[1] < 0.5;
  const hem = lying ? body.pelvis.point(0.05, -0.35 * s, -0.12 * s) : bottom;
  return limb(top, hem, 0.165 * s * body.build.shoulders, 0.2 * s, material, {
    flat: 0.26,
    front: body.chest.z,
  });
}

/** Covers both shoulders. */
export function mantle(body: Body, material: Material): Part {
  const s = body.scale;
  return blend(
    0.05 * s,
    ball(body.chest.move(0, 0.1 * s, -0.01), [0.17 * s * body.build.shoulders, 0.1 * s, 0.125 * s], material),
    ...[body.leftArm, body.rightArm].map(({ root }) => ball(root.move(0, 0.005, 0), 0.078 * s, material)),
  );
}

export function belt(body: Body, material: Material = DARK_LEATHER, buckle: Material = GOLD): Part[] {
  const s = body.scale;
  const wide = 0.128 * s * Math.max(body.build.girth, body.build.hips * 0.95);
  const at = body.pelvis.move(0, 0.1 * s, 0);
  return [
    turned(
      at,
      [
        [-0.022 * s, wide],
        [0.022 * s, wide],
      ],
      material,
    ),
    box(at.move(0, 0, wide + 0.002), [0.02 * s, 0.02 * s, 0.006], buckle, 0.004),
  ];
}

export function pauldrons(body: Body, material: Material, size = 1): Part[] {
  const s = body.scale * size;
  return [body.leftArm, body.rightArm].flatMap((bones) => [
    ball(bones.root.move(bones.side * 0.01, 0.01 * s, 0), [0.084 * s, 0.07 * s, 0.086 * s], material),
    ball(bones.root.move(bones.side * 0.016, -0.05 * s, 0), [0.07 * s, 0.05 * s, 0.072 * s], material),
  ]);
}

/** Metal caps on elbows or knees. */
export function cops(bones: readonly LimbBones[], material: Material, radius: number): Part[] {
  return bones.map(({ middle }) => ball(middle.move(0, 0, 0.012), radius, material));
}

export type Headgear =
  | 'hood'
  | 'cowl'
  | 'pointedHat'
  | 'featherHat'
  | 'strawHat'
  | 'cap'
  | 'turban'
  | 'crown'
  | 'circlet'
  | 'coif'
  | 'kettle'
  | 'barbute'
  | 'greatHelm'
  | 'horned'
  | 'headscarf'
  | 'mask';

export function headgear(body: Body, kind: Headgear, material: Material, second: Material = GOLD): Part[] {
  const u = headUnit(body);
  const at = body.head;
  const dome = (grow: number, lift = 0.03): Part =>
    ball(at.move(0, lift * u, -0.014 * u), [0.084 * u * grow, 0.086 * u * grow, 0.096 * u * grow], material);
  const brim = (radius: number, y: number): Part =>
    turned(
      at.move(0, y * u, -0.01 * u),
      [
        [0, radius * u],
        [0.014 * u, radius * 0.97 * u],
      ],
      material,
    );
  switch (kind) {
    case 'hood':
      return [
        blend(
          0.03 * u,
          ball(at.move(0, 0.022 * u, -0.032 * u), [0.094 * u, 0.104 * u, 0.1 * u], material),
          limb(
            at.point(0, 0.04 * u, -0.08 * u),
            body.chest.point(0, 0.16 * body.scale, -0.05),
            0.07 * u,
            0.11 * u,
            material,
          ),
          limb(
            at.point(0.066 * u, 0.03 * u, 0.03 * u),
            at.point(0.06 * u, -0.08 * u, 0.03 * u),
            0.028 * u,
            0.03 * u,
            material,
          ),
          limb(
            at.point(-0.066 * u, 0.03 * u, 0.03 * u),
            at.point(-0.06 * u, -0.08 * u, 0.03 * u),
            0.028 * u,
            0.03 * u,
            material,
          ),
          limb(
            at.point(-0.05 * u, 0.082 * u, 0.045 * u),
            at.point(0.05 * u, 0.082 * u, 0.045 * u),
            0.026 * u,
            0.026 * u,
            material,
          ),
        ),
      ];
    case 'cowl':
      return [
        limb(
          body.neck.point(0, -0.03 * u, 0),
          body.neck.point(0, 0.05 * u, -0.02 * u),
          0.1 * u,
          0.075 * u,
          material,
        ),
      ];
    case 'pointedHat':
      return [
        brim(0.175, 0.042),
        turned(
          at.move(0, 0.05 * u, -0.012 * u),
          [
            [0, 0.092 * u],
            [0.05 * u, 0.078 * u],
          ],
          second,
        ),
        limb(
          at.point(0, 0.07 * u, -0.012 * u),
          at.point(0, 0.3 * u, -0.09 * u),
          0.082 * u,
          0.012 * u,
          material,
        ),
      ];
    case 'featherHat':
      return [
        brim(0.15, 0.045),
        dome(0.95, 0.05),
        limb(
          at.point(0.08 * u, 0.07 * u, -0.02 * u),
          at.point(0.13 * u, 0.2 * u, -0.16 * u),
          0.02 * u,
          0.008 * u,
          second,
          { swell: 0.016 * u },
        ),
      ];
    case 'strawHat':
      return [brim(0.19, 0.042), dome(0.92, 0.045)];
    case 'cap':
      return [
        blend(
          0.02 * u,
          dome(1.04, 0.045) as never,
          ball(at.move(0.04 * u, 0.085 * u, -0.05 * u), 0.06 * u, material),
        ),
      ];
    case 'turban':
      return [
        blend(
          0.02 * u,
          ball(at.move(0, 0.07 * u, -0.02 * u), [0.1 * u, 0.062 * u, 0.108 * u], material),
          ball(at.move(0, 0.045 * u, -0.01 * u), [0.105 * u, 0.04 * u, 0.112 * u], material),
        ),
        ball(at.move(0, 0.07 * u, 0.088 * u), 0.018 * u, second),
      ];
    case 'crown': {
      const points = [-60, -20, 20, 60, 100, 140, 180, 220].map((turn) => {
        const angle = (turn * Math.PI) / 180;
        const foot = at.point(
          Math.sin(angle) * 0.088 * u,
          0.07 * u,
          -0.012 * u + Math.cos(angle) * 0.098 * u,
        );
        const tip = at.point(Math.sin(angle) * 0.096 * u, 0.13 * u, -0.012 * u + Math.cos(angle) * 0.106 * u);
        return limb(foot, tip, 0.017 * u, 0.006 * u, material);
      });
      return [
        turned(
          at.move(0, 0.045 * u, -0.01 * u),
          [
            [0, 0.095 * u],
            [0.04 * u, 0.098 * u],
          ],
          material,
        ),
        ...points,
        ball(at.move(0, 0.07 * u, 0.092 * u), 0.016 * u, second),
      ];
    }
    case 'circlet':
      return [
        ring(at.move(0, 0.05 * u, -0.012 * u), 0.085 * u, 0.01 * u, material),
        ball(at.move(0, 0.052 * u, 0.078 * u), 0.015 * u, second),
      ];
    case 'coif':
      return [
        blend(
          0.02 * u,
          dome(1.02) as never,
          limb(
            at.point(0, -0.03 * u, -0.04 * u),
            body.neck.point(0, -0.04 * u, 0),
            0.078 * u,
            0.09 * u,
            material,
          ),
        ),
      ];
    case 'kettle':
      return [
        dome(1.04, 0.038),
        brim(0.135, 0.032),
        box(at.move(0, 0.08 * u, 0), [0.008 * u, 0.056 * u, 0.1 * u], material, 0.004),
      ];
    case 'barbute':
      return [
        blend(
          0.015 * u,
          dome(1.07, 0.03) as never,
          limb(
            at.point(0.064 * u, 0, 0.03 * u),
            at.point(0.05 * u, -0.075 * u, 0.045 * u),
            0.032 * u,
            0.026 * u,
            material,
          ),
          limb(
            at.point(-0.064 * u, 0, 0.03 * u),
            at.point(-0.05 * u, -0.075 * u, 0.045 * u),
            0.032 * u,
            0.026 * u,
            material,
          ),
          limb(at.point(0, 0, -0.05 * u), at.point(0, -0.08 * u, -0.04 * u), 0.08 * u, 0.078 * u, material),
        ),
        limb(
          at.point(0, 0.06 * u, 0.088 * u),
          at.point(0, -0.02 * u, 0.1 * u),
          0.012 * u,
          0.01 * u,
          material,
        ),
      ];
    case 'greatHelm':
      return [
        turned(
          at.move(0, -0.1 * u, 0),
          [
            [0, 0.088 * u],
            [0.1 * u, 0.1 * u],
            [0.17 * u, 0.098 * u],
            [0.215 * u, 0.07 * u],
          ],
          material,
        ),
        box(
          at.move(0, 0.015 * u, 0.094 * u),
          [0.062 * u, 0.007 * u, 0.014 * u],
          { ...DARK_LEATHER, tone: 1 },
          0.002,
        ),
        box(at.move(0, -0.02 * u, 0.1 * u), [0.006 * u, 0.1 * u, 0.008 * u], second, 0.002),
      ];
    case 'horned':
      return [
        dome(1.06, 0.036),
        ring(at.move(0, 0.03 * u, -0.014 * u), 0.09 * u, 0.014 * u, second),
        ...[1, -1].flatMap((side) => [
          limb(
            at.point(side * 0.08 * u, 0.06 * u, -0.01 * u),
            at.point(side * 0.155 * u, 0.085 * u, 0),
            0.026 * u,
            0.02 * u,
            second,
          ),
          limb(
            at.point(side * 0.155 * u, 0.085 * u, 0),
            at.point(side * 0.165 * u, 0.19 * u, 0.02 * u),
            0.02 * u,
            0.004 * u,
            second,
          ),
        ]),
      ];
    case 'headscarf':
      return [
        blend(
          0.025 * u,
          dome(1.03, 0.026) as never,
          limb(at.point(0, 0, -0.06 * u), at.point(0, -0.12 * u, -0.07 * u), 0.08 * u, 0.07 * u, material, {
            flat: 0.6,
            front: at.z,
          }),
        ),
      ];
    case 'mask':
      return [
        ball(at.move(0, -0.045 * u, 0.03 * u), [0.066 * u, 0.05 * u, 0.066 * u], material),
        ...headgear(body, 'hood', material, second),
      ];
  }
}

export function wings(
  root: Frame,
  span: number,
  spread: number,
  material: Material,
  bones: Material,
): Part[] {
  return [1, -1].flatMap((side) => {
    const shoulder = root.point(side * 0.05, 0, 0);
    const wrist = root.point(side * span * 0.42, span * (0.2 + spread * 0.24), -span * 0.16);
    const tips = [
      root.point(side * span, span * (0.1 + spread * 0.4), -span * 0.3),
      root.point(side * span * 0.78, -span * (0.12 - spread * 0.2), -span * 0.3),
      root.point(side * span * 0.42, -span * 0.3, -span * 0.24),
    ];
    const hip = root.point(side * 0.05, -span * 0.34, -0.05);
    const edge = [...tips, hip];
    return [
      limb(shoulder, wrist, 0.026, 0.02, bones),
      ...tips.map((tip) => limb(wrist, tip, 0.016, 0.008, bones)),
      ...edge.slice(1).map((tip, index) => plate(wrist, edge[index]!, tip, 0.008, material)),
      plate(wrist, hip, shoulder, 0.008, material),
    ];
  });
}
