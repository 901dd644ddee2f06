/** Trunk and limbs of those who walk upright, each part in its own material. */

import { ball, blend, limb, type Material, type Part, type Solid } from '../solids/solid';
import type { Body, LimbBones } from './body';
import { LINEN } from './materials';

/** Material of each part of the body: skin, cloth or metal. */
export interface Covering {
  /**
   * Also covers the breasts and chest muscles, where the pattern is shifted to run on without a
   * break.
   */
  readonly chest: Material;
  /**
   * In `bareBody` this also covers the lower ribs, which move with the chest and not with the
   * waist.
   */
  readonly belly: Material;
  readonly hips: Material;
  /**
   * In `bareBody` this also covers the shoulders and the slope up to the neck.
   */
  readonly upperArms: Material;
  readonly forearms: Material;
  readonly hands: Material;
  readonly thighs: Material;
  readonly shins: Material;
  readonly feet: Material;
}

/**
 * Every field may be left out: `muscle` then counts as 0.5, `thick` as 1 and `paunch` as 0.
 * `bareBody` accepts neither `paunch` nor `legless`.
 */
export interface Shape {
  readonly female?: boolean;
  /** Size of the belly. */
  readonly paunch?: number;
  readonly muscle?: number;
  readonly legless?: boolean;
  /** Thickness relative to bare skin, for clothes over the body. */
  readonly thick?: number;
}

/** The material's pattern continues on a part that is this far from the one it was made for. */
function continued(material: Material, dx: number, dy: number, dz: number): Material {
  const { paint } = material;
  // The paint function is wrapped so that a point on the new part is looked up where it would lie
  // on the old one: with dx 0.062, the new part's x of 0 reads the pattern at 0.062. A material
  // without paint is returned as it is.
  return paint ? { ...material, paint: (x, y, z) => paint(x + dx, y + dy, z + dz) } : material;
}

/**
 * Hangs rounded solids on the joints of the skeleton. Lengths along the body use `s`, most
 * thicknesses use `g`, so a stout build gets thicker without its joints moving. Here `thick`
 * affects only the breasts.
 */
export function flesh(body: Body, covering: Covering, shape: Shape = {}): Part[] {
  const { scale, build, chest, waist, pelvis } = body;
  const s = scale;
  const g = scale * build.girth;
  const thick = shape.thick ?? 1;
  // One ball for each of chest, waist and pelvis, so the trunk bends with the pose. A paunch moves
  // the belly forward and deepens it: at paunch 1, with scale and girth 1, its front goes from
  // 0.098 to 0.05 + 0.168 = 0.218, its back only from 0.098 to 0.118.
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
      // The offset given to `continued` must equal the one in `move`, or the pattern would jump at
      // the edge of the breast.
      trunk.push(
        ball(
          chest.move(side * 0.062 * s, -0.012 * s, 0.075 * s),
          [0.062 * s * thick, 0.06 * s * thick, 0.056 * s * thick],
          continued(covering.chest, side * 0.062 * s, -0.012 * s, 0.075 * s),
        ),
      );
    }
  }
  const muscle = (shape.muscle ?? 0.5) * s;
  // Trunk and arms are blended separately, so an arm held against the body does not melt into it.
  // The arms also use a smaller blend, which keeps elbows and wrists distinct.
  return [
    blend(0.07 * s, ...trunk),
    blend(0.03 * s, ...arm(body.leftArm, covering, g, muscle)),
    blend(0.03 * s, ...arm(body.rightArm, covering, g, muscle)),
    ...(shape.legless
      ? []
      : [body.leftLeg, body.rightLeg].flatMap((bones) => leg(bones, covering, g, muscle))),
  ];
}

/**
 * `at` is the place of the thickest muscle along the bone. The forearm swells nearer its upper
 * end, at 0.28, the upper arm close to its middle.
 */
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

/**
 * The second solid is the thumb. Its x is `side` times a negative number, so it points forwards
 * and towards the middle of the body on either hand.
 */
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

/**
 * Leg and foot are two parts, so a shoe keeps its edge at the ankle. With scale and girth 1, a
 * straight leg has its ankle 0.085 above the ground and the front of the foot reaches 0.079 below
 * that, which leaves the sole just clear of the ground.
 */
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

/** Underwear. */
export const inUnderwear = (skin: Material, female: boolean): Covering => ({
  chest: female ? LINEN : skin,
  belly: skin,
  hips: LINEN,
  upperArms: skin,
  forearms: skin,
  hands: skin,
  thighs: skin,
  shins: skin,
  feet: skin,
});

/**
 * A body in close-up: one smooth skin, with muscles. It has the same dimensions as `flesh`, so that all clothes fit
 * both.
 */
export function bareBody(
  body: Body,
  covering: Covering,
  shape: Pick<Shape, 'female' | 'muscle' | 'thick'>,
): Part[] {
  const { scale: s, build, chest, waist, pelvis, neck } = body;
  // Clothes are drawn around the same bones, only thicker.
  const r = s * (shape.thick ?? 1);
  // Unlike in `flesh`, `thick` is already contained in `g`. Scale 1, thick 1.1 and girth 1.2 give
  // 1.32. The main offsets between solids keep using `s`, so a thicker layer stays centred on the
  // same body.
  const g = r * build.girth;
  const female = shape.female ?? false;
  // Uses `s` and not `r`: the swelling of a muscle does not grow with the thickness of the
  // clothes.
  const muscle = (shape.muscle ?? 0.5) * s;
  const wide = build.shoulders * r;
  const skin = covering.upperArms;
  const arms = [body.leftArm, body.rightArm];
  // The trunk needs a second ball on the chest's frame to fill the ribs above the waist. For each
  // arm follow the slope from neck to shoulder, the shoulder itself and a breast or chest muscle,
  // which is lower and rounder on a woman, higher and flatter on a man.
  const trunk: Solid[] = [
    ball(chest.move(0, 0.045 * s, -0.005), [0.145 * wide, 0.14 * r, 0.1 * g], covering.chest),
    ball(chest.move(0, -0.06 * s, 0), [0.126 * wide, 0.12 * r, 0.092 * g], covering.belly),
    ball(waist.move(0, 0.02 * s, 0), [(female ? 0.096 : 0.112) * g, 0.13 * r, 0.086 * g], covering.belly),
    ball(pelvis.move(0, 0.005, -0.005), [0.142 * r * build.hips, 0.105 * r, 0.105 * g], covering.hips),
    ...arms.flatMap(({ root, side }): Solid[] => [
      // Trapezius, shoulder and chest muscles.
      limb(
        neck.point(side * 0.02, 0.035 * s, -0.012),
        root.point(0, 0.03 * s, -0.01),
        0.034 * r,
        0.036 * r,
        skin,
      ),
      ball(root.move(side * 0.004, -0.012 * s, 0), [0.054 * g, 0.07 * r, 0.056 * g], skin),
      ball(
        chest.move(side * 0.062 * s, female ? -0.012 * s : 0.035 * s, (female ? 0.072 : 0.062) * s),
        female ? [0.058 * r, 0.058 * r, 0.054 * r] : [0.068 * r, 0.05 * r, 0.036 * r],
        continued(covering.chest, side * 0.062 * s, 0, 0.07 * s),
      ),
    ]),
  ];
  // Everything goes into a single blend, so the limbs flow into the trunk without seams. The
  // result is therefore an array with one part, where `flesh` returns several.
  return [
    blend(
      0.042 * s,
      ...trunk,
      ...arms.flatMap((bones) => bareArm(bones, covering, s, g, muscle)),
      ...[body.leftLeg, body.rightLeg].flatMap((bones) => bareLeg(bones, covering, s, g, muscle)),
    ),
  ];
}

function bareArm(
  { root, middle, end, side }: LimbBones,
  covering: Covering,
  s: number,
  g: number,
  muscle: number,
): Solid[] {
  // Fingers and thumb are placed from the palm, so moving it moves the whole hand.
  const palm = end.move(0, -0.035 * s, 0.004);
  // The fingers are one limb, flattened along the hand's x because the palm faces sideways. The
  // palm is thin in the same direction.
  return [
    limb(root.origin, middle.origin, 0.045 * g, 0.036 * g, covering.upperArms, {
      swell: muscle * 0.022,
      at: 0.5,
    }),
    limb(middle.origin, end.origin, 0.037 * g, 0.024 * g, covering.forearms, {
      swell: muscle * 0.02,
      at: 0.25,
    }),
    ball(palm, [0.022 * g, 0.04 * g, 0.034 * g], covering.hands),
    limb(
      palm.point(0, -0.02 * s, 0),
      palm.point(0, -0.078 * s, 0.012),
      0.025 * g,
      0.013 * g,
      covering.hands,
      {
        flat: 0.55,
        front: end.x,
      },
    ),
    limb(
      palm.point(side * -0.01, 0.012 * s, 0.024),
      palm.point(side * -0.014, -0.036 * s, 0.044),
      0.012 * g,
      0.009 * g,
      covering.hands,
    ),
  ];
}

function bareLeg(
  { root, middle, end, side }: LimbBones,
  covering: Covering,
  s: number,
  g: number,
  muscle: number,
): Solid[] {
  // The calf is a ball set behind the shin, so the shin itself needs no swell. Another ball,
  // slightly ahead of the joint, forms the kneecap. The thigh starts a little below the hip and
  // nearer the middle of the body.
  return [
    limb(root.point(side * -0.008, -0.02, 0), middle.origin, 0.076 * g, 0.044 * g, covering.thighs, {
      swell: muscle * 0.012,
      at: 0.25,
    }),
    ball(middle.move(0, 0, 0.014), 0.04 * g, covering.shins),
    limb(middle.origin, end.origin, 0.039 * g, 0.027 * g, covering.shins),
    ball(middle.move(side * 0.007, -0.125 * s, -0.02), [0.044 * g, 0.1 * g, 0.046 * g], covering.shins),
    ball(end.move(0, -0.025 * s, -0.016), [0.032 * g, 0.036 * g, 0.042 * g], covering.feet),
    limb(
      end.point(0, -0.04 * s, 0),
      end.point(0, -0.052 * s, 0.13 * s),
      0.034 * g,
      0.024 * g,
      covering.feet,
      {
        flat: 0.75,
        front: [0, 1, 0],
      },
    ),
  ];
}
