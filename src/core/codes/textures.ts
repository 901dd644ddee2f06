/** Which texture archive holds what. A record's number means the same thing in every archive of its kind. */

import { CLIMATE, FIRST_CLIMATE } from './places';
import { type Gender, RACE_KEYS, type RaceKey } from './races';

export type Season = 'summer' | 'winter';

/** Lands without a winter look the same all the year. */
const MILD: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle];
const placeOf = (climate: number, season: Season): number =>
  (climate - FIRST_CLIMATE) * 2 + (season === 'winter' && !MILD.includes(climate) ? 1 : 0);

/** Ground of a climate; records in the order of GROUND_SURFACES. */
export function groundArchive(climate: number, season: Season): number {
  return 100 + placeOf(climate, season);
}

/**
 * Blocks name the plants of this climate and season; whoever shows them takes the same record of the archive that
 * suits the place and the day.
 */
export const BLOCK_NATURE_ARCHIVE = 166;

/** Plants and stones of a climate, smallest first: records 0-7 grass and flowers, 8-15 bushes, 16-23 rocks, 24-31 trees. */
export function natureArchive(climate: number, season: Season): number {
  return 150 + placeOf(climate, season);
}

/** Windows as `archive_record`, and what they look like with a lamp behind them. */
export const LIT_WINDOWS: ReadonlyMap<string, string> = new Map([
  ['11_1', '11_4'],
  ['11_2', '11_4'],
  ['11_3', '11_4'],
]);

/** What wells, fountains and troughs are filled with. */
export const WATER_SURFACE = { archive: 12, record: 5 } as const;

/** Heaps of loot, chests and other things that hold something. */
export const LOOT_ARCHIVE = 216;
/** Furniture, vessels, tools and whatever else stands about. */
export const DECOR_ARCHIVE = 220;
/** Lamps, candles, torches and fires; each record is a flame in motion. */
export const LIGHTS_ARCHIVE = 221;
export const ANIMALS_ARCHIVE = 222;
/** Trees to fell, veins, boulders and herbs: a record for each of `WORK_NODES`. */
export const WORK_NODES_ARCHIVE = 223;
/** Weed, coral, stones and fish: a record for each of `SEA_BED`. */
export const SEA_BED_ARCHIVE = 224;
/** Boards of inns: a record for each of `INN_BOARDS`. */
export const INN_BOARDS_ARCHIVE = 225;
/** The board that an inn's house is drawn with, as `archive_record`. */
export const PLAIN_INN_BOARD = '12_10';
/** Blood, splashes, dust, spell bursts. */
export const EFFECTS_ARCHIVE = 230;
/** Missiles and spells in flight, a record for each element. */
export const MISSILES_ARCHIVE = 231;
/** An arrow in flight from eight sides, as a figure that stands. */
export const FLYING_ARROW_ARCHIVE = 232;

/** People who stand or sit at their place, a record for each trade and kind. */
export const PEOPLE_ARCHIVE = 240;
/** Townsfolk who walk: one figure archive each, from here on. */
export const WALKERS_ARCHIVE = 300;
/** The people of PEOPLE_ARCHIVE as figures, who walk and sit: one archive each, in the order of its records. */
export const PEOPLE_FIGURES_ARCHIVE = 320;
/** Dog and cat. */
export const PETS_ARCHIVE = 380;
/** A man and a woman in the saddle. */
export const RIDERS_ARCHIVE = 382;
/** Animals of the wild as figures that walk, one archive each. */
export const WILD_ANIMALS = ['deer', 'hare', 'fox', 'ibex', 'gazelle'] as const;
export type WildAnimal = (typeof WILD_ANIMALS)[number];
export const wildAnimalArchive = (animal: WildAnimal): number => 384 + WILD_ANIMALS.indexOf(animal);
export const GUARD_ARCHIVE = 399;

/** The figure of a foe by its number. */
export function foeArchive(foe: number): number {
  return 1000 + foe;
}

/** Inventory picture of an item template: record = template index, a frame for each of its looks. */
export const ITEM_ARCHIVE = 1500;
/** The same things lying in the world. */
export const ITEM_WORLD_ARCHIVE = 1501;

/**
 * What the player sees of their own hands. A picture stands in the middle of the view and reaches beyond it above and
 * below, so that its edge never shows when the hand moves. Weapons and shields: record = item template. The frames of
 * a weapon are `ready` and one for each moment of a swing; a bow is ready and draws in four. A shield has two, carried
 * and raised; a lamp or torch has four that flicker.
 */
export const WEAPON_VIEW_ARCHIVE = 1502;
/** How far a picture reaches beyond the view above and below, in heights of the view. */
export const VIEW_BEYOND = 0.19;
/** A swing runs from 0, ready, over its four turning points to 5, ready again; these moments have a picture. */
export const SWING_MOMENTS: readonly number[] = [0.6, 1.2, 1.9, 2.6, 3.3, 4.1];
export const WEAPON_VIEW_FRAMES = { ready: 0, side: 1, down: 7, up: 13, thrust: 19 } as const;
/** Frames in which a bow is drawn, and a spell gathers. */
export const DRAW_FRAMES = 4;
type Place = readonly [x: number, y: number];
/** Where the hand is at each turning point (lifted, coming, landing, spent), in heights of the view from its middle. */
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

/** Along one axis between two turning points of a swing; `ready` stands before the first and after the last. */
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

/** Hands without a weapon, with the frames of one; those that cast have four frames, a record for each element.
 * `ledge` is the right hand on an edge above the eyes, `saddle` what one sees of one's horse. */
export const HANDS_VIEW_ARCHIVE = 1503;
export const HANDS_VIEW = { fists: 0, werewolf: 1, wereboar: 2, casting: 3, ledge: 8, saddle: 9 } as const;

/** Faces for choosing and talking: one record for each face of that people and sex. */
export const FACES_PER_KIND = 10;
export function faceArchive(race: RaceKey, gender: Gender): number {
  return 2000 + RACE_KEYS.indexOf(race) * 2 + (gender === 'female' ? 1 : 0);
}

/** Heads of the people one meets, in the clothes that their figures wear; a record for each of PERSON_LOOKS. */
export const PORTRAITS_ARCHIVE = 2050;

/**
 * The figure in the inventory is laid together from pictures of one common size, so that each lies over the last
 * without an offset: first the body in its linen (record = place in RACE_KEYS), then what is
 * worn (record = item template; a thing with several looks has a frame for each).
 */
export function paperBodyArchive(gender: Gender): number {
  return gender === 'female' ? 2101 : 2100;
}
export function paperWornArchive(gender: Gender): number {
  return gender === 'female' ? 2103 : 2102;
}

/** Spell icons, in the order in which the spell maker shows them. */
export const SPELL_ICONS_ARCHIVE = 2200;
/** Pointer pictures: 0 arrow, 1 hand, 2 talk, 3 look, 4 take, 5 blow. */
export const CURSORS_ARCHIVE = 2201;
/** Record 0 is the greater moon, record 1 the lesser; eight frames, a phase each, from new through full. */
export const MOONS_ARCHIVE = 2202;

/**
 * A figure's archive holds one record for each pose and side: record = pose.first + side.
 * Side 0 faces the viewer; the others follow as the figure turns to its own left, an eighth each.
 */
export const FIGURE_SIDES = 8;
export const FIGURE_POSES = {
  stand: { first: 0, frames: 3, perSecond: 2.25 },
  walk: { first: 8, frames: 8, perSecond: 10 },
  strike: { first: 16, frames: 5, perSecond: 10 },
  hurt: { first: 24, frames: 2, perSecond: 8 },
  dead: { first: 32, frames: 1, perSecond: 1 },
  /** People only. Between the feet of someone sitting lies a point that far before the middle of the seat. */
  sit: { first: 40, frames: 3, perSecond: 0.7 },
} as const;
export type FigurePose = keyof typeof FIGURE_POSES;
export const SEAT_BEHIND_FEET = 0.22;
