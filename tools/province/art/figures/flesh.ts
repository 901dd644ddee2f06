/** Trunk and limbs of those who walk upright, each part in whatever covers it. */

import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import type { Body, LimbBones } from './body';

/** What each part of the body shows: skin, cloth or plate. */
export interface Covering {
  readonly chest: Material;
  readonly belly: Material;
  readonly hips: Material;
  readonly upperArms: Material;
  readonly forearms: Material;
  readonly hands: Material;
  readonly thighs: Material;
  readonly shins: Material;
  readonly feet: Material;
}

export interface Shape {
  readonly female?: boolean;
  /** A belly that has seen good dinners. */
  readonly paunch?: number;
  readonly muscle?: number;
  readonly legless?: boolean;
  /** What is worn over the body stands off it: 1 is skin. */
  readonly thick?: number;
}

export function flesh(body: Body, covering: Covering, shape: Shape = {}): Part[] {
  const { scale, build, chest, waist, pelvis } = body;
  const s = scale;
  const g = scale * build.girth;
  const thick = shape.thick ?? 1;
  const trunk: Solid[] = [
    ball(chest.move(0, 0.03 * s, 0), [0.158 * s * build.shoulders, 0.165 * s, 0.108 * g], covering.chest),
    ball(
      waist.move(0, 0.03 * s, (shape.paunch ?? 0) * 0.05 * s),
      [(shape.female ? 0.108 : 0.128) * g, 0.15 * s, 0.098 * g + (shape.paunch ?? 0) * 0.07 * s],
      covering.belly,
    ),
    ball(pelvis.move(0, 0, -0.005), [0.145 * s * build.hips, 0.115 * s, 0.112 * g], covering.hips),
  ];
  if (shape.female) {
    for (const side of [1, -1]) {
      trunk.push(
        ball(
          chest.move(side * 0.062 * s, -0.012 * s, 0.075 * s),
          [0.062 * s * thick, 0.06 * s * thick, 0.056 * s * thick],
          covering.chest,
        ),
      );
    }
  }
  const muscle = (shape.muscle ?? 0.5) * s;
  return [
    blend(0.07 * s, ...trunk),
    blend(0.03 * s, ...arm(body.leftArm, covering, g, muscle)),
    blend(0.03 * s, ...arm(body.rightArm, covering, g, muscle)),
    ...(shape.legless
      ? []
      : [body.leftLeg, body.rightLeg].flatMap((bones) => leg(bones, covering, g, muscle))),
  ];
}

function arm(bones: LimbBones, covering: Covering, g: number, muscle: number): Solid[] {
  const { root, middle, end } = bones;
  return [
    ball(root.move(0, -0.005, 0), 0.066 * g + muscle * 0.012, covering.upperArms),
    limb(root.origin, middle.origin, 0.052 * g, 0.042 * g, covering.upperArms, {
      swell: muscle * 0.02,
      at: 0.45,
    }),
    limb(middle.origin, end.origin, 0.042 * g, 0.031 * g, covering.forearms, {
      swell: muscle * 0.018,
      at: 0.28,
    }),
    ...hand(bones, covering.hands, g),
  ];
}

function hand({ end, side }: LimbBones, material: Material, g: number): Solid[] {
  return [
    ball(end.move(0, -0.045 * g, 0.008), [0.032 * g, 0.048 * g, 0.042 * g], material),
    limb(
      end.point(side * -0.012, -0.02 * g, 0.03),
      end.point(side * -0.03, -0.06 * g, 0.05),
      0.016 * g,
      0.012 * g,
      material,
    ),
  ];
}

function leg({ root, middle, end }: LimbBones, covering: Covering, g: number, muscle: number): Part[] {
  return [
    blend(
      0.03,
      limb(root.origin, middle.origin, 0.085 * g, 0.056 * g, covering.thighs, {
        swell: muscle * 0.012,
        at: 0.35,
      }),
      limb(middle.origin, end.origin, 0.055 * g, 0.037 * g, covering.shins, {
        swell: muscle * 0.03,
        at: 0.3,
      }),
    ),
    blend(
      0.02,
      ball(end.move(0, -0.02 * g, -0.01), [0.04 * g, 0.045 * g, 0.05 * g], covering.feet),
      ball(end.move(0, -0.045 * g, 0.075 * g), [0.043 * g, 0.034 * g, 0.085 * g], covering.feet),
    ),
  ];
}
