/*
 * Describes as plain data how the walkers of the towns and the guard look, without drawing
 * anything itself. Each look combines build, skin, hair and face with materials for the clothes,
 * and some add an item in the hand and a bearing that suits it. The materials are created once,
 * when the module loads, and shared between looks, so a changed constant shows on everyone who
 * wears it. `WALKERS` is imported as a type and just checks the names. The guard's look is
 * separate because the trades also build on it.
 */
import type { WALKERS } from '../../catalogue';
import { RAMP } from '../palette';
import type { Material } from '../solids/solid';
import { apron, BLUE, gown, RED, REED } from './garments';
import {
  cloth,
  DARK_LEATHER,
  GOLD,
  hide,
  LEATHER,
  LINEN,
  MAIL,
  PALE_LEATHER,
  STEEL,
  trimmed,
} from './materials';
import { BROWN, DARK, type Look } from './person';

/** Green, as clothes are dyed in other colours. */
const APPLES: Material = { ramp: RAMP.grass, tone: 9 };

/**
 * The key type demands one look for each name in `WALKERS`, so a new name there fails to compile
 * until it is dressed here. Where `apron` or `gown` is spread, it must come first: the sleeves,
 * belt or hat written after it replace what it supplies. Sleeves given the skin's own material, as
 * with `DARK` or `BROWN`, make the arms look bare.
 */
export const WALKER_LOOKS: Record<(typeof WALKERS)[number], Look> = {
  northManA: {
    hairColour: [RAMP.gold, 6],
    face: { beard: 'short' },
    clothes: { top: BLUE, sleeves: LINEN, legs: cloth(RAMP.tan, 5), shins: LEATHER, skirt: [0.3, BLUE] },
  },
  northManB: {
    paunch: 0.8,
    hairColour: [RAMP.steel, 9],
    face: { beard: 'full' },
    clothes: {
      top: cloth(RAMP.olive, 5.4),
      legs: cloth(RAMP.wood, 4),
      shins: DARK_LEATHER,
      feet: DARK_LEATHER,
      cape: cloth(RAMP.wood, 4.4),
      skirt: [0.42, cloth(RAMP.olive, 5.4)],
      hat: ['cap', cloth(RAMP.wood, 5)],
    },
  },
  northManC: {
    build: { girth: 0.94 },
    hair: 'long',
    hairColour: [RAMP.brick, 6],
    clothes: {
      top: RED,
      sleeves: cloth(RAMP.cream, 10),
      legs: cloth(RAMP.dark, 8),
      shins: LEATHER,
      belt: DARK_LEATHER,
      hat: ['featherHat', RED, LINEN],
    },
  },
  northWomanA: {
    female: true,
    hair: 'tail',
    hairColour: [RAMP.brick, 6],
    clothes: { ...apron(cloth(RAMP.teal, 5.6)), sleeves: LINEN, belt: null },
  },
  northWomanB: {
    female: true,
    hair: 'bun',
    hairColour: [RAMP.gold, 7],
    clothes: { ...gown(cloth(RAMP.plum, 5), RAMP.cream), sleeves: cloth(RAMP.plum, 6.4), belt: null },
  },
  northWomanC: {
    female: true,
    build: { girth: 1.02 },
    hairColour: [RAMP.wood, 5],
    clothes: {
      ...apron(cloth(RAMP.brick, 5.6), cloth(RAMP.straw, 9)),
      sleeves: cloth(RAMP.cream, 9),
      hat: ['headscarf', cloth(RAMP.cream, 10)],
      belt: null,
    },
    held: ['basket', REED, APPLES],
    bearing: { left: { swing: 0.3, out: 0.2, bend: 0.9 } },
  },
  southManA: {
    skin: BROWN,
    hairColour: [RAMP.dark, 4],
    face: { beard: 'short' },
    clothes: {
      top: LINEN,
      legs: LINEN,
      skirt: [0.9, LINEN],
      feet: PALE_LEATHER,
      belt: cloth(RAMP.red, 5),
      hat: ['turban', cloth(RAMP.red, 6)],
    },
  },
  southManB: {
    skin: DARK,
    hairColour: [RAMP.dark, 4],
    clothes: {
      top: hide(RAMP.tan, 7),
      sleeves: DARK,
      legs: cloth(RAMP.straw, 7),
      feet: PALE_LEATHER,
      belt: BLUE,
    },
  },
  southManC: {
    skin: BROWN,
    paunch: 0.7,
    hairColour: [RAMP.steel, 8],
    face: { beard: 'full' },
    clothes: {
      ...gown(cloth(RAMP.gold, 5.6), RAMP.red),
      feet: PALE_LEATHER,
      hat: ['turban', cloth(RAMP.cream, 11), GOLD],
      belt: null,
    },
  },
  southWomanA: {
    female: true,
    skin: BROWN,
    hairColour: [RAMP.dark, 4],
    clothes: { ...gown(cloth(RAMP.red, 5)), hat: ['headscarf', cloth(RAMP.gold, 7)], belt: null },
  },
  southWomanB: {
    female: true,
    skin: DARK,
    hair: 'bun',
    hairColour: [RAMP.dark, 4],
    clothes: {
      top: cloth(RAMP.gold, 7),
      sleeves: DARK,
      legs: cloth(RAMP.gold, 7),
      skirt: [0.92, trimmed(cloth(RAMP.gold, 7), RAMP.teal, 6, (_x, y) => y > 0.1 && y < 0.24)],
      belt: null,
    },
  },
  southWomanC: {
    female: true,
    skin: BROWN,
    hair: 'tail',
    hairColour: [RAMP.dark, 5],
    clothes: {
      top: cloth(RAMP.teal, 6),
      sleeves: BROWN,
      legs: cloth(RAMP.cream, 10),
      skirt: [0.85, cloth(RAMP.cream, 10)],
      feet: PALE_LEATHER,
      belt: cloth(RAMP.red, 5),
    },
    held: ['basket', REED, { ramp: RAMP.gold, tone: 8 }],
    bearing: { left: { swing: 0.3, out: 0.2, bend: 0.9 } },
  },
};

/**
 * Red cloth with a gold disc on the chest. `z > 0` keeps it off the back, and the distance test
 * gives it a radius of 0.05 around a centre at height 0.02. The point x 0.03, y 0.05 is 0.042 away
 * and gold; x 0.04, y 0.06 is 0.057 away and stays red.
 */
const TABARD = trimmed(
  cloth(RAMP.red, 5),
  RAMP.gold,
  8,
  (x, y, z) => z > 0 && Math.hypot(x, y - 0.02) < 0.05,
);

/**
 * Also the base of the guards in `trades.ts`, which replace the weapon and the bearing but keep
 * the armour and shield, so changes here reach them too. The shield's gold stripe is 0.04 wide,
 * from -0.02 to 0.02 around its middle.
 */
export const GUARD_LOOK: Look = {
  build: { height: 1.84, shoulders: 1.06 },
  hairColour: [RAMP.wood, 4],
  face: { beard: 'moustache' },
  clothes: {
    top: TABARD,
    sleeves: MAIL,
    gloves: LEATHER,
    legs: MAIL,
    shins: STEEL,
    feet: DARK_LEATHER,
    skirt: [0.42, cloth(RAMP.red, 5)],
    pauldrons: STEEL,
    hat: ['kettle', STEEL],
  },
  weapon: ['sword'],
  shield: ['kite', trimmed(cloth(RAMP.red, 5), RAMP.gold, 8, (x) => Math.abs(x) < 0.02)],
  bearing: { fights: 'blade', left: { swing: 0.35, bend: 0.8, out: 0.16 } },
};
