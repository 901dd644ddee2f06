/** Builds people from a short description of their looks. */

import { RAMP, type Ramp } from '../palette';
import { Frame } from '../solids/frame';
import type { Mark } from '../solids/render';
import type { Model } from '../solids/shoot';
import type { Material, Part } from '../solids/solid';
import { grip, type Shield, shield, strapped, type Weapon, weapon } from './arms';
import { type Body, type Build, type Pose, strikePose } from './body';
import { type Face, head } from './face';
import type { Figure } from './figure';
import { flesh } from './flesh';
import type { Hair } from './hair';
import { BLADE, GOLD, hairOf, LEATHER, STEEL, skin } from './materials';
import { type Bearing, posesOf } from './motions';
import { belt, cape, type Headgear, headgear, mantle, pauldrons, sittingSkirt, skirt } from './wear';

/**
 * Optional pieces fall back to others: sleeves to the top, shins to the legs, gloves to bare skin
 * and feet to leather.
 */
export interface Clothes {
  readonly top: Material;
  readonly sleeves?: Material;
  readonly gloves?: Material;
  readonly legs: Material;
  readonly shins?: Material;
  readonly feet?: Material;
  /** Length of the skirt: 0 at the hips, 0.5 at the knees, 1 on the ground. */
  readonly skirt?: readonly [length: number, material: Material];
  readonly cape?: Material;
  readonly mantle?: Material;
  readonly pauldrons?: Material;
  readonly hat?: readonly [kind: Headgear, material: Material, second?: Material];
  /**
   * Left out, a belt is still drawn without a material being passed; only null removes it.
   */
  readonly belt?: Material | null;
}

/**
 * Only `clothes` is required. Everything else has a default, filled in by `dress` or `bearingOf`,
 * so a short description already gives a complete person.
 */
export interface Look {
  readonly female?: boolean;
  /**
   * Replaces single measures of the standard man or woman; the rest stay.
   */
  readonly build?: Partial<Build>;
  readonly paunch?: number;
  readonly muscle?: number;
  readonly skin?: Material;
  readonly hair?: Hair;
  readonly hairColour?: readonly [Ramp, number];
  readonly face?: Partial<Face>;
  readonly clothes: Clothes;
  /**
   * Without materials the weapon gets a steel blade and gold as its second material.
   */
  readonly weapon?: readonly [kind: Weapon, metal?: Material, second?: Material];
  /** Object in the left hand. */
  readonly held?: readonly [kind: Weapon, metal?: Material, second?: Material];
  readonly shield?: readonly [kind: Shield, face: Material, rim?: Material];
  /**
   * Laid over the default bearing, so a stride given here also wins over the short steps of a long
   * skirt.
   */
  readonly bearing?: Partial<Bearing>;
  /** Replaces the human head. */
  readonly headed?: (
    body: Body,
    pose: Pose,
  ) => { readonly parts: readonly Part[]; readonly marks: readonly Mark[] };
  /** No legs; `more` can add something else. */
  readonly legless?: boolean;
  /** Partly transparent, most of all at its lower end. */
  readonly dissolves?: boolean;
  /** Additional parts. */
  readonly more?: (body: Body, pose: Pose) => readonly Part[];
}

export const FAIR = skin(RAMP.skin, 10.4);
export const TANNED = skin(RAMP.skin, 8.4);
export const BROWN = skin(RAMP.tan, 6.6);
export const DARK = skin(RAMP.wood, 6.2);

const MAN: Build = { height: 1.8, shoulders: 1, hips: 1, girth: 1, head: 1.22 };
const WOMAN: Build = { height: 1.7, shoulders: 0.9, hips: 1.06, girth: 0.92, head: 1.24 };

function buildOf(look: Look): Build {
  return { ...(look.female ? WOMAN : MAN), ...look.build };
}

/**
 * A long skirt shortens the stride from 0.52 to 0.3. The test is strict: a length of exactly 0.5,
 * at the knees, still counts as short. `dress` uses the same limit to choose the covering of the
 * legs, so change both together.
 */
export function bearingOf(look: Look): Bearing {
  const long = (look.clothes.skirt?.[0] ?? 0) > 0.5;
  return { fights: 'none', stride: long ? 0.3 : 0.52, ...look.bearing };
}

/**
 * The pose is applied to the body first, and flesh, head, clothes and weapons are then attached to
 * that posed body. That is why the whole model is built anew for each frame.
 */
export function dress(look: Look, pose: Pose): Model {
  const body = strikePose(buildOf(look), pose);
  const { clothes } = look;
  const flesh_ = look.skin ?? FAIR;
  const [hairRamp, hairTone] = look.hairColour ?? [RAMP.wood, 5];
  const long = (clothes.skirt?.[0] ?? 0) > 0.5;
  // Legs under a long skirt take its material, so they don't show in another colour. The pattern
  // is removed because it is fitted to the skirt.
  const legs = clothes.skirt && long ? plain(clothes.skirt[1]) : clothes.legs;
  const sleeves = clothes.sleeves ?? clothes.top;
  // A custom head replaces the human one completely; hair, hair colour and face details are then
  // not used.
  const face =
    look.headed?.(body, pose) ??
    head(body, {
      skin: flesh_,
      hair: look.hair ?? 'short',
      hairMaterial: hairOf(hairRamp, hairTone),
      female: look.female ?? false,
      ...look.face,
    });
  // The hips take the skirt's material at any length, thighs and shins only under a long one.
  const covering = {
    chest: clothes.top,
    belly: clothes.top,
    hips: clothes.skirt ? plain(clothes.skirt[1]) : clothes.legs,
    upperArms: sleeves,
    forearms: sleeves,
    hands: clothes.gloves ?? flesh_,
    thighs: legs,
    shins: long ? legs : (clothes.shins ?? clothes.legs),
    feet: clothes.feet ?? LEATHER,
  };
  return {
    parts: [
      ...flesh(body, covering, {
        female: look.female ?? false,
        paunch: look.paunch ?? 0,
        muscle: look.muscle ?? 0.5,
        legless: look.legless ?? false,
      }),
      ...face.parts,
      ...(clothes.skirt ? [(pose.sits ? sittingSkirt : skirt)(body, ...clothes.skirt)] : []),
      ...(clothes.belt === null ? [] : belt(body, clothes.belt)),
      ...(clothes.mantle ? [mantle(body, clothes.mantle)] : []),
      ...(clothes.pauldrons ? pauldrons(body, clothes.pauldrons) : []),
      ...(clothes.cape ? [cape(body, clothes.cape)] : []),
      ...(clothes.hat ? headgear(body, ...clothes.hat) : []),
      ...arms(look, body, pose),
      ...(look.more?.(body, pose) ?? []),
    ],
    marks: face.marks,
  };
}

/** The material without its pattern, which only fits one part of the garment. */
function plain({ paint: _, ...stuff }: Material): Material {
  // The rest pattern makes a copy without `paint`; the garment's own material stays unchanged.
  return stuff;
}

/** Long weapons and tools are carried upright. */
const UPRIGHT: readonly Weapon[] = ['staff', 'orbStaff', 'crook', 'spear', 'broom'];

/** Things that people keep in their hands while sitting. */
const AT_TABLE: readonly Weapon[] = ['mug', 'book', 'purse', 'flask'];

function arms(look: Look, body: Body, pose: Pose): Part[] {
  // While sitting, the weapon decides for both hands: unless it is one of the things for the
  // table, the held object and shield are left out too. Someone without a weapon counts as having
  // a sword here, which isn't on the list.
  if (pose.sits && !AT_TABLE.includes(look.weapon?.[0] ?? 'sword')) return [];
  // The dead have dropped their weapon beside them.
  const dropped = pose.fall !== undefined;
  // Applies while the pose is calm, and for spell casters also during the blow, so their staff
  // doesn't swing with the wrist.
  const upright =
    look.weapon && UPRIGHT.includes(look.weapon[0]) && (pose.calm || look.bearing?.fights === 'spell');
  // Dropped is tested first, because a caster's staff would otherwise stand upright beside the
  // corpse. Dropped things get fixed places on the ground, independent of the arms. An upright
  // weapon takes only its position from the hand, not its direction, and tilts by 0.2 when the
  // pose isn't calm.
  const right = dropped
    ? new Frame([-0.62, 0.03, -0.1]).pitch(Math.PI / 2).roll(0.5)
    : upright
      ? new Frame(grip(body.rightArm, 0).origin).roll(-0.06).pitch(pose.calm ? 0 : 0.2)
      : grip(body.rightArm, pose.wrist ?? 0);
  // The left hand uses a fixed wrist angle, since poses only describe the right one.
  const left = dropped ? new Frame([0.55, 0.05, 0.1]) : grip(body.leftArm, -0.1);
  const strap = dropped ? new Frame([0.62, 0.05, 0.25]).pitch(-Math.PI / 2) : strapped(body.leftArm);
  return [
    ...(look.weapon ? weapon(look.weapon[0], right, look.weapon[1] ?? BLADE, look.weapon[2] ?? GOLD) : []),
    ...(look.held ? weapon(look.held[0], left, look.held[1] ?? BLADE, look.held[2] ?? GOLD) : []),
    ...(look.shield ? shield(look.shield[0], strap, look.shield[1], look.shield[2] ?? STEEL) : []),
  ];
}

export function personFigure(look: Look): Figure {
  const bearing = bearingOf(look);
  return {
    // `frame` must be below the pose's number of frames, as the result of the lookup isn't
    // checked.
    model: (pose, frame) => dress(look, posesOf(pose, bearing)[frame]!),
    // True only for the strike of someone who doesn't fight, where every frame shows the same
    // resting posture.
    rests: (pose) => pose === 'strike' && bearing.fights === 'none',
    dissolves: look.dissolves ?? false,
  };
}
