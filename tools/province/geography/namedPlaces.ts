/**
 * Places with fixed names and numbers. A quest that names a place needs a row here: its number, region, type, and its
 * position if the quest's texts mention one. A dungeon below a place has the next number.
 */

import { DUNGEON, type DungeonType, LOCATION, type LocationType } from '../../../src/core/codes/places';

/**
 * One row of the table below. The optional flags have the type `true`, so a row leaves a flag out
 * instead of setting it to false. `type` describes the place on the surface and `under` the
 * dungeon below it, and the two are chosen separately: Direnni Tower is a `Keep` above a
 * `Laboratory`, and Vidadadi a `City` above an `OrcStronghold`.
 */
export interface NamedPlace {
  /**
   * Must be unique, and so must the number after it if `under` is set. Corvelline has 0xc36a and
   * its dungeon takes 0xc36b, so the next free number is 0xc36c, which Wayrest uses. The number of
   * `FIRST_DUNGEON` is taken as well, although it has no row in the table.
   */
  readonly id: number;
  readonly name: string;
  /** Key of its region in `REALM_ROWS`. */
  readonly realm: string;
  readonly type: LocationType;
  /**
   * Null means that there is no dungeon, and the number after `id` is then not used up by this
   * place.
   */
  readonly under: DungeonType | null;
  /** Side length in town blocks. */
  readonly size: number;
  /**
   * x grows to the east and y to the south: Northrock Fort at [833, 91] is seven steps east of
   * Aldleigh at [826, 92] and one north. Without it, the row fixes only the region, not the spot.
   */
  readonly at?: readonly [x: number, y: number];
  readonly port?: true;
  readonly walled?: true;
  /**
   * Does not imply the other flags: Vidadadi is a capital but neither a port nor known from the
   * start.
   */
  readonly capital?: true;
  /** On the map from the start. */
  readonly known?: true;
}

/**
 * Only the location codes are unpacked. Dungeon codes keep their prefix because both tables have a
 * `Coven`, and the rows of the witches use both.
 */
const { City, Hamlet, Labyrinth, Keep, Ruin, Graveyard, Coven, WealthyHome, ReligionTemple } = LOCATION;

/**
 * Region keys are single characters and case matters: `R` and `r` are different regions. The
 * compiler accepts any string there, so check a new key against `REALM_ROWS`. Several rows may
 * share a region, as the five in `R` do. If `at` is given, it has to suit the region in the same
 * row, since the two are written down independently.
 */
export const NAMED_PLACES: readonly NamedPlace[] = [
  // Capitals of the four courts
  {
    id: 0xc36a,
    name: 'Corvelline',
    realm: 'C',
    type: City,
    under: DUNGEON.HumanStronghold,
    size: 6,
    port: true,
    walled: true,
    capital: true,
    known: true,
  },
  {
    id: 0xc36c,
    name: 'Wayrest',
    realm: 'W',
    type: City,
    under: DUNGEON.HumanStronghold,
    size: 6,
    port: true,
    walled: true,
    capital: true,
    known: true,
  },
  {
    id: 0xc370,
    name: 'Sentinel',
    realm: 'X',
    type: City,
    under: DUNGEON.HumanStronghold,
    size: 6,
    port: true,
    walled: true,
    capital: true,
    known: true,
  },
  {
    id: 0xc35e,
    name: 'Vidadadi',
    realm: 'V',
    type: City,
    under: DUNGEON.OrcStronghold,
    size: 5,
    at: [892, 146],
    walled: true,
    capital: true,
  },

  // Castles, towers, tombs
  {
    id: 0xc350,
    name: 'The Mantellan Crux',
    realm: 'R',
    type: Labyrinth,
    under: DUNGEON.VolcanicCaves,
    size: 1,
  },
  {
    id: 0xc352,
    name: 'Castle Llugwych',
    realm: 'n',
    type: Ruin,
    under: DUNGEON.RuinedCastle,
    size: 1,
    at: [340, 26],
  },
  {
    id: 0xc354,
    name: 'Shedungent',
    realm: 'R',
    type: Keep,
    under: DUNGEON.HumanStronghold,
    size: 1,
    at: [966, 50],
  },
  { id: 0xc362, name: 'Woodbourne Hall', realm: 'W', type: Keep, under: DUNGEON.HumanStronghold, size: 1 },
  {
    id: 0xc364,
    name: 'Direnni Tower',
    realm: 'F',
    type: Keep,
    under: DUNGEON.Laboratory,
    size: 1,
    at: [718, 204],
  },
  { id: 0xc368, name: 'The Tomb of Lysandus', realm: 'M', type: Graveyard, under: DUNGEON.Crypt, size: 1 },
  { id: 0xc378, name: 'Scourg Barrow', realm: 'l', type: Labyrinth, under: DUNGEON.Crypt, size: 1 },
  { id: 0x5d6c, name: 'Castle Faallem', realm: 'X', type: Keep, under: DUNGEON.HumanStronghold, size: 1 },
  { id: 0x4587, name: 'Castle Necromoghan', realm: 'T', type: Ruin, under: DUNGEON.RuinedCastle, size: 1 },
  { id: 0x5fa8, name: 'Fortress Fhojum', realm: 'h', type: Keep, under: DUNGEON.HumanStronghold, size: 1 },
  {
    id: 0x5825,
    name: 'Tristore Laboratory',
    realm: 'E',
    type: Labyrinth,
    under: DUNGEON.Laboratory,
    size: 1,
    at: [132, 255],
  },

  // A remote fort, the town west of it, and a place to settle afterwards
  { id: 0xc386, name: 'Aldleigh', realm: 'R', type: City, under: null, size: 4, at: [826, 92] },
  {
    id: 0xc388,
    name: 'Northrock Fort',
    realm: 'R',
    type: Keep,
    under: DUNGEON.HumanStronghold,
    size: 1,
    at: [833, 91],
  },
  { id: 0xc38a, name: 'Pjiga', realm: 'r', type: Hamlet, under: null, size: 3 },
  { id: 0xc38c, name: 'Penmore', realm: 'G', type: Hamlet, under: null, size: 3 },
  { id: 0xc38e, name: 'Paponirea', realm: 'f', type: Hamlet, under: null, size: 3 },

  // Witches
  { id: 0xc356, name: 'The Beldama', realm: 'Y', type: Coven, under: DUNGEON.Coven, size: 1 },
  {
    id: 0xc358,
    name: 'The Glenmoril Witches',
    realm: 'S',
    type: Coven,
    under: DUNGEON.Coven,
    size: 1,
    at: [312, 81],
  },
  { id: 0xc35a, name: 'The Witches of Alcaire', realm: 'L', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc35c, name: 'The Daughters of Wroth', realm: 'R', type: Coven, under: DUNGEON.Coven, size: 1 },
  {
    id: 0xc360,
    name: 'The Sisters of the Bluff',
    realm: 'I',
    type: Coven,
    under: DUNGEON.Coven,
    size: 1,
    at: [97, 191],
  },
  { id: 0xc366, name: 'The Tamarilyn Witches', realm: 'U', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc36e, name: 'The Witches of Devilrock', realm: 'o', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc372, name: 'The Witches of Myrkwasa', realm: 'Z', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc374, name: 'The Witches of the Marsh', realm: 'w', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc376, name: 'The Dust Witches', realm: 'i', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc37a, name: 'The Mountain Witches', realm: 'g', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc37e, name: 'The Sisters of Kykos', realm: 'c', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc3b4, name: 'The Corvelline Witches', realm: 'C', type: Coven, under: DUNGEON.Coven, size: 1 },
  { id: 0xc738, name: 'The Skeffington Witches', realm: 'P', type: Coven, under: DUNGEON.Coven, size: 1 },

  // Homes and shrines
  { id: 0x5440, name: 'The Anvil of Ebonarm', realm: 'X', type: ReligionTemple, under: null, size: 1 },
  { id: 0x54dc, name: 'Old Masterham Place', realm: 'A', type: WealthyHome, under: null, size: 1 },
  { id: 0x550d, name: 'Copperfield Manor', realm: 'G', type: WealthyHome, under: null, size: 1 },
];

/** Where new characters start: the first dungeon, and the town in view of its exit. */
export const FIRST_DUNGEON = {
  id: 0xc382,
  name: 'Pirateer Hold',
  realm: 'C',
  under: DUNGEON.HumanStronghold,
};
/**
 * Unlike `FIRST_DUNGEON`, this has no number, region or type, so it cannot serve as a `NamedPlace`
 * row; whatever places the town has to supply these.
 */
export const FIRST_TOWN = { name: 'Gullwick', size: 4 };
