/** Sprites of players as layers: body, clothes and weapons, in every pose and from all sides, all of the same size. */

import type { TextureRecord } from '../../../../src/assets/records';
import type { PlayerLayer } from '../../../../src/core/codes/players';
import type { Gender, RaceKey } from '../../../../src/core/codes/races';
import { FIGURE_POSES, FIGURE_SIDES, type FigurePose } from '../../../../src/core/codes/textures';
import { onBody, type Wearable, wearableOf, withoutBody } from '../items/wearables';
import { Frame } from '../solids/frame';
import type { Window } from '../solids/render';
import { type Model, shoot } from '../solids/shoot';
import type { Part } from '../solids/solid';
import { grip, type Shield, shield, strapped, type Weapon, weapon } from './arms';
import { type Body, type Build, type Pose, strikePose } from './body';
import { PLAYER_RECORDS, SEATED_RECORDS } from './figure';
import { bareBody, inUnderwear } from './flesh';
import { BLADE, GOLD, STEEL } from './materials';
import { type Bearing, posesOf } from './motions';
import { headOf, PEOPLES } from './peoples';

/**
 * All layers of one gender share this build. Changing it moves the body, clothes and weapons
 * together, but they may then need larger windows.
 */
const BUILDS: Readonly<Record<Gender, Build>> = {
  male: { height: 1.8, shoulders: 1.04, hips: 1, girth: 1, head: 1.2 },
  female: { height: 1.72, shoulders: 0.92, hips: 1.06, girth: 0.92, head: 1.22 },
};
/** The same movement for all, so that the layers fit. */
const BEARING: Bearing = { fights: 'blade', width: 0.2, stride: 0.48 };
/**
 * At this scale a height of 1.8 is 90 pixels, which just fits the standing window: it reaches from
 * -4 to 91. A different scale needs new windows.
 */
const PER_METRE = 50;
/** As small as a greatsword allows in each pose, because every pixel is repeated in all layers. */
const WINDOWS: Readonly<Record<FigurePose, Window>> = {
  stand: { left: -56, bottom: -4, width: 112, height: 95 },
  walk: { left: -71, bottom: -4, width: 142, height: 95 },
  strike: { left: -76, bottom: -4, width: 152, height: 132 },
  hurt: { left: -64, bottom: -4, width: 128, height: 115 },
  /** Seen from above. */
  dead: { left: -61, bottom: -18, width: 122, height: 46 },
  sit: { left: -53, bottom: -4, width: 106, height: 88 },
  cast: { left: -58, bottom: -4, width: 116, height: 118 },
};
/** Maximum frames of some poses, to save memory. */
const MAX_FRAMES: Readonly<Partial<Record<FigurePose, number>>> = { hurt: 1, sit: 2 };

/**
 * Body and layers all pass through here and get the same poses, camera and window for a record.
 * This is what lets the pictures be laid over each other without offsets.
 */
function shootLayer(record: number, gender: Gender, model: (body: Body, pose: Pose) => Model): TextureRecord {
  // Finds the last pose that starts at or before the record, which works only while FIGURE_POSES
  // lists its poses in ascending order of `first`.
  const pose = (Object.keys(FIGURE_POSES) as FigurePose[]).findLast(
    (name) => FIGURE_POSES[name].first <= record,
  )!;
  // The offset within the pose is the side seen, spread over a full turn: half of FIGURE_SIDES
  // gives Math.PI.
  const turn = ((record - FIGURE_POSES[pose].first) / FIGURE_SIDES) * Math.PI * 2;
  // A pose without an entry in MAX_FRAMES passes undefined to `slice`, which keeps all its frames.
  // Sitting keeps two, so the look to the side in frame 2 doesn't appear.
  const frames = posesOf(pose, BEARING)
    .slice(0, MAX_FRAMES[pose])
    .map((one) => model(strikePose(BUILDS[gender], one), one));
  // The dead are seen slightly from above, and the camera swings only 0.5 to either side of a
  // quarter turn instead of circling them. This keeps the lying body lengthwise in its low, wide
  // window.
  return pose === 'dead'
    ? shoot(frames, {
        yaw: Math.PI / 2 + Math.sin(turn) * 0.5,
        pitch: 0.3,
        perMetre: PER_METRE,
        window: WINDOWS[pose],
      })
    : shoot(frames, {
        yaw: turn,
        perMetre: PER_METRE,
        framesPerSecond: FIGURE_POSES[pose].perSecond,
        window: WINDOWS[pose],
      });
}

export function paintPlayerBody(race: RaceKey, gender: Gender, record: number): TextureRecord {
  const people = PEOPLES[race];
  const { skin } = people;
  const female = gender === 'female';
  const covering = inUnderwear(skin, female);
  return shootLayer(record, gender, (body) => {
    // Players have the first face of their race, number 0. The face lines of the head aren't used
    // here, only its parts and marks.
    const head = headOf(people, body, gender, 0);
    return {
      parts: [...bareBody(body, covering, { female, muscle: 0.7 }), ...head.parts],
      marks: head.marks,
    };
  });
}

/** What is held has no pose for casting, which needs empty hands. */
export const recordsOfLayer = (layer: PlayerLayer): number =>
  HELD[layer] || SHIELDS[layer] ? SEATED_RECORDS : PLAYER_RECORDS;

/** The item that represents each layer. */
const WORN: Readonly<Partial<Record<PlayerLayer, readonly [name: string, group: string]>>> = {
  trousers: ['Work Trousers', 'MensClothing'],
  shirt: ['Linen Shirt', 'MensClothing'],
  tunic: ['Tunic', 'MensClothing'],
  skirt: ['Long Skirt', 'WomensClothing'],
  dress: ['Day Gown', 'WomensClothing'],
  robe: ['Robe', 'MensClothing'],
  shoes: ['Shoes', 'MensClothing'],
  boots: ['Boots', 'MensClothing'],
  greaves: ['Greaves', 'Armor'],
  cuirass: ['Cuirass', 'Armor'],
  plateBoots: ['Boots', 'Armor'],
  gauntlets: ['Gauntlets', 'Armor'],
  cloak: ['Plain Cloak', 'MensClothing'],
  helm: ['Helm', 'Armor'],
};
/**
 * Also decides in `recordsOfLayer` which layers go without casting records. The function reads it
 * when called, so it may stand above this table.
 */
const HELD: Readonly<Partial<Record<PlayerLayer, Weapon>>> = {
  dagger: 'dagger',
  sword: 'sword',
  greatsword: 'greatsword',
  axe: 'axe',
  mace: 'mace',
  staff: 'staff',
  bow: 'bow',
};

const SHIELDS: Readonly<Partial<Record<PlayerLayer, Shield>>> = {
  shield: 'round',
  buckler: 'buckler',
  kiteShield: 'kite',
  towerShield: 'tower',
};

/**
 * Weapons, shields, pauldrons and the hood are handled first; what remains is looked up in WORN.
 */
function partsOf(layer: PlayerLayer, body: Body, pose: Pose, female: boolean): readonly Part[] {
  const dropped = pose.fall !== undefined;
  const held = HELD[layer];
  if (held) {
    const hand =
      held === 'staff' && !dropped && pose.calm
        ? new Frame(grip(body.rightArm, 0).origin).roll(-0.06)
        : grip(body.rightArm, pose.wrist ?? 0);
    // The same place on the ground as in person.ts, beside the body and not in the hand.
    const lying = new Frame([-0.62, 0.03, -0.1]).pitch(Math.PI / 2).roll(0.5);
    return weapon(held, dropped ? lying : hand, BLADE, GOLD);
  }
  const kind = SHIELDS[layer];
  if (kind) {
    const strap = dropped ? new Frame([0.62, 0.05, 0.25]).pitch(-Math.PI / 2) : strapped(body.leftArm);
    return shield(kind, strap, STEEL, STEEL);
  }
  // An unknown item gives an empty wearable instead of an error, so the layer then has nothing of
  // its own to show.
  const wear = (name: string, group: string, look = 0): readonly Part[] =>
    withoutBody(onBody(wearableOf(name, group, look, female) ?? ({} satisfies Wearable), body, female));
  if (layer === 'pauldrons')
    return ['Left Pauldron', 'Right Pauldron'].flatMap((name) => wear(name, 'Armor'));
  // A cloak with its hood up.
  if (layer === 'hood') return wear('Plain Cloak', 'MensClothing', 1);
  // A new layer needs an entry in WORN or a branch above; with neither, this line throws.
  const [name, group] = WORN[layer]!;
  return wear(name, group);
}

/**
 * Clothes and weapons are cut by the shape of the body in the same pose. The body of either gender
 * is enough for that, so a layer doesn't depend on race.
 */
export function paintPlayerLayer(layer: PlayerLayer, gender: Gender, record: number): TextureRecord {
  const female = gender === 'female';
  return shootLayer(record, gender, (body, pose) => ({
    // The body itself is invisible, but hides what is behind it.
    parts: [...onBody({}, body, female), ...partsOf(layer, body, pose, female)],
  }));
}
