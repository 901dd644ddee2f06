/** People with a profession, at their place of work. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import type { PEOPLE } from '../../catalogue';
import { RAMP } from '../palette';
import { between, Frame } from '../solids/frame';
import { shoot } from '../solids/shoot';
import { ball, blend, limb, type Part } from '../solids/solid';
import { candle } from '../things/household';
import type { Body, Pose } from './body';
import { apron, BLACK, BLUE, FRUIT, GREEN, gown, RED, REED } from './garments';
import {
  cloth,
  DARK_LEATHER,
  DARK_STEEL,
  fur,
  GOLD,
  hide,
  LEATHER,
  LINEN,
  MAIL,
  PALE_LEATHER,
  STEEL,
  trimmed,
  WOOD,
} from './materials';
import { posesOf } from './motions';
import { BROWN, bearingOf, type Clothes, dress, FAIR, type Look, TANNED } from './person';
import { GUARD_LOOK } from './townsfolk';

/**
 * The negative `out` brings both arms inwards across the body. The two sides differ slightly in
 * swing and bend, so that the forearms don't lie in the same place.
 */
const ARMS_FOLDED = {
  left: { swing: 0.62, out: -0.05, bend: 1.75 },
  right: { swing: 0.55, out: -0.05, bend: 1.85 },
};
/**
 * Leaves the left arm unset, so a look can spread this and add its own left arm, as the drinkers
 * do.
 */
const HOLDS_UP = { right: { swing: 0.6, out: 0.12, bend: 1.35 }, wrist: -0.15 };
/**
 * Both arms have the same values, which holds the hands out evenly. For people with nothing in
 * their hands.
 */
const HOLDS_OUT = { left: { swing: 0.5, out: 0.1, bend: 1.1 }, right: { swing: 0.5, out: 0.1, bend: 1.1 } };

/** A man and a woman of one profession: common looks, and the differences. */
function pair(
  both: Omit<Look, 'clothes'> & { clothes: Clothes },
  man: Partial<Look>,
  woman: Partial<Look>,
): [Look, Look] {
  // The spread is shallow: `clothes`, `build`, `face` or `bearing` in `man` or `woman` replaces
  // the common one as a whole, so anything to be kept must be repeated there. The bun comes after
  // `both`, so a common hairstyle never reaches the woman; she needs her own to lose the bun.
  return [
    { ...both, ...man },
    { ...both, female: true, hair: 'bun', ...woman },
  ];
}

/**
 * Mug and raised arm are common to both. Her apron outfit replaces his shirt, legs and skirt
 * entirely, and `belt: null` comes after the spread so that it wins over a belt from `apron`.
 */
const [innkeeperMan, innkeeperWoman] = pair(
  {
    weapon: ['mug'],
    bearing: HOLDS_UP,
    clothes: { top: LINEN, legs: cloth(RAMP.wood, 4), skirt: [0.5, LINEN], belt: LEATHER },
  },
  { paunch: 1, hairColour: [RAMP.wood, 5], face: { beard: 'moustache' } },
  {
    hairColour: [RAMP.brick, 6.4],
    build: { girth: 1.05 },
    clothes: { ...apron(cloth(RAMP.olive, 5)), sleeves: LINEN, belt: null },
  },
);
/**
 * He repeats the top, sleeves and legs just to add a leather skirt, because his `clothes` replace
 * the common ones. The belt isn't repeated, so the common one doesn't reach him.
 */
const [shopkeeperMan, shopkeeperWoman] = pair(
  {
    bearing: ARMS_FOLDED,
    clothes: { top: cloth(RAMP.olive, 5.4), sleeves: LINEN, legs: cloth(RAMP.wood, 4.4), belt: LEATHER },
  },
  {
    paunch: 0.5,
    hair: 'bald',
    face: { beard: 'full' },
    hairColour: [RAMP.steel, 8],
    clothes: {
      top: cloth(RAMP.olive, 5.4),
      sleeves: LINEN,
      legs: cloth(RAMP.wood, 4.4),
      skirt: [0.45, LEATHER],
    },
  },
  { hairColour: [RAMP.wood, 5], clothes: { ...apron(BLUE, LEATHER), sleeves: LINEN, belt: null } },
);
/**
 * Sleeves of the same material as the skin give bare arms above the gloves. The bald man still
 * needs a hair colour, as his beard takes it.
 */
const [smithMan, smithWoman] = pair(
  {
    skin: TANNED,
    muscle: 1.2,
    weapon: ['smithHammer', DARK_STEEL],
    bearing: HOLDS_UP,
    clothes: {
      top: DARK_LEATHER,
      sleeves: TANNED,
      gloves: LEATHER,
      legs: cloth(RAMP.wood, 4),
      skirt: [0.5, DARK_LEATHER],
    },
  },
  {
    build: { shoulders: 1.15, girth: 1.1 },
    hair: 'bald',
    hairColour: [RAMP.dark, 5],
    face: { beard: 'full' },
  },
  { hair: 'tail', hairColour: [RAMP.dark, 5], build: { shoulders: 1, girth: 1 } },
);
/**
 * The second material after the flask's name is a shiny green. Neither partner brings clothes, so
 * both wear the common gown, with the leather belt set after it.
 */
const [alchemistMan, alchemistWoman] = pair(
  {
    weapon: ['flask', STEEL, { ramp: RAMP.grass, tone: 9, shine: 0.8 }],
    bearing: HOLDS_UP,
    clothes: { ...gown(cloth(RAMP.plum, 4.4), RAMP.teal), belt: LEATHER },
  },
  { hair: 'wild', hairColour: [RAMP.steel, 11], face: { nose: 1.3 } },
  { hair: 'long', hairColour: [RAMP.dark, 5] },
);
/**
 * Keeps the raised arm of `HOLDS_UP` but turns the wrist to 0.1 instead of -0.15. The order
 * matters: written before the spread, the new wrist would be overwritten.
 */
const [scholarMan, scholarWoman] = pair(
  {
    weapon: ['book', { ramp: RAMP.red, tone: 5 }],
    bearing: { ...HOLDS_UP, wrist: 0.1 },
    clothes: { ...gown(cloth(RAMP.wood, 5), RAMP.tan), belt: null },
  },
  { hair: 'tonsure', hairColour: [RAMP.steel, 9], face: { beard: 'long' }, build: { girth: 0.9 } },
  { hairColour: [RAMP.steel, 8], clothes: { ...gown(cloth(RAMP.teal, 4.4), RAMP.cream), belt: null } },
);
/**
 * The skirt is gold where its height coordinate is below 0.04 and black above. The woman's gown
 * replaces all common clothes, so she has to name the fur mantle again.
 */
const [bankerMan, bankerWoman] = pair(
  {
    weapon: ['purse'],
    bearing: HOLDS_UP,
    clothes: {
      top: BLACK,
      legs: BLACK,
      skirt: [0.55, trimmed(BLACK, RAMP.gold, 8, (_x, y) => y < 0.04)],
      mantle: fur(RAMP.wood, 5),
    },
  },
  { paunch: 0.8, hairColour: [RAMP.steel, 9], hair: 'fringe' },
  { hairColour: [RAMP.wood, 4], clothes: { ...gown(BLACK), mantle: fur(RAMP.wood, 5), belt: null } },
);
/**
 * Robe and mantle are the same for both. Only hair and beard tell them apart, apart from the
 * female build.
 */
const [priestMan, priestWoman] = pair(
  {
    bearing: HOLDS_OUT,
    clothes: { ...gown(cloth(RAMP.cream, 11)), mantle: cloth(RAMP.gold, 7), belt: null },
  },
  { hairColour: [RAMP.steel, 10], face: { beard: 'short' } },
  { hair: 'long', hairColour: [RAMP.gold, 8] },
);
/**
 * The bearing sets just the right arm, held away from the body to leave room for the staff.
 */
const [mageMan, mageWoman] = pair(
  {
    weapon: ['orbStaff', STEEL, { ramp: RAMP.teal, tone: 12, shading: 0.2 }],
    bearing: { right: { swing: 0.35, out: 0.3, bend: 0.9 } },
    clothes: { ...gown(cloth(RAMP.blue, 4.6)), cape: cloth(RAMP.blue, 3.6), belt: null },
  },
  { hair: 'long', hairColour: [RAMP.wood, 4], face: { beard: 'full' } },
  { hair: 'wild', hairColour: [RAMP.plum, 7] },
);
/**
 * Shoulder width is given to the man alone. In the common part it would widen the woman too, since
 * she has no `build` of her own.
 */
const [fighterMan, fighterWoman] = pair(
  {
    skin: TANNED,
    weapon: ['axe'],
    bearing: { left: { swing: 0.1, out: 0.35, bend: 1.2 } },
    clothes: {
      top: hide(RAMP.wood, 5),
      sleeves: MAIL,
      gloves: LEATHER,
      legs: MAIL,
      shins: LEATHER,
      pauldrons: STEEL,
      skirt: [0.4, hide(RAMP.wood, 5)],
    },
  },
  { hair: 'bald', hairColour: [RAMP.brick, 5], face: { beard: 'full' }, build: { shoulders: 1.12 } },
  { hair: 'tail', hairColour: [RAMP.gold, 6] },
);
/**
 * The gold strip runs down the front only: `z > 0` excludes the back, and the limit on x makes it
 * 0.04 wide. Cape and fur belong to the common clothes, so the woman's gown comes without them.
 */
const [nobleMan, nobleWoman] = pair(
  {
    bearing: { right: { swing: 0.15, out: 0.4, bend: 1.3 } },
    clothes: {
      top: trimmed(cloth(RAMP.plum, 5), RAMP.gold, 8, (x, _y, z) => z > 0 && Math.abs(x) < 0.02),
      legs: LINEN,
      shins: LINEN,
      feet: BLACK,
      skirt: [0.32, cloth(RAMP.plum, 5)],
      cape: cloth(RAMP.red, 4.4),
      mantle: fur(RAMP.cream, 10),
    },
  },
  { hair: 'fringe', hairColour: [RAMP.wood, 5], face: { beard: 'moustache' } },
  {
    hairColour: [RAMP.brick, 6],
    clothes: { ...gown(cloth(RAMP.red, 4.6)), sleeves: cloth(RAMP.gold, 7), belt: null },
  },
);
/**
 * The sleeve stripes repeat every 1/20 = 0.05 in height. At y 0 the fraction is 0, which is 0.5
 * from the middle and so cream; at y 0.025 it is 0.5 and stays teal. Cream takes up 40 percent.
 * Adding 2 keeps the value positive, because `%` keeps the sign of a negative number and would
 * upset the stripes below zero.
 */
const [courtierMan, courtierWoman] = pair(
  {
    bearing: HOLDS_OUT,
    clothes: {
      top: cloth(RAMP.teal, 5),
      sleeves: trimmed(
        cloth(RAMP.teal, 5),
        RAMP.cream,
        10,
        (_x, y) => Math.abs((((y + 2) * 20) % 1) - 0.5) > 0.3,
      ),
      legs: cloth(RAMP.cream, 10),
      feet: BLACK,
      skirt: [0.28, cloth(RAMP.teal, 5)],
      hat: ['featherHat', cloth(RAMP.teal, 4), LINEN],
    },
  },
  { hairColour: [RAMP.gold, 7], hair: 'long' },
  {
    hairColour: [RAMP.gold, 8],
    clothes: { ...gown(cloth(RAMP.teal, 6), RAMP.cream), hat: ['circlet', GOLD], belt: null },
  },
);
/**
 * The new bearing replaces the town guard's completely, including its `fights` entry, so both arms
 * are given again. The woman's empty `face` removes the moustache, and her `hair` is needed to
 * prevent the bun.
 */
const [guardMan, guardWoman] = pair(
  {
    ...GUARD_LOOK,
    weapon: ['spear'],
    bearing: { right: { swing: 0.3, out: 0.3, bend: 0.7 }, left: { swing: 0.35, bend: 0.8, out: 0.16 } },
  },
  {},
  { face: {}, hair: 'short' },
);
/**
 * Both arms swing inwards by the same amount so that the hands meet on one grip in front of the
 * body. A wrist of 3.05 is close to π, almost half a turn.
 */
const [knightMan, knightWoman] = pair(
  {
    weapon: ['greatsword'],
    bearing: {
      right: { swing: 0.6, out: -0.12, bend: 1 },
      left: { swing: 0.6, out: -0.12, bend: 1 },
      // The blade points down, its tip near the ground.
      wrist: 3.05,
    },
    clothes: {
      top: STEEL,
      gloves: STEEL,
      legs: STEEL,
      feet: STEEL,
      skirt: [0.42, BLUE],
      pauldrons: STEEL,
      cape: BLUE,
    },
  },
  { hair: 'short', hairColour: [RAMP.gold, 6], face: { beard: 'short' }, build: { shoulders: 1.08 } },
  { hair: 'tail', hairColour: [RAMP.dark, 5] },
);
/**
 * The broom needs a grip, so the woman's bearing replaces the outstretched hands with a right arm
 * alone.
 */
const [servantMan, servantWoman] = pair(
  {
    bearing: HOLDS_OUT,
    clothes: { top: cloth(RAMP.stone, 6), sleeves: LINEN, legs: cloth(RAMP.dark, 8), feet: BLACK },
  },
  { hairColour: [RAMP.wood, 5] },
  {
    hairColour: [RAMP.wood, 6],
    weapon: ['broom'],
    bearing: { right: { swing: 0.5, out: 0.2, bend: 0.9 } },
    clothes: { ...apron(cloth(RAMP.stone, 5)), sleeves: LINEN, hat: ['headscarf', LINEN], belt: null },
  },
);
/**
 * The lute is in `held` instead of `weapon`. Each arm is posed separately, the right one bent more
 * and closer to the body, as they reach different places on the instrument.
 */
const [bardMan, bardWoman] = pair(
  {
    held: ['lute'],
    bearing: { left: { swing: 0.55, out: 0.1, bend: 1.3 }, right: { swing: 0.5, out: 0, bend: 1.5 } },
    clothes: {
      top: cloth(RAMP.gold, 6.4),
      sleeves: RED,
      legs: GREEN,
      shins: PALE_LEATHER,
      skirt: [0.28, cloth(RAMP.gold, 6.4)],
      hat: ['featherHat', GREEN, FRUIT],
    },
  },
  { hair: 'long', hairColour: [RAMP.wood, 5] },
  { hair: 'long', hairColour: [RAMP.brick, 7] },
);
/**
 * Spreading `HOLDS_UP` keeps the arm with the mug and its wrist. The lean and the loose left arm,
 * swung slightly back, are added to it.
 */
const [drinkerMan, drinkerWoman] = pair(
  {
    weapon: ['mug'],
    bearing: { ...HOLDS_UP, lean: 0.1, left: { swing: -0.1, out: 0.4, bend: 0.5 } },
    clothes: { top: cloth(RAMP.tan, 6), sleeves: cloth(RAMP.tan, 7), legs: cloth(RAMP.wood, 4) },
  },
  { paunch: 0.9, hair: 'wild', hairColour: [RAMP.brick, 5], face: { beard: 'full', nose: 1.4 } },
  {
    hair: 'wild',
    hairColour: [RAMP.wood, 6],
    clothes: { ...apron(cloth(RAMP.brick, 5), cloth(RAMP.tan, 8)), belt: null },
  },
);
/**
 * The hunch is in the common `build`. A `build` for either partner would replace it and straighten
 * the back unless it repeats the hunch.
 */
const [beggarMan, beggarWoman] = pair(
  {
    build: { hunch: 0.3, girth: 0.88 },
    bearing: { right: { swing: 0.9, out: 0, bend: 0.8 } },
    clothes: {
      top: cloth(RAMP.wood, 5),
      legs: cloth(RAMP.stone, 4.4),
      shins: TANNED,
      feet: TANNED,
      skirt: [0.5, cloth(RAMP.wood, 4.4)],
      belt: LINEN,
    },
  },
  { hair: 'wild', hairColour: [RAMP.steel, 8], face: { beard: 'long' } },
  {
    hair: 'long',
    hairColour: [RAMP.steel, 8],
    clothes: {
      top: cloth(RAMP.stone, 5),
      legs: cloth(RAMP.stone, 5),
      skirt: [0.85, cloth(RAMP.wood, 5)],
      hat: ['headscarf', cloth(RAMP.tan, 6)],
      belt: LINEN,
    },
  },
);
/**
 * The common bearing holds the man's staff on the right. The woman carries a basket instead, so
 * hers moves the left arm. Her clothes repeat the straw hat because the common set is replaced.
 */
const [farmerMan, farmerWoman] = pair(
  {
    skin: TANNED,
    bearing: { right: { swing: 0.3, out: 0.25, bend: 0.8 } },
    clothes: {
      top: cloth(RAMP.straw, 7),
      sleeves: LINEN,
      legs: cloth(RAMP.blue, 4),
      feet: DARK_LEATHER,
      hat: ['strawHat', REED],
      belt: null,
    },
  },
  { weapon: ['staff'], hairColour: [RAMP.gold, 5] },
  {
    clothes: { ...apron(cloth(RAMP.blue, 5), cloth(RAMP.straw, 9)), hat: ['strawHat', REED], belt: null },
    held: ['basket', REED, { ramp: RAMP.grass, tone: 8 }],
    bearing: { left: { swing: 0.3, out: 0.2, bend: 0.9 } },
  },
);
/**
 * Stripes repeat every 1/16 = 0.0625 in height, and 46 percent of each repeat is blue. At y 0 the
 * fraction is 0 and the cloth blue; at y 0.03125 it is 0.5 and linen shows. The 2 keeps heights
 * down to -2 from turning negative before `%`.
 */
const SEA_STRIPES = trimmed(LINEN, RAMP.blue, 5, (_x, y) => Math.abs((((y + 2) * 16) % 1) - 0.5) > 0.27);
const [sailorMan, sailorWoman] = pair(
  {
    skin: TANNED,
    bearing: ARMS_FOLDED,
    clothes: { top: SEA_STRIPES, sleeves: SEA_STRIPES, legs: cloth(RAMP.blue, 4), belt: RED },
  },
  { hair: 'bald', hairColour: [RAMP.dark, 5], face: { beard: 'full' } },
  { hair: 'tail', hairColour: [RAMP.dark, 5] },
);
/**
 * A portrait leaves out hair under a hood, so the man's hair colour shows there in his beard.
 */
const [thiefMan, thiefWoman] = pair(
  {
    weapon: ['dagger'],
    bearing: { lean: 0.08, right: { swing: 0.3, out: 0.1, bend: 1.3 } },
    clothes: {
      top: DARK_LEATHER,
      legs: BLACK,
      gloves: DARK_LEATHER,
      feet: DARK_LEATHER,
      cape: cloth(RAMP.dark, 6),
      hat: ['hood', cloth(RAMP.dark, 7)],
    },
  },
  { face: { beard: 'short' }, hairColour: [RAMP.dark, 5] },
  { hairColour: [RAMP.red, 5] },
);
/**
 * With nothing of their own, the two differ just by the female build and the bun that `pair` adds.
 */
const [assassinMan, assassinWoman] = pair(
  {
    weapon: ['curvedSword', DARK_STEEL],
    bearing: ARMS_FOLDED,
    clothes: {
      top: cloth(RAMP.red, 3),
      legs: BLACK,
      gloves: BLACK,
      feet: BLACK,
      skirt: [0.45, cloth(RAMP.red, 3)],
      cape: BLACK,
      hat: ['mask', BLACK],
    },
  },
  {},
  {},
);

/**
 * Used for the castaway's mantle as well as for the cover over her leg, so both look like one
 * piece of cloth.
 */
const BLANKET = cloth(RAMP.teal, 4.6);

/** A broken leg tied to two ladles, a blanket over the other, and a candle on the floor. */
function castaway({ leftLeg, rightLeg, pelvis, scale: s }: Body, { time = 0 }: Pose): Part[] {
  // Starts 35 percent down the right thigh. Splints and bandages all run from here to the ankle,
  // so they follow the leg if the pose changes.
  const thigh = rightLeg.root.point(0, -rightLeg.upper * 0.35, 0);
  const ankle = rightLeg.end.point(0, 0.02, 0);
  // One ladle on each side of the leg. The handle is 0.065 from the ankle but 0.1 from the thigh,
  // where the leg is thicker, and the bowl sits at the upper end.
  const ladles = [-1, 1].flatMap((side): Part[] => {
    const beside = ([x, y, z]: Vec3, out: number): Vec3 => [x + side * out * s, y + 0.03 * s, z];
    const bowl = beside(thigh, 0.1);
    return [
      limb(beside(ankle, 0.065), bowl, 0.014 * s, 0.014 * s, WOOD),
      ball(new Frame(bowl), 0.04 * s, WOOD),
    ];
  });
  // `share` runs from 0 at the thigh to 1 at the ankle, and a bandage covers 0.07 of that. It
  // narrows with the leg: before scaling, the radii at 0.2, 0.55 and 0.85 are 0.094, 0.0835 and
  // 0.0745. Above 0.93 it would extend past the ankle.
  const bandage = (share: number): Part =>
    limb(
      between(thigh, ankle, share),
      between(thigh, ankle, share + 0.07),
      (0.1 - share * 0.03) * s,
      (0.1 - share * 0.03) * s,
      LINEN,
    );
  const knee = leftLeg.middle.origin;
  // Two pieces meet at the left knee with the same radius, 0.1, and widen to 0.13 at both ends;
  // the blend smooths the bend. The second stops at 80 percent of the shin, before the foot.
  const blanket = blend(
    0.05 * s,
    limb(pelvis.point(0.08 * s, 0.04 * s, 0.02), knee, 0.13 * s, 0.1 * s, BLANKET),
    limb(knee, between(knee, leftLeg.end.origin, 0.8), 0.1 * s, 0.13 * s, BLANKET),
  );
  // The candle has a fixed place on the floor and doesn't scale with the body. The pose's time is
  // passed on to it, so that each frame can draw it differently.
  return [
    ...ladles,
    bandage(0.2),
    bandage(0.55),
    bandage(0.85),
    blanket,
    ...candle(new Frame([-0.42, 0, 0.1]), 0.13, time),
  ];
}

/**
 * Must have a look for each name in `PEOPLE`, or it doesn't compile. Some values also steer
 * portraits: the boy's 1.3 and the girl's 1.25 metres are below the 1.5 that marks a child, and
 * cream hair of tone 12 gives the two old people wrinkles. The castaway passes a function as
 * `more`, which builds her splints, blanket and candle from the posed body.
 */
export const PEOPLE_LOOKS: Record<(typeof PEOPLE)[number], Look> = {
  innkeeperMan,
  innkeeperWoman,
  shopkeeperMan,
  shopkeeperWoman,
  smithMan,
  smithWoman,
  alchemistMan,
  alchemistWoman,
  scholarMan,
  scholarWoman,
  bankerMan,
  bankerWoman,
  priestMan,
  priestWoman,
  mageMan,
  mageWoman,
  fighterMan,
  fighterWoman,
  nobleMan,
  nobleWoman,
  king: {
    build: { girth: 1.08 },
    hair: 'long',
    hairColour: [RAMP.steel, 10],
    face: { beard: 'full' },
    weapon: ['sceptre', GOLD, FRUIT],
    bearing: HOLDS_UP,
    clothes: {
      ...gown(cloth(RAMP.red, 4.6)),
      mantle: fur(RAMP.cream, 11),
      cape: cloth(RAMP.red, 4),
      hat: ['crown', GOLD, FRUIT],
      belt: null,
    },
  },
  queen: {
    female: true,
    hair: 'long',
    hairColour: [RAMP.gold, 7],
    weapon: ['sceptre', GOLD, { ramp: RAMP.blue, tone: 9 }],
    bearing: HOLDS_UP,
    clothes: {
      ...gown(cloth(RAMP.blue, 4.6)),
      mantle: fur(RAMP.cream, 11),
      cape: cloth(RAMP.blue, 4),
      hat: ['crown', GOLD, { ramp: RAMP.blue, tone: 9 }],
      belt: null,
    },
  },
  courtierMan,
  courtierWoman,
  guardMan,
  guardWoman,
  knightMan,
  knightWoman,
  servantMan,
  servantWoman,
  bardMan,
  bardWoman,
  drinkerMan,
  drinkerWoman,
  beggarMan,
  beggarWoman,
  farmerMan,
  farmerWoman,
  sailorMan,
  sailorWoman,
  thiefMan,
  thiefWoman,
  witch: {
    female: true,
    build: { hunch: 0.2 },
    hair: 'wild',
    hairColour: [RAMP.steel, 9],
    face: { nose: 1.8 },
    weapon: ['staff'],
    bearing: { right: { swing: 0.4, out: 0.3, bend: 0.9 } },
    clothes: { ...gown(BLACK, RAMP.plum), hat: ['pointedHat', BLACK, cloth(RAMP.plum, 6)], belt: WOOD },
  },
  assassinMan,
  assassinWoman,
  dancerWoman: {
    female: true,
    skin: BROWN,
    hair: 'long',
    hairColour: [RAMP.dark, 5],
    bearing: { left: { swing: 0.3, out: 1.5, bend: 1.1 }, right: { swing: 0.4, out: 0.9, bend: 0.7 } },
    clothes: {
      top: cloth(RAMP.red, 6),
      sleeves: BROWN,
      legs: cloth(RAMP.plum, 6),
      skirt: [0.9, trimmed(cloth(RAMP.plum, 6), RAMP.gold, 9, (_x, y) => y > 0.6 || y < 0.03)],
      belt: GOLD,
      feet: BROWN,
    },
  },
  boy: {
    build: { height: 1.3, head: 1.45 },
    hairColour: [RAMP.gold, 6],
    clothes: { top: cloth(RAMP.straw, 8), legs: cloth(RAMP.olive, 4.6), shins: FAIR, feet: LEATHER },
  },
  girl: {
    female: true,
    build: { height: 1.25, head: 1.5, hips: 0.95 },
    hair: 'tail',
    hairColour: [RAMP.brick, 7],
    clothes: {
      top: cloth(RAMP.red, 6),
      sleeves: LINEN,
      legs: cloth(RAMP.red, 6),
      skirt: [0.7, cloth(RAMP.red, 6)],
      belt: null,
    },
  },
  oldMan: {
    build: { hunch: 0.22, girth: 0.9 },
    hair: 'bald',
    hairColour: [RAMP.cream, 12],
    face: { beard: 'long' },
    weapon: ['staff'],
    bearing: { right: { swing: 0.5, out: 0.2, bend: 0.8 } },
    clothes: {
      top: cloth(RAMP.stone, 6),
      legs: cloth(RAMP.stone, 5),
      skirt: [0.85, cloth(RAMP.stone, 6)],
      belt: LEATHER,
    },
  },
  oldWoman: {
    female: true,
    build: { hunch: 0.26 },
    hair: 'bun',
    hairColour: [RAMP.cream, 12],
    clothes: { ...apron(cloth(RAMP.plum, 4)), mantle: cloth(RAMP.tan, 7), belt: null },
    bearing: { ...HOLDS_OUT },
  },
  castawayWoman: {
    female: true,
    build: { girth: 1.06 },
    hair: 'bun',
    hairColour: [RAMP.steel, 8],
    clothes: {
      top: cloth(RAMP.cream, 8.5),
      legs: cloth(RAMP.wood, 5),
      mantle: BLANKET,
      belt: null,
    },
    bearing: { onFloor: true },
    more: castaway,
  },
};

/** People at their place of work, seen from the front and breathing. */
export function paintPerson(name: (typeof PEOPLE)[number]): TextureRecord {
  const look = PEOPLE_LOOKS[name];
  // The bearing has to shape the poses before the body is dressed, as clothes and items are built
  // around finished limbs. Each standing pose becomes one frame, in order.
  const frames = posesOf('stand', bearingOf(look)).map((pose) => dress(look, pose));
  // The slight yaw turns the person a little from a strict front view.
  return shoot(frames, { perMetre: 50, framesPerSecond: 3, yaw: 0.12 });
}
