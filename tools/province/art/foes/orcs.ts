/** Orcs, giants and werecreatures. */

import { FOE } from '../../../../src/core/codes/foes';
import { type BeastHead, beastHead } from '../figures/beastHead';
import type { Body, Build, Pose } from '../figures/body';
import { headUnit } from '../figures/body';
import {
  BONE,
  cloth,
  DARK_LEATHER,
  DARK_STEEL,
  fur,
  GOLD,
  glowing,
  hairOf,
  hide,
  LEATHER,
  STEEL,
  skin,
  WOOD,
} from '../figures/materials';
import type { Look } from '../figures/person';
import { RAMP } from '../palette';
import { limb, type Material, type Part } from '../solids/solid';

/**
 * Also worn as clothing: a look that names ORC_SKIN for `top` or `feet` shows that part bare.
 */
const ORC_SKIN: Material = { ramp: RAMP.olive, tone: 6.8, grain: 'hide', shading: 0.85 };
/**
 * Base build for the orcs. Variants spread it and replace single values, so the sergeant changes
 * height to 2 and keeps the head of 1.26.
 */
const ORC: Build = { height: 1.9, shoulders: 1.18, hips: 1.02, girth: 1.16, head: 1.26, hunch: 0.12 };

/** Two teeth of the lower jaw. */
function tusks(body: Body): Part[] {
  // Head units keep the teeth in place on heads of different size. Each rises 0.037 units and
  // leans slightly outward and forward, so it stands clear of the jaw.
  const u = headUnit(body);
  return [1, -1].map((side) =>
    limb(
      body.head.point(side * 0.026 * u, -0.055 * u, 0.078 * u),
      body.head.point(side * 0.032 * u, -0.018 * u, 0.094 * u),
      0.009 * u,
      0.004 * u,
      BONE,
    ),
  );
}

/**
 * Clothes are left out of the type, so the compiler makes each orc supply its own. Spreading this
 * replaces whole fields and does not merge them: a look with its own `bearing` must repeat
 * `fights` and `width`, and the shaman's, which gives no width, does not inherit 0.24.
 */
const orc: Omit<Look, 'clothes'> = {
  build: ORC,
  muscle: 1.2,
  skin: ORC_SKIN,
  hair: 'tail',
  hairColour: [RAMP.dark, 5],
  face: { ears: 'pointed', jaw: 1.35, brow: 1.3, nose: 1.4, eyes: { ramp: RAMP.gold, tone: 11, glow: true } },
  bearing: { fights: 'blade', width: 0.24 },
  more: tusks,
};

/** An animal's head on a human body. It opens its mouth when it strikes or is hit. */
export function beastly(head: Omit<BeastHead, 'size'>, coat: Material, size = 0.1, points = coat) {
  // Returned for use as `headed`, and run for each pose. The mouth opens to 0.9 only when `calm`
  // is exactly false; a pose that leaves it undefined counts as calm and gets 0.15.
  return (body: Body, pose: Pose) => {
    const u = headUnit(body);
    // Size and muzzle arrive in head units and are scaled here into a copy, so the description
    // passed in stays reusable. Other fields go through unchanged; a new one that is a length
    // would need scaling too.
    const scaled: BeastHead = { ...head, size: size * u, muzzle: [head.muzzle[0] * u, head.muzzle[1] * u] };
    const { parts, marks } = beastHead(
      body.head.move(0, 0, 0.01).pitch(0.1),
      scaled,
      coat,
      points,
      pose.calm === false ? 0.9 : 0.15,
    );
    // The added limb is the neck. It runs from just below the neck frame to the head's origin in
    // the coat of the head, thinning from 0.085 to 0.075 units, so the animal's head does not sit
    // on bare or differently coloured skin.
    return {
      parts: [...parts, limb(body.neck.point(0, -0.05 * u, 0), body.head.origin, 0.085 * u, 0.075 * u, coat)],
      marks,
    };
  };
}

/**
 * The same fur goes to the clothes, the head and the tail, so that no border shows between them.
 */
const WOLF_FUR = fur(RAMP.stone, 5);
const BOAR_FUR = fur(RAMP.wood, 4);
/**
 * `feet` falls back to the coat itself. The wereboar passes a dark second material, which makes
 * its feet stand out from the fur.
 */
const allOver = (coat: Material, feet = coat) => ({
  top: coat,
  sleeves: coat,
  gloves: coat,
  legs: coat,
  shins: coat,
  feet,
});

/**
 * Looks by foe id, merged in the foe index. The last three give `headed` and leave out skin, hair
 * and face, because `beastly` supplies the head and the coat covers the rest.
 */
export const ORC_LOOKS: Readonly<Record<number, Look>> = {
  [FOE.Orc]: {
    ...orc,
    clothes: {
      top: ORC_SKIN,
      legs: ORC_SKIN,
      shins: LEATHER,
      gloves: ORC_SKIN,
      feet: ORC_SKIN,
      skirt: [0.36, fur(RAMP.wood, 5)],
      belt: LEATHER,
    },
    weapon: ['club'],
  },
  [FOE.OrcSergeant]: {
    ...orc,
    build: { ...ORC, height: 2 },
    clothes: {
      top: hide(RAMP.wood, 5),
      sleeves: ORC_SKIN,
      legs: DARK_LEATHER,
      gloves: LEATHER,
      feet: DARK_LEATHER,
      skirt: [0.4, hide(RAMP.wood, 5)],
      pauldrons: DARK_STEEL,
      hat: ['kettle', DARK_STEEL],
    },
    weapon: ['axe', DARK_STEEL],
    shield: ['round', WOOD, DARK_STEEL],
    bearing: { fights: 'blade', width: 0.24, left: { swing: 0.35, bend: 0.8, out: 0.16 } },
  },
  [FOE.OrcShaman]: {
    ...orc,
    build: { ...ORC, shoulders: 1.02, girth: 1, hunch: 0.26 },
    hair: 'wild',
    hairColour: [RAMP.cream, 10],
    clothes: {
      top: cloth(RAMP.red, 4),
      legs: cloth(RAMP.red, 4),
      skirt: [0.85, cloth(RAMP.red, 4)],
      feet: ORC_SKIN,
      mantle: fur(RAMP.wood, 4),
      belt: BONE,
    },
    weapon: ['orbStaff', STEEL, glowing(RAMP.grass, 11)],
    bearing: { fights: 'spell', right: { swing: 0.35, out: 0.3, bend: 0.9 } },
  },
  [FOE.OrcWarlord]: {
    ...orc,
    build: { ...ORC, height: 2.1, shoulders: 1.26 },
    clothes: {
      top: DARK_STEEL,
      sleeves: DARK_STEEL,
      gloves: DARK_STEEL,
      legs: DARK_STEEL,
      feet: DARK_STEEL,
      skirt: [0.42, cloth(RAMP.red, 4)],
      pauldrons: DARK_STEEL,
      cape: cloth(RAMP.red, 3.6),
      hat: ['horned', DARK_STEEL, BONE],
    },
    weapon: ['greatAxe', STEEL],
  },
  [FOE.Giant]: {
    build: { height: 3, shoulders: 1.14, hips: 1.05, girth: 1.18, head: 0.98 },
    muscle: 1.2,
    paunch: 0.8,
    skin: skin(RAMP.skin, 8.6),
    hair: 'wild',
    hairColour: [RAMP.brick, 5],
    face: { beard: 'full', nose: 1.5, brow: 1.2, jaw: 1.2 },
    clothes: {
      top: skin(RAMP.skin, 8.6),
      legs: skin(RAMP.skin, 8.6),
      shins: fur(RAMP.tan, 5),
      feet: skin(RAMP.skin, 8),
      skirt: [0.42, fur(RAMP.tan, 6)],
      mantle: fur(RAMP.wood, 5),
      belt: LEATHER,
    },
    weapon: ['club'],
    bearing: { fights: 'blade', width: 0.2, stride: 0.42 },
  },
  [FOE.Werewolf]: {
    build: { height: 2, shoulders: 1.2, hips: 0.95, girth: 1.08, head: 1.3, hunch: 0.3, reach: 1.18 },
    muscle: 1.2,
    clothes: { ...allOver(WOLF_FUR), belt: null },
    headed: beastly({ muzzle: [0.1, 0.036], ears: 'pointed', eyes: [RAMP.gold, 13], fangs: BONE }, WOLF_FUR),
    bearing: { fights: 'claws', width: 0.3, lean: 0.12 },
    // The tail drops 0.42 and runs 0.24 further back, both in the pelvis frame, so it swings when
    // the hips tilt.
    more: (body) => [
      limb(body.pelvis.point(0, 0, -0.1), body.pelvis.point(0, -0.42, -0.34), 0.045, 0.02, WOLF_FUR, {
        swell: 0.03,
      }),
    ],
  },
  [FOE.Wereboar]: {
    build: { height: 1.98, shoulders: 1.26, hips: 1.1, girth: 1.28, head: 1.3, hunch: 0.26, reach: 1.08 },
    muscle: 1.2,
    paunch: 0.5,
    clothes: { ...allOver(BOAR_FUR, { ramp: RAMP.dark, tone: 5 }), belt: null, mantle: hairOf(RAMP.dark, 6) },
    headed: beastly(
      {
        muzzle: [0.085, 0.052],
        ears: 'pointed',
        tusks: BONE,
        eyes: [RAMP.red, 10],
        nose: { ramp: RAMP.skin, tone: 7 },
      },
      BOAR_FUR,
      0.105,
    ),
    bearing: { fights: 'claws', width: 0.3, lean: 0.1 },
  },
  [FOE.Daedroth]: {
    build: { height: 2.2, shoulders: 1.2, hips: 1.05, girth: 1.16, head: 1.25, hunch: 0.22 },
    muscle: 1.2,
    clothes: {
      ...allOver({ ramp: RAMP.teal, tone: 5, grain: 'scales' }),
      belt: GOLD,
      skirt: [0.34, cloth(RAMP.red, 4)],
    },
    headed: beastly(
      { muzzle: [0.2, 0.042], ears: 'none', eyes: [RAMP.gold, 13], tusks: BONE },
      { ramp: RAMP.teal, tone: 5, grain: 'scales' },
      0.092,
      { ramp: RAMP.teal, tone: 6, grain: 'scales' },
    ),
    bearing: { fights: 'claws', width: 0.26 },
    // The root follows the pelvis frame, but the tip is a plain position: 0.85 behind the hips and
    // always 0.12 high. The heavy tail therefore stays near the ground while the hips rise, sink
    // or tilt, unlike the werewolf's.
    more: (body) => [
      limb(
        body.pelvis.point(0, 0, -0.08),
        [body.pelvis.origin[0], 0.12, body.pelvis.origin[2] - 0.85],
        0.13,
        0.02,
        { ramp: RAMP.teal, tone: 5, grain: 'scales' },
      ),
    ],
  },
};
