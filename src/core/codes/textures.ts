/** Numbers of the texture archives. A record number means the same in every archive of its kind. */

import { CLIMATE, FIRST_CLIMATE } from './places';
import { FIGURE_SETS, type FigureSet } from './players';
import { type Gender, RACE_KEYS, type RaceKey } from './races';

export type Season = 'summer' | 'winter';

/** Climates without a winter use their summer textures all year. */
const WITHOUT_WINTER: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle];
const placeOf = (climate: number, season: Season): number =>
  (climate - FIRST_CLIMATE) * 2 + (season === 'winter' && !WITHOUT_WINTER.includes(climate) ? 1 : 0);

/** Ground of a climate; records in the order of GROUND_SURFACES. */
export function groundArchive(climate: number, season: Season): number {
  return 100 + placeOf(climate, season);
}

/**
 * Blocks name plants by the records of this archive. Drawing takes the same record of the archive for the local climate
 * and season.
 */
export const BLOCK_NATURE_ARCHIVE = 166;

/** Plants and stones of a climate, smallest first: records 0-7 grass and flowers, 8-15 bushes, 16-23 rocks, 24-31 trees. */
export function natureArchive(climate: number, season: Season): number {
  return 150 + placeOf(climate, season);
}

/** Windows as `archive_record`, and the texture of the same window at night with a lamp behind it. */
export const LIT_WINDOWS: ReadonlyMap<string, string> = new Map([
  ['11_1', '11_4'],
  ['11_2', '13_10'],
  ['11_3', '13_11'],
]);

/** The water of wells, fountains and troughs. */
export const WATER_SURFACE = { archive: 12, record: 5 } as const;

/** Piles of loot, chests and other containers. */
export const LOOT_ARCHIVE = 216;
/** Furniture, vessels, tools and other decoration. */
export const DECOR_ARCHIVE = 220;
/** Lamps, candles, torches and fires; each record is an animated flame. */
export const LIGHTS_ARCHIVE = 221;
/** Its records that hang from a ceiling or on a wall: chandeliers, wall torches, lanterns. */
export const HANGING_LIGHTS: readonly number[] = [2, 3, 9];
export const ANIMALS_ARCHIVE = 222;
/** Trees to fell, veins, boulders and herbs, in the order of `WORK_NODES`. */
export const WORK_NODES_ARCHIVE = 223;
/** Seaweed, coral, stones and fish, in the order of `SEA_BED`. */
export const SEA_BED_ARCHIVE = 224;
/** Inn signs, in the order of `INN_BOARDS`. */
export const INN_BOARDS_ARCHIVE = 225;
/** The sign that the model of an inn has, as `archive_record`. */
export const PLAIN_INN_BOARD = '12_10';
/** Blood, splashes, dust, spell bursts. */
export const EFFECTS_ARCHIVE = 230;
/** Missiles and spells in flight, one record for each element. */
export const MISSILES_ARCHIVE = 231;
/** An arrow in flight, drawn from eight sides as a standing figure. */
export const FLYING_ARROW_ARCHIVE = 232;

/** People who stand or sit at their workplace, one record for each trade. */
export const PEOPLE_ARCHIVE = 240;
/** First archive of the walking townsfolk; one figure archive each. */
export const WALKERS_ARCHIVE = 300;
/**
 * First archive of the people of PEOPLE_ARCHIVE as figures that walk and sit: one archive each, in the order of its
 * records.
 */
export const PEOPLE_FIGURES_ARCHIVE = 320;
/** Dog and cat. */
export const PETS_ARCHIVE = 380;
/** A man and a woman on horseback. */
export const RIDERS_ARCHIVE = 382;
/** Riders dressed as each of FIGURE_SETS, a man and a woman each. They only stand, walk and strike. */
export const riderArchive = (set: FigureSet, gender: Gender): number =>
  2450 + FIGURE_SETS.indexOf(set) * 2 + Number(gender === 'female');
/** Wild animals as walking figures, one archive each. */
export const WILD_ANIMALS = ['deer', 'hare', 'fox', 'ibex', 'gazelle'] as const;
export type WildAnimal = (typeof WILD_ANIMALS)[number];
export const wildAnimalArchive = (animal: WildAnimal): number => 384 + WILD_ANIMALS.indexOf(animal);
export const GUARD_ARCHIVE = 399;

/** The figure archive of a foe. */
export function foeArchive(foe: number): number {
  return 1000 + foe;
}

/** Inventory textures: record = item template; one frame for each variant. */
export const ITEM_ARCHIVE = 1500;
/** The same items as they lie in the world. */
export const ITEM_WORLD_ARCHIVE = 1501;

/**
 * First-person hands with weapons and shields; record = item template. Textures are centred in the view and reach
 * beyond its upper and lower edge, so that their own edge never shows when the hand moves.
 *
 * Frames of a weapon: `ready`, then one for each moment of a swing; a bow has `ready` and four frames of drawing. A
 * shield has two, carried and raised; a lamp or torch has four that flicker.
 */
export const WEAPON_VIEW_ARCHIVE = 1502;
/** How far these textures reach beyond the view above and below, as a fraction of its height. */
export const VIEW_BEYOND = 0.19;
/**
 * A swing goes from 0 (ready) through four turning points to 5 (ready again). There is a frame for each of these
 * moments.
 */
export const SWING_MOMENTS: readonly number[] = [0.6, 1.2, 1.9, 2.6, 3.3, 4.1];
export const WEAPON_VIEW_FRAMES = { ready: 0, side: 1, down: 7, up: 13, thrust: 19 } as const;
/** Frames for drawing a bow or casting a spell. */
export const DRAW_FRAMES = 4;
type Place = readonly [x: number, y: number];
/**
 * Position of the hand at each turning point (raised, approaching, hit, follow-through), from the middle of the view in
 * view heights.
 */
export const READY_HAND: Place = [0.3, -0.38];
export const SWING_HANDS: Readonly<Record<'side' | 'down' | 'up' | 'thrust', readonly Place[]>> = {
  side: [
    [0.44, -0.08],
    [0.3, -0.06],
    [-0.06, -0.14],
    [-0.36, -0.34],
  ],
  down: [
    [0.26, 0.22],
    [0.18, 0.12],
    [0.06, -0.14],
    [0, -0.42],
  ],
  up: [
    [0.4, -0.46],
    [0.24, -0.32],
    [0.04, -0.04],
    [-0.14, 0.2],
  ],
  thrust: [
    [0.42, -0.4],
    [0.26, -0.26],
    [0.1, -0.12],
    [0.2, -0.24],
  ],
};

/**
 * Interpolates one axis between two turning points of a swing; `ready` counts as the point before the first and after
 * the last.
 */
export function duringSwing(
  ready: readonly number[],
  points: readonly (readonly number[])[],
  at: number,
  axis: number,
): number {
  const before = (points[Math.floor(at) - 1] ?? ready)[axis]!;
  const after = (points[Math.ceil(at) - 1] ?? ready)[axis]!;
  return before + (after - before) * (at - Math.floor(at));
}

/**
 * Hands without a weapon, with the frames of a weapon. Casting hands have four frames, and a record for each element.
 * `ledge` is the right hand on an edge above the eyes, `saddle` the horse as its rider sees it.
 */
export const HANDS_VIEW_ARCHIVE = 1503;
export const HANDS_VIEW = { fists: 0, werewolf: 1, wereboar: 2, casting: 3, ledge: 8, saddle: 9 } as const;

/** Faces for character creation and dialogue: FACES_PER_KIND records for each race and gender. */
export const FACES_PER_KIND = 10;
export function faceArchive(race: RaceKey, gender: Gender): number {
  return 2000 + RACE_KEYS.indexOf(race) * 2 + (gender === 'female' ? 1 : 0);
}

/** Portraits of townsfolk in the clothes of their figures, in the order of PERSON_LOOKS. */
export const PORTRAITS_ARCHIVE = 2050;

/**
 * Layers of the figure in the inventory. All have the same size and are drawn on top of each other without offsets:
 * first the body in underwear (record = index in RACE_KEYS), then the worn items (record = item template; one frame for
 * each variant).
 */
export function paperBodyArchive(gender: Gender): number {
  return gender === 'female' ? 2101 : 2100;
}
export function paperWornArchive(gender: Gender): number {
  return gender === 'female' ? 2103 : 2102;
}

/** Spell icons, in the order of the spell maker. */
export const SPELL_ICONS_ARCHIVE = 2200;
/** Mouse pointers: 0 arrow, 1 hand, 2 talk, 3 look, 4 take, 5 attack. */
export const CURSORS_ARCHIVE = 2201;
/** Record 0 is the greater moon, record 1 the lesser. Eight frames, one for each phase, starting with the new moon. */
export const MOONS_ARCHIVE = 2202;

/**
 * Records of a figure archive: pose.first + side. Side 0 faces the viewer; each further side is the figure turned 45°
 * to its own left.
 */
export const FIGURE_SIDES = 8;
export const FIGURE_POSES = {
  stand: { first: 0, frames: 3, perSecond: 2.25 },
  walk: { first: 8, frames: 8, perSecond: 10 },
  strike: { first: 16, frames: 5, perSecond: 10 },
  hurt: { first: 24, frames: 2, perSecond: 8 },
  dead: { first: 32, frames: 1, perSecond: 1 },
  /**
   * People only; all others stand. The point between the feet is SEAT_BEHIND_FEET metres in front of the middle of the
   * seat.
   */
  sit: { first: 40, frames: 3, perSecond: 0.7 },
  /** Players only, with empty hands. Where it is missing, `strike` is shown. */
  cast: { first: 48, frames: 4, perSecond: 8 },
} as const;
export type FigurePose = keyof typeof FIGURE_POSES;
export const SEAT_BEHIND_FEET = 0.22;
