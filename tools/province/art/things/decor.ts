/** All decorations, lamps and loot containers, by their names in the catalogue. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { DECOR, LOOT } from '../../catalogue';
import { weapon } from '../figures/arms';
import { cloth, DARK_STEEL, LINEN } from '../figures/materials';
import { dress } from '../figures/person';
import { RAMP } from '../palette';
import { computeField, lightField } from '../relief';
import { Frame } from '../solids/frame';
import { type Shot, shoot } from '../solids/shoot';
import { ball, type Part, ring } from '../solids/solid';
import { web } from '../surfaces/underground';
import {
  armourStand,
  banner,
  cage,
  chain,
  crystalBall,
  cupboard,
  globe,
  telescope,
  weaponRack,
} from './furniture';
import { blooms, caveMushrooms, dripstone, greenery, herbs, meat } from './hanging';
import {
  bone,
  boneHeap,
  book,
  broom,
  candle,
  cheese,
  coins,
  loaf,
  openBook,
  plateOfFood,
  potOf,
  scroll,
  skull,
} from './household';
import { enchantingTable, forge, jewellerTable, masonTable, workbench } from './stations';
import { hangingSkeleton, statue } from './statues';
import {
  barrel,
  basket,
  bottle,
  bucket,
  cauldron,
  chest,
  crate,
  goblet,
  jug,
  sack,
  satchel,
  urn,
} from './vessels';
import {
  anvil,
  fountain,
  graveCross,
  gravestone,
  hayBale,
  loom,
  signpost,
  spinningWheel,
  well,
  wheelbarrow,
  woodpile,
} from './yard';

/**
 * Shared by all entries below. They rely on move, yaw and the like returning a new frame, because
 * a change to this one would shift every other object.
 */
const FOOT = new Frame([0, 0, 0]);
/** Small objects are seen from close up. */
const NEAR: Shot = { perMetre: 100, pitch: 0.42, yaw: 0.25 };
/**
 * The yaw turns an object so that its side shows too. FRONT leaves it out for things that are best
 * seen flat on, such as the banner or the weapon rack.
 */
const FAR: Shot = { perMetre: 50, pitch: 0.16, yaw: 0.3 };
const FRONT: Shot = { perMetre: 50, pitch: 0.12 };
/** Hangs from the upper edge of its image. */
const HUNG: Shot = { perMetre: 50, pitch: 0, trimBelow: true };

/**
 * Pairs the view with the solids to be drawn in it. Both tables yield this pair and both paint
 * functions take it apart.
 */
type Thing = readonly [Shot, readonly Part[]];

/**
 * Each entry is a function, so solids are built when their picture is asked for and not when the
 * module loads. The Record type makes a missing or misspelt name a compile error. The cobweb is
 * excluded because it is drawn as a flat surface.
 */
const THINGS: Record<Exclude<(typeof DECOR)[number], 'cobweb'>, () => Thing> = {
  barrel: () => [FAR, barrel(FOOT)],
  crate: () => [FAR, crate(FOOT)],
  sack: () => [FAR, sack(FOOT)],
  basket: () => [FAR, basket(FOOT, 0.5, { ramp: RAMP.red, tone: 7, shine: 0.4 })],
  jug: () => [NEAR, jug(FOOT)],
  // The bottles differ in depth as well as in x, so they overlap in the picture instead of
  // standing in a row.
  bottles: () => [
    NEAR,
    [
      ...bottle(FOOT.move(-0.1, 0, 0), 0.28, RAMP.grass, 0.18),
      ...bottle(FOOT.move(0.03, 0, 0.06), 0.2, RAMP.red),
      ...bottle(FOOT.move(0.13, 0, -0.03), 0.25, RAMP.blue, 0.2),
    ],
  ],
  goblet: () => [NEAR, goblet(FOOT)],
  plateOfFood: () => [NEAR, plateOfFood(FOOT)],
  bread: () => [NEAR, loaf(FOOT)],
  cheese: () => [NEAR, cheese(FOOT)],
  // Each book is lifted slightly more than the thicknesses below it: 0.055 leads to 0.062, and
  // 0.062 + 0.05 = 0.112 leads to 0.118. Changing one thickness means moving the books above. The
  // yaws keep the stack untidy.
  books: () => [
    NEAR,
    [
      ...book(FOOT, cloth(RAMP.red, 5.5), 0.2, 0.27, 0.055),
      ...book(FOOT.move(0.01, 0.062, 0).yaw(0.4), cloth(RAMP.blue, 5.5), 0.18, 0.24, 0.05),
      ...book(FOOT.move(0, 0.118, 0).yaw(-0.25), cloth(RAMP.olive, 6), 0.15, 0.21, 0.04),
    ],
  ],
  openBook: () => [NEAR, openBook(FOOT)],
  // The third scroll is raised and placed at z = 0.035, between the two at 0 and 0.08, so it rests
  // in the hollow between them.
  scrolls: () => [
    NEAR,
    [
      ...scroll(FOOT.yaw(0.3)),
      ...scroll(FOOT.move(0.02, 0, 0.08).yaw(-0.2), 0.22, RAMP.blue),
      ...scroll(FOOT.move(0, 0.045, 0.035).yaw(0.05), 0.25, RAMP.grass),
    ],
  ],
  skull: () => [NEAR, skull(FOOT)],
  bonesHeap: () => [FAR, boneHeap(FOOT)],
  urn: () => [FAR, urn(FOOT)],
  statueKnight: () => [FRONT, statue('knight')],
  statueGoddess: () => [FRONT, statue('goddess')],
  anvil: () => [FAR, anvil(FOOT)],
  cauldron: () => [FAR, cauldron(FOOT)],
  loom: () => [FAR, loom(FOOT)],
  spinningWheel: () => [FAR, spinningWheel(FOOT)],
  broom: () => [FRONT, broom(FOOT)],
  bucket: () => [FAR, bucket(FOOT)],
  hayBale: () => [FAR, hayBale(FOOT)],
  woodpile: () => [FRONT, woodpile(FOOT)],
  wheelbarrow: () => [FAR, wheelbarrow(FOOT)],
  well: () => [FAR, well(FOOT)],
  fountainFigure: () => [FRONT, fountain(FOOT)],
  signpost: () => [FRONT, signpost(FOOT)],
  gravestone: () => [FAR, gravestone(FOOT)],
  graveCross: () => [FAR, graveCross(FOOT)],
  // The leaves start at 0.22, below the pot's rim at 0.25, so the point where they meet is hidden
  // inside.
  pottedPlant: () => [FAR, potOf(FOOT, greenery(FOOT.move(0, 0.22, 0), 0.6))],
  // The stems start at 0.2 inside a jug made with 0.22. One flower grows for each ramp listed, so
  // repeated ramps mean more flowers of that colour.
  flowersVase: () => [
    NEAR,
    [
      ...jug(FOOT, 0.22, RAMP.blue),
      ...blooms(FOOT.move(0, 0.2, 0), 0.24, [
        RAMP.red,
        RAMP.cream,
        RAMP.gold,
        RAMP.plum,
        RAMP.red,
        RAMP.cream,
      ]),
    ],
  ],
  hangingHerbs: () => [HUNG, herbs(FOOT)],
  hangingMeat: () => [HUNG, meat(FOOT)],
  armourStand: () => [FAR, armourStand(FOOT)],
  weaponRack: () => [FRONT, weaponRack(FOOT)],
  globe: () => [FAR, globe(FOOT)],
  telescope: () => [FAR, telescope(FOOT)],
  crystalBall: () => [NEAR, crystalBall(FOOT)],
  // The index n gives heights of 0.16, 0.21 and 0.26 and sets the middle candle forward by 0.06.
  // The fixed time of 0.2 freezes the flames, and the phase n * 0.3 keeps them from having the
  // same shape.
  altarCandles: () => [
    NEAR,
    [-0.13, 0, 0.12].flatMap((x, n) =>
      candle(FOOT.move(x, 0, (n & 1) * 0.06), 0.16 + n * 0.05, 0.2, n * 0.3),
    ),
  ],
  mushroomsCave: () => [FAR, caveMushrooms(FOOT)],
  stalagmite: () => [FRONT, dripstone(FOOT, 1)],
  // The same shape as the stalagmite with its direction reversed. It needs the hanging view
  // because it extends downwards from the origin.
  stalactite: () => [HUNG, dripstone(FOOT, -1)],
  // The ring belongs to the second chain. A length of 1.6 gives 21 links, the last centred at
  // -1.54, and the ring of radius 0.07 is centred just below at -1.68. It must move if that length
  // changes.
  chainsHanging: () => [
    HUNG,
    [
      ...chain(FOOT.move(-0.2, 0, 0), 1.3),
      ...chain(FOOT.move(0.1, 0, 0), 1.6),
      ring(FOOT.move(0.1, -1.68, 0), 0.07, 0.014, DARK_STEEL),
    ],
  ],
  skeletonChained: () => [FRONT, hangingSkeleton()],
  cage: () => [FAR, cage(FOOT)],
  banner: () => [FRONT, banner(FOOT)],
  forge: () => [FAR, forge(FOOT)],
  workbench: () => [FAR, workbench(FOOT)],
  masonTable: () => [FAR, masonTable(FOOT)],
  jewellerTable: () => [FAR, jewellerTable(FOOT)],
  enchantingTable: () => [FAR, enchantingTable(FOOT)],
  // The captive takes no frame and sits where dress places it, so the cage has to stay at FOOT to
  // enclose it.
  cageCaptive: () => [FAR, [...cage(FOOT), ...captive()]],
  // Raised by 0.06, the thickness of the cage's floor, so that the bones lie on it and not in it.
  cageBones: () => [FAR, [...cage(FOOT), ...boneHeap(FOOT.move(0, 0.06, 0))]],
};

/** Sits on the floor with drawn-up knees. */
function captive(): readonly Part[] {
  const leg = { swing: 2.1, out: 0.1, bend: 2.25 };
  const arm = { swing: 0.9, out: 0.1, bend: 0.7 };
  // Left and right share the same limb objects, which makes the pose symmetrical. Separate objects
  // are needed to move one side alone.
  const pose = { sits: true, bob: -0.72, nod: 0.1, leftLeg: leg, rightLeg: leg, leftArm: arm, rightArm: arm };
  return dress({ clothes: { top: LINEN, legs: cloth(RAMP.tan, 5), belt: null } }, pose).parts;
}

/**
 * Handles the cobweb before the table is used. This return also narrows the type of the name,
 * without which the lookup in THINGS would not compile.
 */
export function paintDecor(name: (typeof DECOR)[number]): TextureRecord {
  if (name === 'cobweb') return cobweb();
  const [shot, parts] = THINGS[name]();
  // The list holds a single set of parts, so a decoration is one still pose. Flames and the like
  // don't move here.
  return shoot([{ parts }], shot);
}

function cobweb(): TextureRecord {
  // Evaluates the web pattern on a 64 by 64 field and lights it with relief and hollows at 0, so
  // the threads get no shading from depth.
  const picture = lightField(computeField(64, 64, false, web), { relief: 0, hollows: 0 });
  // The record is written by hand because shoot isn't involved. Equal width and height match the
  // square field: 64 texels over 1.2 is about 53 per unit, close to the 50 of the far views.
  return { frames: [picture], framesPerSecond: 0, worldWidth: 1.2, worldHeight: 1.2, glows: false };
}

/**
 * Works like THINGS, but covers every loot name, so paintLoot needs no special case.
 */
const HOARDS: Record<(typeof LOOT)[number], () => Thing> = {
  // The roll of -1.35 is about 77 degrees, which tips the sword over while leaving it at a slight
  // slant against the heap.
  heap: () => [
    FAR,
    [
      ...sack(FOOT.move(-0.14, 0, 0), 0.36),
      ...bottle(FOOT.move(0.1, 0, 0.1), 0.2, RAMP.blue),
      ...weapon('sword', FOOT.move(0.3, 0.05, 0.05).roll(-1.35).yaw(1.57)),
      ...coins(FOOT.move(0.02, 0, 0.18), 0.08, 4),
    ],
  ],
  chest: () => [FAR, chest(FOOT)],
  chestOpen: () => [FAR, chest(FOOT, { open: true })],
  // The ramp and tone come after the spread, so they replace those of the linen while its other
  // properties stay.
  sackLoot: () => [FAR, sack(FOOT, 0.5, { ...LINEN, ramp: RAMP.olive, tone: 7.5 })],
  // The bones come from the same heap as the decoration. A wide ball only 0.09 in half-height
  // serves as the cloth lying among them.
  corpseHeap: () => [
    FAR,
    [
      ...boneHeap(FOOT),
      ball(FOOT.move(0.1, 0.05, -0.04), [0.32, 0.09, 0.2], cloth(RAMP.red, 4)),
      ...weapon('sword', FOOT.move(0.22, 0.12, 0.12).roll(-1.2).yaw(1.5)),
    ],
  ],
  bonesLoot: () => [FAR, [...boneHeap(FOOT), ...bone(FOOT.move(0.3, 0.03, 0.1).yaw(0.8), 0.3)]],
  satchel: () => [FAR, satchel(FOOT)],
  goldPile: () => [FAR, coins(FOOT, 0.26, 9)],
  wardrobe: () => [FAR, cupboard(FOOT, 'wardrobe')],
  drawers: () => [FAR, cupboard(FOOT, 'drawers')],
  shelf: () => [FAR, cupboard(FOOT, 'shelf')],
  crateLoot: () => [FAR, crate(FOOT, 0.55)],
};

/**
 * Takes the view and the parts from one table entry, so a container's scale is changed in HOARDS
 * and not here.
 */
export function paintLoot(name: (typeof LOOT)[number]): TextureRecord {
  const [shot, parts] = HOARDS[name]();
  return shoot([{ parts }], shot);
}
