/** Numbers of buildings, locations, dungeons and climates, as data files, quests and rules use them. */

export const BUILDING = {
  Alchemist: 0,
  HouseForSale: 1,
  Armorer: 2,
  Bank: 3,
  Town4: 4,
  Bookseller: 5,
  ClothingStore: 6,
  FurnitureStore: 7,
  GemStore: 8,
  GeneralStore: 9,
  Library: 10,
  GuildHall: 11,
  PawnShop: 12,
  WeaponSmith: 13,
  Temple: 14,
  Tavern: 15,
  Palace: 16,
  House1: 17,
  House2: 18,
  House3: 19,
  House4: 20,
  House5: 21,
  House6: 22,
  House7: 23,
} as const;
/**
 * A union of the numbers 0 to 23, not of the names; `as const` keeps them literal.
 */
export type BuildingType = (typeof BUILDING)[keyof typeof BUILDING];

/**
 * Counted apart from buildings: a tavern is 6 here but 15 in `BUILDING`.
 */
export const LOCATION = {
  City: 0,
  Hamlet: 1,
  Village: 2,
  Farm: 3,
  Labyrinth: 4,
  ReligionTemple: 5,
  Tavern: 6,
  Keep: 7,
  WealthyHome: 8,
  ReligionCult: 9,
  Ruin: 10,
  PoorHome: 11,
  Graveyard: 12,
  Coven: 13,
} as const;
export type LocationType = (typeof LOCATION)[keyof typeof LOCATION];

/** Settlements with streets, guards and shops. */
export const isTown = (type: number | null | undefined): boolean =>
  type === LOCATION.City || type === LOCATION.Hamlet || type === LOCATION.Village;

/**
 * Only these numbers belong in `isCave`, which accepts any: `LOCATION.ReligionTemple` is 5, as is
 * `Mine`, and would count as a cave.
 */
export const DUNGEON = {
  Crypt: 0,
  OrcStronghold: 1,
  HumanStronghold: 2,
  Prison: 3,
  DesecratedTemple: 4,
  Mine: 5,
  NaturalCave: 6,
  Coven: 7,
  VampireHaunt: 8,
  Laboratory: 9,
  HarpyNest: 10,
  RuinedCastle: 11,
  SpiderNest: 12,
  GiantStronghold: 13,
  DragonsDen: 14,
  BarbarianStronghold: 15,
  VolcanicCaves: 16,
  ScorpionNest: 17,
  Cemetery: 18,
} as const;
export type DungeonType = (typeof DUNGEON)[keyof typeof DUNGEON];

/**
 * The element type admits null and undefined so that `isCave` can look them up unchecked; neither
 * is listed, so both give false.
 */
const CAVES: readonly (number | null | undefined)[] = [
  DUNGEON.Mine,
  DUNGEON.NaturalCave,
  DUNGEON.HarpyNest,
  DUNGEON.SpiderNest,
  DUNGEON.DragonsDen,
  DUNGEON.VolcanicCaves,
  DUNGEON.ScorpionNest,
];

/** Dungeons with an open entrance instead of a door. */
export const isCave = (type: number | null | undefined): boolean => CAVES.includes(type);

export const CLIMATE = {
  Sea: 223,
  Desert: 224,
  Badlands: 225,
  Mountains: 226,
  Jungle: 227,
  Marsh: 228,
  Steppe: 229,
  Highlands: 230,
  Woodlands: 231,
  Moor: 232,
} as const;
export type Climate = (typeof CLIMATE)[keyof typeof CLIMATE];
/**
 * Subtracted to turn a climate into an offset from 0: Woodlands gives 231 - 223 = 8.
 */
export const FIRST_CLIMATE = CLIMATE.Sea;
/**
 * Kept by hand: the numbers run from 223 to 232 without a gap, so a new climate has to raise it
 * too.
 */
export const CLIMATE_COUNT = 10;
