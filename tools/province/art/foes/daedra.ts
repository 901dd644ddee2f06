/** Daedra and atronachs. */

import { FOE } from '../../../../src/core/codes/foes';
import type { Body } from '../figures/body';
import { headUnit } from '../figures/body';
import { BONE, cloth, DARK_STEEL, GOLD, glowing, hide, plateOf, skin, trimmed } from '../figures/materials';
import type { Look } from '../figures/person';
import { wings } from '../figures/wear';
import { RAMP } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import { ball, box, limb, type Material, type Part } from '../solids/solid';
import { flame } from '../things/household';

/** Horns that curve up and back. */
export function horns(body: Body, material: Material, size = 1): Part[] {
  // Both horns are measured in head units, so they grow with the figure's head, and `size`
  // multiplies offsets as well as thickness. A size of 1.4 moves the bend from 0.13 to 0.182 units
  // off the middle, and the roots spread apart too.
  const u = headUnit(body) * size;
  return [1, -1].flatMap((side) => {
    // The bend ends the lower piece and starts the upper one, and both are 0.02 units thick there,
    // so the horn tapers from 0.026 to 0.004 without a step. Change the two together.
    const bend = body.head.point(side * 0.13 * u, 0.12 * u, -0.01 * u);
    return [
      limb(body.head.point(side * 0.05 * u, 0.07 * u, 0.02 * u), bend, 0.026 * u, 0.02 * u, material),
      limb(bend, body.head.point(side * 0.12 * u, 0.24 * u, -0.07 * u), 0.02 * u, 0.004 * u, material),
    ];
  });
}

/**
 * One material for the whole body. It sets no belt, skirt or pauldrons, so a look spreads it first
 * and adds those after it; a key written before the spread would be overwritten if it is one of
 * these six.
 */
const all = (material: Material) => ({
  top: material,
  sleeves: material,
  gloves: material,
  legs: material,
  shins: material,
  feet: material,
});

const FROST: Material = { ramp: RAMP.steel, tone: 9.5, grain: 'hide', shine: 0.5 };
/**
 * Used both as the skin and as the clothes of the same look, so body and limbs show one continuous
 * surface.
 */
const EMBER: Material = {
  ramp: RAMP.red,
  tone: 4.4,
  grain: 'hide',
  // Noise close to zero forms thin winding lines, so a narrow band on both sides of zero draws
  // gold cracks: 0.03 and -0.03 are gold, 0.2 gets no override. Widening 0.055 thickens the
  // cracks.
  paint: (x, y, z) =>
    Math.abs(noise3(x * 12, y * 12, z * 12)) < 0.055 ? { ramp: RAMP.gold, tone: 11 } : undefined,
};
const EBONY = plateOf(RAMP.dark, 8);
const STONE_HIDE: Material = { ramp: RAMP.stone, tone: 7, grain: 'stone' };
/**
 * The low shading value flattens light and dark, so the body reads as a source of light more than
 * as a lit solid.
 */
const FIRE: Material = {
  ramp: RAMP.red,
  tone: 8.5,
  shading: 0.35,
  // A one-sided threshold gives broad patches where EMBER has lines. The lower factor on y, 8
  // against 14, stretches them 1.75 times along that axis, like tongues of flame.
  paint: (x, y, z) => (noise3(x * 14, y * 8, z * 14) > 0.05 ? { ramp: RAMP.gold, tone: 9.5 } : undefined),
};
/**
 * The spread comes first, so tone and paint here replace whatever DARK_STEEL has under those names
 * while its other settings stay.
 */
const IRON: Material = {
  ...DARK_STEEL,
  tone: 6,
  // Only noise above 0.36 turns brick red, which leaves scattered spots. Lowering the threshold
  // spreads them over more of the metal.
  paint: (x, y, z) => (noise3(x * 7, y * 7, z * 7) > 0.36 ? { ramp: RAMP.brick, tone: 5 } : undefined),
};
const SEWN: Material = {
  ramp: RAMP.skin,
  tone: 7.6,
  grain: 'hide',
  shading: 0.85,
  // The order matters: the dark seam is tested first and wins where it crosses an olive patch. The
  // patches use a coarser scale and a shift of 9 on x, so they sample another part of the noise
  // and do not follow the seams. A first value of 0.02 gives a seam even if the second is 0.4.
  paint: (x, y, z) =>
    Math.abs(noise3(x * 7, y * 7, z * 7)) < 0.03
      ? { ramp: RAMP.dark, tone: 4 }
      : noise3(x * 5 + 9, y * 5, z * 5) > 0.25
        ? { ramp: RAMP.olive, tone: 8 }
        : undefined,
};
const ICE: Material = {
  ramp: RAMP.steel,
  tone: 11,
  shine: 1,
  // The factor on y is 5 against 11 on the other axes, so the teal streaks run 2.2 times longer
  // along y.
  paint: (x, y, z) => (noise3(x * 11, y * 5, z * 11) > 0.3 ? { ramp: RAMP.teal, tone: 11 } : undefined),
};
/**
 * Eye colour shared by two looks below. `as const` keeps `glow` as the literal true and makes the
 * fields read-only to the type checker.
 */
const BURNING = { ramp: RAMP.gold, tone: 13, glow: true } as const;

/** Spikes on shoulders, back and fists. */
function shards(body: Body, material: Material): Part[] {
  // The index in this list feeds the angle of the spikes, so reordering the anchors changes the
  // direction in which they lean.
  const from = [
    body.leftArm.root,
    body.rightArm.root,
    body.chest.move(0, 0.12, -0.1),
    body.leftArm.end,
    body.rightArm.end,
    body.head,
  ];
  // Three spikes grow from each of six anchors, 18 in all, rising 0.2, 0.25 and 0.3. The sines
  // spread them without random numbers, so every frame of an animation gets the same spikes; at
  // the first anchor the sideways offsets are 0, about 0.11 and about -0.13. The lengths are not
  // in head units and do not grow with the build.
  return from.flatMap((at, n) =>
    [0, 1, 2].map((spike) =>
      limb(
        at.origin,
        at.point(
          Math.sin(n * 2 + spike * 2.2) * 0.14,
          0.2 + spike * 0.05,
          Math.cos(spike * 2.1) * 0.09 - 0.04,
        ),
        0.05,
        0.006,
        material,
      ),
    ),
  );
}

/**
 * Looks by foe id, which the foe index merges with the other tables. Plain fields describe the
 * person; `more` is a function because its parts hang on the posed body and have to be worked out
 * again for each pose.
 */
export const DAEDRA_LOOKS: Readonly<Record<number, Look>> = {
  [FOE.FrostDaedra]: {
    build: { height: 2.4, shoulders: 1.22, girth: 1.1, head: 1.06 },
    muscle: 1.2,
    skin: FROST,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.cream, tone: 14, glow: true }, brow: 1.2, jaw: 1.15, ears: 'pointed' },
    clothes: { ...all(FROST), skirt: [0.36, cloth(RAMP.blue, 4)], pauldrons: ICE, belt: DARK_STEEL },
    weapon: ['mace', ICE],
    bearing: { fights: 'blade', width: 0.24 },
    more: (body) => horns(body, ICE),
  },
  [FOE.FireDaedra]: {
    build: { height: 2.2, shoulders: 1.18, girth: 1.06, head: 1.1 },
    muscle: 1.2,
    skin: EMBER,
    hair: 'bald',
    face: { eyes: BURNING, brow: 1.2, ears: 'pointed' },
    clothes: { ...all(EMBER), skirt: [0.36, cloth(RAMP.dark, 6)], belt: GOLD },
    weapon: ['curvedSword', glowing(RAMP.gold, 10)],
    bearing: { fights: 'blade', width: 0.24 },
    // At size 1.2 the bends lie 0.156 head units from the middle, against 0.13 at the default
    // size.
    more: (body) => horns(body, EBONY, 1.2),
  },
  [FOE.DaedraSeducer]: {
    build: { height: 1.8 },
    skin: skin(RAMP.plum, 10),
    hair: 'long',
    hairColour: [RAMP.red, 5],
    face: { eyes: { ramp: RAMP.gold, tone: 12 }, ears: 'pointed' },
    clothes: {
      top: cloth(RAMP.dark, 8),
      sleeves: skin(RAMP.plum, 10),
      legs: skin(RAMP.plum, 10),
      shins: cloth(RAMP.dark, 8),
      feet: cloth(RAMP.dark, 8),
      skirt: [0.4, trimmed(cloth(RAMP.dark, 8), RAMP.gold, 8, (_x, y) => y < 0.03)],
      belt: GOLD,
    },
    bearing: { fights: 'spell' },
    // The wings start from a frame a little above and behind the chest, as negative z is the back,
    // so they follow the chest when it leans. `sleeves` and `legs` above repeat the skin material,
    // which is how bare limbs are made.
    more: (body) => [
      ...horns(body, BONE, 0.8),
      ...wings(body.chest.move(0, 0.06, -0.1), 0.95, 0.5, hide(RAMP.plum, 5), hide(RAMP.plum, 4)),
    ],
  },
  [FOE.DaedraLord]: {
    build: { height: 2.4, shoulders: 1.24, girth: 1.1, head: 1.06 },
    skin: skin(RAMP.red, 6),
    hair: 'long',
    hairColour: [RAMP.dark, 6],
    face: { eyes: BURNING, brow: 1.2, ears: 'pointed', beard: 'short' },
    clothes: {
      ...all(trimmed(EBONY, RAMP.red, 7, (x, y, z) => Math.abs(noise3(x * 6, y * 6, z * 6)) < 0.035)),
      skirt: [0.42, cloth(RAMP.red, 4)],
      pauldrons: EBONY,
      cape: cloth(RAMP.red, 3.4),
      belt: GOLD,
    },
    weapon: ['greatsword', { ramp: RAMP.dark, tone: 11, shine: 0.9 }],
    bearing: { fights: 'blade', width: 0.2 },
    // The largest horns in this table: their tips reach 0.336 head units above the head frame.
    more: (body) => horns(body, BONE, 1.4),
  },
  [FOE.Gargoyle]: {
    build: { height: 2.2, shoulders: 1.24, girth: 1.14, head: 1.16, hunch: 0.3, reach: 1.1 },
    muscle: 1.2,
    skin: STONE_HIDE,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.red, tone: 10, glow: true }, brow: 1.6, jaw: 1.3, nose: 1.3, ears: 'pointed' },
    clothes: { ...all(STONE_HIDE), belt: null },
    bearing: { fights: 'claws', width: 0.34 },
    // The spread makes a darker copy, tone 5.6 against 7, for one of the two wing materials. Ramp
    // and grain stay those of the body, and the shared STONE_HIDE is not altered.
    more: (body) => [
      ...horns(body, STONE_HIDE),
      ...wings(body.chest.move(0, 0.06, -0.12), 1.05, 0.4, { ...STONE_HIDE, tone: 5.6 }, STONE_HIDE),
    ],
  },
  [FOE.FireAtronach]: {
    build: { height: 2, girth: 0.95, head: 1.1 },
    skin: FIRE,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.dark, tone: 1, glow: true }, ears: 'none' },
    clothes: { ...all(FIRE), belt: null },
    bearing: { fights: 'claws', width: 0.26 },
    // The head has to stay first in the list, since index 0 gets the larger flame of 0.44. The
    // last argument, from 0 to 1.48, keeps the five flames from being alike. A new frame takes
    // only the position, so a flame does not tilt with the arm it sits on. A pose without `time`
    // draws the flames at time 0.
    more: (body, { time = 0 }) =>
      [body.head, body.leftArm.root, body.rightArm.root, body.leftArm.end, body.rightArm.end].flatMap(
        ({ origin }, n) => flame(new Frame(origin), n === 0 ? 0.44 : 0.3, time, n * 0.37),
      ),
  },
  [FOE.IronAtronach]: {
    build: { height: 2.2, shoulders: 1.3, hips: 1.1, girth: 1.34, head: 1 },
    skin: IRON,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.gold, tone: 12, glow: true }, ears: 'none', jaw: 1.3, nose: 0.3 },
    clothes: { ...all(IRON), pauldrons: DARK_STEEL, belt: null },
    bearing: { fights: 'claws', width: 0.26, stride: 0.36 },
    // Blocks for fists, hung slightly below the end of each arm. They use the arm's own frame and
    // therefore turn with it.
    more: (body) =>
      [body.leftArm, body.rightArm].map(({ end }) =>
        box(end.move(0, -0.06, 0), [0.1, 0.1, 0.1], DARK_STEEL, 0.03),
      ),
  },
  [FOE.FleshAtronach]: {
    build: { height: 2.2, shoulders: 1.28, hips: 1.05, girth: 1.3, head: 0.96, reach: 1.12 },
    muscle: 1.1,
    paunch: 0.5,
    skin: SEWN,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.cream, tone: 13, glow: true }, jaw: 1.3, brow: 1 },
    clothes: { ...all(SEWN), skirt: [0.32, hide(RAMP.wood, 4)], belt: DARK_STEEL },
    bearing: { fights: 'claws', width: 0.28, stride: 0.38 },
    // Bolts on both sides of the neck. The distance of 0.07 is given outright, not in head units,
    // so check that they still stick out if the build changes.
    more: (body) => [
      ball(body.neck.move(0.07, 0, 0), 0.026, DARK_STEEL),
      ball(body.neck.move(-0.07, 0, 0), 0.026, DARK_STEEL),
    ],
  },
  [FOE.IceAtronach]: {
    build: { height: 2.15, shoulders: 1.24, girth: 1.16, head: 1 },
    skin: ICE,
    hair: 'bald',
    face: { eyes: { ramp: RAMP.blue, tone: 6, glow: true }, ears: 'none', jaw: 1.2 },
    clothes: { ...all(ICE), belt: null },
    bearing: { fights: 'claws', width: 0.28, stride: 0.4 },
    more: (body) => shards(body, ICE),
  },
};
