/** Statues and skeletons. */

import { shield, strapped, weapon } from '../figures/arms';
import { type Body, type Build, type Pose, strikePose } from '../figures/body';
import { head } from '../figures/face';
import { type Covering, flesh } from '../figures/flesh';
import { DARK_STEEL, GOLD } from '../figures/materials';
import { bones } from '../figures/skeleton';
import { headgear, pauldrons, skirt } from '../figures/wear';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { box, type Material, type Part, ring, turned } from '../solids/solid';
import { chain } from './furniture';

const MARBLE: Material = { ramp: RAMP.cream, tone: 9.5, grain: 'hide' };
/**
 * The goddess reuses this build with some values replaced.
 */
const BUILD: Build = { height: 1.9, shoulders: 1.08, hips: 1, girth: 1.04, head: 1.1 };

/**
 * Puts the same material on all nine body regions, so skin and clothing look cut from one block.
 */
const allOf = (material: Material): Covering => ({
  chest: material,
  belly: material,
  hips: material,
  upperArms: material,
  forearms: material,
  hands: material,
  thighs: material,
  shins: material,
  feet: material,
});

/**
 * The pose must be struck first, because flesh, head and clothing are all placed from the
 * resulting body.
 */
export function statue(kind: 'knight' | 'goddess'): Part[] {
  const knight = kind === 'knight';
  // Angles are in radians. Legs and nod are shared; the goddess raises her left arm with a swing
  // of 1.9 to hold up the bowl.
  const pose: Pose = {
    leftArm: knight ? { swing: 0.5, out: 0.2, bend: 1.1 } : { swing: 1.9, out: 0.35, bend: 0.4 },
    rightArm: knight ? { swing: 0.75, out: 0.06, bend: 0.9 } : { swing: 0.4, out: 0.3, bend: 0.5 },
    leftLeg: { swing: 0.1, out: 0.07, bend: 0.1 },
    rightLeg: { swing: -0.02, out: 0.07, bend: 0 },
    nod: 0.12,
  };
  // The later keys win in the spread, so height and head size stay those of the shared build.
  const body = strikePose(knight ? BUILD : { ...BUILD, shoulders: 0.94, girth: 0.94, hips: 1.05 }, pose);
  const face = head(body, { skin: MARBLE, hair: knight ? 'short' : 'long', hairMaterial: MARBLE });
  // The shield follows the left arm, but the sword stands at fixed coordinates, pointing down from
  // 0.98 to 0.2. A change of build or pose needs those numbers adjusted by hand. The bowl takes
  // only its position from the hand; its new frame is upright, so it stays level however the arm
  // is tilted.
  const parts: Part[] = [
    ...flesh(body, allOf(MARBLE), { female: !knight, muscle: 0.9 }),
    ...face.parts,
    ...(knight
      ? [
          ...headgear(body, 'barbute', MARBLE, MARBLE),
          ...pauldrons(body, MARBLE),
          skirt(body, 0.36, MARBLE),
          ...shield('kite', strapped(body.leftArm), MARBLE, MARBLE),
          ...weapon('sword', Frame.along([-0.12, 0.98, 0.32], [-0.12, 0.2, 0.34], [0, 0, 1]), MARBLE, MARBLE),
        ]
      : [
          skirt(body, 0.98, MARBLE, 0.7),
          turned(
            new Frame(body.leftArm.end.point(0, -0.12, 0.03)),
            [
              [0, 0.05],
              [0.05, 0.12],
              [0.08, 0.13],
            ],
            GOLD,
          ),
        ]),
  ];
  // The feet stand near height 0, so the plinth goes below it, down to -0.35. Its two blocks
  // overlap by 0.02.
  return [
    ...parts,
    box(new Frame([0, -0.13, 0]), [0.38, 0.14, 0.32], { ramp: RAMP.stone, tone: 8, grain: 'stone' }, 0.02),
    box(new Frame([0, -0.3, 0]), [0.46, 0.05, 0.4], { ramp: RAMP.stone, tone: 7, grain: 'stone' }, 0.01),
  ];
}

export function hangingSkeleton(): Part[] {
  // Both legs start from these values, and the right one replaces the bend so that they do not
  // hang alike.
  const limp = { swing: 0.05, out: 0.1, bend: 0.2 };
  const body: Body = strikePose(
    { height: 1.75, shoulders: 1, hips: 1, girth: 1, head: 1.15 },
    {
      leftArm: { swing: 2.75, out: 0.3, bend: 0.25 },
      rightArm: { swing: 2.75, out: 0.3, bend: 0.25 },
      leftLeg: limp,
      rightLeg: { ...limp, bend: 0.5 },
      nod: 0.5,
    },
  );
  // Each chain starts 0.38 straight above the hand and is 0.38 long, so it ends at the shackle.
  // The two numbers must change together. Using only the hand's position keeps the chain vertical
  // whatever the angle of the arm.
  return [
    ...bones(body),
    ...[body.leftArm, body.rightArm].flatMap(({ end }) => [
      ring(new Frame(end.origin), 0.045, 0.014, DARK_STEEL),
      ...chain(new Frame([end.origin[0], end.origin[1] + 0.38, end.origin[2]]), 0.38),
    ]),
  ];
}
