/** Undead foes. */

import { FOE } from '../../../../src/core/codes/foes';
import { grip, shield, strapped, weapon } from '../figures/arms';
import { type Body, headUnit, type Pose, strikePose } from '../figures/body';
import type { Figure } from '../figures/figure';
import { BONE, cloth, DARK_STEEL, GOLD, glowing, STEEL, trimmed } from '../figures/materials';
import { posesOf } from '../figures/motions';
import type { Look } from '../figures/person';
import { bones } from '../figures/skeleton';
import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import { noise3 } from '../solids/grains';
import type { Mark } from '../solids/render';
import { ball, limb, type Material, type Part } from '../solids/solid';
import { skull } from '../things/household';

/**
 * Has to stand above RAGS and TROUSERS: they call `torn` while the module loads, and it reads this
 * ramp at that moment.
 */
const ROTTEN: Material = { ramp: RAMP.cream, tone: 6.4, grain: 'hide', shading: 0.9 };
/** Torn cloth: the skin shows through the holes. */
const torn = (cloth: Material): Material =>
  trimmed(cloth, ROTTEN.ramp, 5, (x, y, z) => noise3(x * 13, y * 9, z * 13) > 0.46);
const RAGS = torn(cloth(RAMP.brick, 4.4));
const TROUSERS = torn(cloth(RAMP.stone, 3.6));

/** A deep wound from the shoulder to the breast, with the ribs in it. */
const wound = ({ chest }: Body): Part[] => [
  limb(chest.point(0.13, 0.11, 0.1), chest.point(0.03, -0.05, 0.135), 0.03, 0.042, {
    ramp: RAMP.red,
    tone: 4.4,
    shading: 0.6,
  }),
  ...[0, 1, 2].map((rib) =>
    limb(
      chest.point(0.035 + rib * 0.024, -0.045 + rib * 0.05, 0.163 - rib * 0.008),
      chest.point(0.085 + rib * 0.024, -0.025 + rib * 0.05, 0.15 - rib * 0.008),
      0.009,
      0.007,
      BONE,
    ),
  ),
];

/** Linen bandages. */
const WRAPPINGS: Material = {
  ...cloth(RAMP.cream, 9),
  // Slanting bands, one per 1/17 of height, about 0.06. A point is tan when it lies within 0.14 of
  // a band's edge, so 28 percent of the surface is. At x and z 0, y 0 gives 68, fraction 0, and is
  // tan; y 0.1 gives 69.7 and stays cream. The added 4 keeps the sum positive for points on the
  // figure, because `%` keeps the sign and a negative fraction would break the pattern.
  paint: (x, y, z) =>
    Math.abs((((y + x * 0.35 + z * 0.2 + 4) * 17) % 1) - 0.5) > 0.36
      ? { ramp: RAMP.tan, tone: 5.4 }
      : undefined,
};

/**
 * Low shading softens the form, so it looks less solid. The ghost's two materials replace it with
 * higher values; the wraith's keeps 0.55.
 */
const mist = (ramp: Ramp, tone: number): Material => ({ ramp, tone, grain: 'cloth', shading: 0.55 });

/** A skull with glowing eyes. */
function deathsHead(ramp: Ramp, tone: number) {
  // Returns the function a look uses as `headed`. The eyes are marks and not solid parts; they sit
  // in front of the skull and face along the head's z axis, so they turn with it. The thin limb is
  // the bone of the neck, which joins skull and body.
  return (body: Body): { parts: Part[]; marks: Mark[] } => {
    const u = headUnit(body);
    const at = body.head;
    return {
      parts: [
        ...skull(at.move(0, -0.11 * u, 0), 0.215 * u),
        limb(body.neck.point(0, -0.05, 0), at.point(0, -0.05 * u, 0), 0.025 * u, 0.025 * u, BONE),
      ],
      marks: [1, -1].map(
        (side): Mark => ({
          at: at.point(side * 0.034 * u, -0.009 * u, 0.085 * u),
          facing: at.z,
          ramp,
          tone,
          width: 2,
        }),
      ),
    };
  };
}

/** The frayed lower end of a ghost's shroud. */
function wisp(material: Material) {
  // A legless figure still has posed legs, and the left knee's z drives the cloth, so the shroud
  // moves in time with the walk. With the knee at 0.2 the sway is 0.06: the main end goes back
  // from -0.24 to -0.30 and one side strip from -0.12 to -0.18, while the other comes forward from
  // -0.08 to -0.02.
  return (body: Body): Part[] => {
    const { pelvis, leftLeg } = body;
    const sway = leftLeg.middle.origin[2] * 0.3;
    const end = pelvis.point(0.03, -0.72, -0.24 - sway);
    return [
      limb(pelvis.point(0, 0.08, 0), end, 0.19, 0.03, material, { swell: 0.06, at: 0.4 }),
      limb(pelvis.point(0.08, -0.1, -0.02), pelvis.point(0.15, -0.58, -0.12 - sway), 0.1, 0.015, material),
      limb(pelvis.point(-0.08, -0.1, -0.02), pelvis.point(-0.17, -0.66, -0.08 + sway), 0.1, 0.015, material),
    ];
  };
}

const GHOST: Material = { ...mist(RAMP.steel, 9.6), shading: 0.85 };
/**
 * Darker and more strongly shaded than GHOST, so the trailing cloth stands apart from the body.
 */
const SHROUD: Material = { ...mist(RAMP.steel, 8.2), shading: 1 };
/** A cold light where the heart was. */
const coldHeart = ({ chest }: Body): Part[] => [
  ball(chest.move(0.02, 0, 0.085), [0.075, 0.085, 0.06], glowing(RAMP.teal, 10.5)),
  ball(chest.move(0.02, 0, 0.12), [0.042, 0.048, 0.04], glowing(RAMP.teal, 14.5)),
];
const WRAITH = mist(RAMP.plum, 4);
/**
 * Shared by the wraith and both vampires; a change here alters the eyes of all three.
 */
const BLOODY = { ramp: RAMP.red, tone: 11, glow: true } as const;
const PALE: Material = { ramp: RAMP.cream, tone: 11, shading: 0.7 };

/**
 * Both liches come from here and differ in the colour of the robe and the metal of the crown. The
 * green of eyes, staff and crown is fixed inside.
 */
function lich(ramp: Ramp, crown: Material): Look {
  // Gold where y is below 0.05, which is the hem, and in a strip 0.04 wide down the middle. The
  // test on z keeps the strip off the back.
  const robe = trimmed(
    cloth(ramp, 3.4),
    RAMP.gold,
    6.5,
    (x, y, z) => y < 0.05 || (z > 0 && Math.abs(x) < 0.02),
  );
  return {
    build: { height: 1.9, girth: 0.82, shoulders: 1.02 },
    clothes: {
      top: cloth(ramp, 3.4),
      gloves: BONE,
      legs: cloth(ramp, 3.4),
      skirt: [1, robe],
      mantle: cloth(ramp, 2.6),
      cape: cloth(ramp, 2.4),
      belt: GOLD,
      hat: ['crown', crown, glowing(RAMP.grass, 12)],
    },
    headed: deathsHead(RAMP.grass, 13),
    weapon: ['orbStaff', STEEL, glowing(RAMP.grass, 12)],
    bearing: {
      fights: 'spell',
      right: { swing: 0.35, out: 0.3, bend: 0.9 },
      left: { swing: 0.7, out: 0.25, bend: 1.1 },
    },
  };
}

/**
 * Looks by foe id, merged in the foe index. Ghost and wraith set `legless` and get their lower end
 * from `wisp`. Fields such as `build` are left out where a look has nothing to change.
 */
export const UNDEAD_LOOKS: Readonly<Record<number, Look>> = {
  [FOE.Zombie]: {
    skin: ROTTEN,
    build: { hunch: 0.2, girth: 0.98 },
    hair: 'tonsure',
    hairColour: [RAMP.dark, 5],
    face: { eyes: { ramp: RAMP.cream, tone: 13, glow: true }, jaw: 1.1 },
    clothes: { top: RAGS, sleeves: ROTTEN, legs: TROUSERS, shins: ROTTEN, feet: ROTTEN, belt: null },
    bearing: { fights: 'claws', reaching: true, stride: 0.3, lean: 0.1 },
    more: wound,
  },
  [FOE.Mummy]: {
    skin: WRAPPINGS,
    hair: 'bald',
    face: { ears: 'none', nose: 0.5, eyes: { ramp: RAMP.gold, tone: 12, glow: true } },
    clothes: {
      top: WRAPPINGS,
      legs: WRAPPINGS,
      gloves: WRAPPINGS,
      feet: WRAPPINGS,
      belt: GOLD,
      mantle: GOLD,
    },
    bearing: { fights: 'claws', reaching: true, stride: 0.3 },
    // A loose end of bandage trails from each hand, 0.26 back and 0.1 down in the hand's frame.
    // Side 1 picks the left arm; the offset of 0.02 is the same for both, not mirrored.
    more: (body) =>
      [1, -1].map((side) =>
        limb(
          body[side === 1 ? 'leftArm' : 'rightArm'].end.origin,
          body[side === 1 ? 'leftArm' : 'rightArm'].end.point(0.02, -0.1, -0.26),
          0.018,
          0.01,
          WRAPPINGS,
        ),
      ),
  },
  [FOE.Ghost]: {
    skin: GHOST,
    legless: true,
    hair: 'long',
    hairColour: [RAMP.steel, 12],
    face: { eyes: { ramp: RAMP.teal, tone: 15, glow: true }, ears: 'none' },
    clothes: { top: GHOST, legs: SHROUD, belt: null },
    bearing: { fights: 'claws', reaching: true, stride: 0.16 },
    // `more` holds one function, so the two extras are joined here. `wisp` returns a function,
    // hence the second call with the body.
    more: (body) => [...wisp(SHROUD)(body), ...coldHeart(body)],
    dissolves: true,
  },
  [FOE.Wraith]: {
    skin: { ramp: RAMP.dark, tone: 3 },
    legless: true,
    build: { height: 1.95, shoulders: 1.1 },
    hair: 'bald',
    face: { eyes: BLOODY, ears: 'none', nose: 0.2 },
    clothes: { top: WRAITH, gloves: BONE, legs: WRAITH, hat: ['hood', WRAITH], belt: null },
    bearing: { fights: 'claws', reaching: true, stride: 0.16 },
    more: wisp(WRAITH),
  },
  [FOE.Vampire]: {
    skin: PALE,
    hairColour: [RAMP.dark, 5],
    hair: 'fringe',
    face: { eyes: BLOODY },
    clothes: {
      top: cloth(RAMP.red, 3.6),
      sleeves: cloth(RAMP.dark, 7),
      legs: cloth(RAMP.dark, 7),
      feet: cloth(RAMP.dark, 5),
      cape: trimmed(cloth(RAMP.dark, 6), RAMP.red, 5, (_x, _y, z) => z > 0),
      belt: GOLD,
    },
    bearing: { fights: 'claws', width: 0.2 },
  },
  [FOE.AncientVampire]: {
    skin: PALE,
    build: { height: 1.92, shoulders: 1.08 },
    hair: 'long',
    hairColour: [RAMP.cream, 13],
    face: { eyes: BLOODY, nose: 1.3, brow: 0.9, ears: 'pointed' },
    clothes: {
      top: cloth(RAMP.plum, 3),
      legs: cloth(RAMP.dark, 6),
      gloves: PALE,
      skirt: [0.9, cloth(RAMP.plum, 3)],
      cape: trimmed(cloth(RAMP.dark, 6), RAMP.red, 5, (_x, _y, z) => z > 0),
      mantle: cloth(RAMP.red, 3.6),
      belt: GOLD,
      hat: ['circlet', GOLD, glowing(RAMP.red, 10)],
    },
    bearing: { fights: 'claws', width: 0.24, stride: 0.36 },
  },
  [FOE.Lich]: lich(RAMP.blue, DARK_STEEL),
  [FOE.AncientLich]: lich(RAMP.red, GOLD),
};

const SKELETON = { height: 1.8, shoulders: 1.04, hips: 1, girth: 1, head: 1.22 };
/**
 * Keeps the other settings of DARK_STEEL and changes its colour; used for the cap, the sword's
 * second material and the shield's.
 */
const RUST: Material = { ...DARK_STEEL, ramp: RAMP.tan, tone: 5 };

/**
 * A complete figure, not a look, because bones take the place of skin and clothes. It therefore
 * has to do the posing, arming and marking of eyes itself.
 */
export const skeletalWarrior: Figure = {
  model: (name, frame) => {
    // The `!` assumes that `frame` lies within the poses of `name`; beyond the end the pose would
    // be undefined and the lines below would fail on it.
    const pose: Pose = posesOf(name, { fights: 'blade', left: { swing: 0.4, out: 0.2, bend: 0.9 } })[frame]!;
    const body = strikePose(SKELETON, pose);
    // A dead warrior has dropped its arms: sword and shield then lie at fixed places on either
    // side, 0.03 and 0.05 above the ground, pitched by a quarter turn to lie flat. Otherwise they
    // follow the hand and the forearm, and a pose without `wrist` counts as 0.
    const dead = name === 'dead';
    const u = headUnit(body);
    // The cap, the eyes and their offsets are in head units, so they stay on the skull if the head
    // in SKELETON is resized. The eyes take their place and direction from the head frame and thus
    // follow it in death as well.
    return {
      parts: [
        ...bones(body),
        ball(body.head.move(0, 0.05 * u, -0.015 * u), [0.088 * u, 0.07 * u, 0.1 * u], RUST),
        ...weapon(
          'sword',
          dead
            ? new Frame([-0.6, 0.03, 0]).pitch(Math.PI / 2).roll(0.5)
            : grip(body.rightArm, pose.wrist ?? 0),
          { ...STEEL, tone: 7 },
          RUST,
        ),
        ...shield(
          'round',
          dead ? new Frame([0.62, 0.05, 0.2]).pitch(-Math.PI / 2) : strapped(body.leftArm),
          { ramp: RAMP.wood, tone: 5, grain: 'wood' },
          RUST,
        ),
      ],
      marks: [1, -1].map((side) => ({
        at: body.head.point(side * 0.034 * u, -0.009 * u, 0.08 * u),
        facing: body.head.z,
        ramp: RAMP.red,
        tone: 9,
      })),
    };
  },
};
