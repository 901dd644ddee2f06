/** A drawing of the regions, from which the land is generated. */

import { CLIMATE, type Climate } from '../../../src/core/codes/places';

/** Side length of a letter in map pixels. */
export const CELL = 20;

/** One letter for every 20 × 20 map pixels, north at the top. A dot is sea. */
export const REALM_ROWS: readonly string[] = [
  '..................................................',
  '..............nnnnnn....PPPP..............RRRRRR..',
  '..........nnnnnnnnnKKKKPPPPPUUUU....YYRRRRRRRRRRR.',
  '.......mmmnnnnSSSSKKKKKPPPPPUUUUUYYYYYRRRRRRRRRRR.',
  '.....mmmmmnnSSSSSSKKKKBBBBPPUUUUYYYYYYRRRRRRRRRRR.',
  '....mmmmmmDDSSSSCCCCCBBBBBwwwwYYYYYYLLLRRRRRRRRRR.',
  '...mmmmmDDDDDTTTCCCCCCBBBwwwwwwAAALLLLLMMRVVVRRRR.',
  '...IIIIDDDDDTTTTTCCCCCCGGGwwwwAAAALLLLMMMMVVVVRRR.',
  '...IIIIIIDDTTTTT..CCCC.GGGGGwwAAAALLLLMMMMMVVVRRR.',
  '...IIIIII..TTT....CCC...GGGG...AA......MMMWWWRRRR.',
  '....III............C.....GG.......FF...MMWWWWWggg.',
  '..................................FFF...WWWWWgggg.',
  '....EEEE...........................FF....WWWggggk.',
  '.....EEE................................kkWggkkkk.',
  '...............ccc....................vvvkkkkkkk..',
  '...............cc.............XXX....vvvvvkkkkkk..',
  '....eee...............XXXXXXXXXXhhh.vvvvvvuuuuuu..',
  '..eeeeeeddd..bbbbbfffXXXXXXXXXhhhhhoovvvuuuuuuuu..',
  '..eeeeedddddbbbbbffffffXXiiihhhhhooooottttuuuuuu..',
  '...eeeeddddabbbbbffiiiiiiiiiiijjooooosttttttuurr..',
  '...eeeZZdaaaabbbffiiiiiiiiiiijjjjlllsssttttrrrrr..',
  '....ZZZZZaaaaappppiiiiiiiiijjjjjllllssssstrrrrr...',
  '.....ZZZZZaaaappppqqqiiiiiijjjjllllllsssrrrrrr....',
  '.......ZZZ.aa..pppqqqqqqqiijjj.lllllllssrrr.......',
  '..................................................',
];

/** Language of its place names. */
export type Tongue = 'bay' | 'sand' | 'peak';

export interface Realm {
  /**
   * The letter that stands for the region in `REALM_ROWS`. Case counts: 'm' is Glenumbra Moors and
   * 'M' is Menevia. A dot cannot be a key, because `realmAt` relies on finding nothing under it.
   */
  readonly key: string;
  /** Its number in quests and saves. */
  readonly index: number;
  /**
   * Also the source of a generated capital's name, which settle.ts cuts from it, so a change here
   * can rename a city as well.
   */
  readonly name: string;
  /**
   * Copied into the region's record; numbers that belong to no region get 0 there.
   */
  readonly factionId: number;
  readonly climate: Climate;
  /** 0 flat, 1 high mountains. */
  readonly rugged: number;
  /**
   * Chooses the style of generated names, and of the word added to a fixed name that is already
   * taken in the region.
   */
  readonly tongue: Tongue;
}

const { Desert, Badlands, Mountains, Jungle, Marsh, Steppe, Highlands, Woodlands, Moor } = CLIMATE;

/**
 * Row order matters: settlement goes through the regions in this order while drawing random
 * numbers and handing out place numbers, so moving a row changes the generated places. The second
 * column must be unique, because lookups by index take the first match. It uses 0 to 42 and then
 * 60; the gap from 43 to 59 becomes empty region records.
 */
const rows: readonly (readonly [string, number, string, number, Climate, number, Tongue])[] = [
  ['C', 0, 'Corvelline', 201, Woodlands, 0.28, 'bay'],
  ['W', 1, 'Wayrest', 207, Woodlands, 0.3, 'bay'],
  ['X', 2, 'Sentinel', 204, Steppe, 0.2, 'sand'],
  ['m', 3, 'Glenumbra Moors', 196, Moor, 0.3, 'bay'],
  ['n', 40, 'Northmoor', 208, Moor, 0.35, 'bay'],
  ['D', 4, 'Daenia', 217, Woodlands, 0.25, 'bay'],
  ['I', 17, 'Ilessan Hills', 235, Highlands, 0.45, 'bay'],
  ['T', 5, 'Tulune', 234, Moor, 0.25, 'bay'],
  ['S', 60, 'Shalgora', 218, Marsh, 0.1, 'bay'],
  ['K', 6, 'Kambria', 213, Highlands, 0.45, 'bay'],
  ['P', 7, 'Phrygia', 214, Highlands, 0.5, 'bay'],
  ['U', 8, 'Urvaius', 215, Highlands, 0.55, 'bay'],
  ['F', 9, 'Isle of Balfiera', 199, Woodlands, 0.3, 'bay'],
  ['Y', 10, 'Ykalon', 216, Woodlands, 0.35, 'bay'],
  ['B', 11, 'Bhoriane', 212, Woodlands, 0.3, 'bay'],
  ['w', 12, 'Dwynnen', 200, Marsh, 0.15, 'bay'],
  ['A', 13, 'Anticlere', 205, Woodlands, 0.22, 'bay'],
  ['L', 14, 'Alcaire', 210, Woodlands, 0.3, 'bay'],
  ['M', 15, 'Menevia', 209, Woodlands, 0.4, 'bay'],
  ['R', 16, 'Wrothgaria', 502, Mountains, 1, 'peak'],
  ['G', 18, 'Glenpoint', 202, Woodlands, 0.25, 'bay'],
  ['E', 19, 'Betony', 203, Highlands, 0.4, 'bay'],
  ['g', 20, 'Gavaudon', 233, Highlands, 0.6, 'bay'],
  ['k', 21, 'Koegria', 211, Steppe, 0.35, 'bay'],
  ['c', 22, 'Cybiades', 236, Steppe, 0.3, 'sand'],
  ['v', 23, 'Lainlyn', 206, Steppe, 0.25, 'sand'],
  ['u', 24, 'Kozanset', 225, Steppe, 0.3, 'sand'],
  ['h', 25, 'Antiphyllos', 231, Desert, 0.2, 'sand'],
  ['V', 26, 'Vidadadi', 358, Mountains, 0.75, 'peak'],
  ['f', 27, 'Tigonus', 224, Steppe, 0.25, 'sand'],
  ['b', 28, 'Pothago', 221, Steppe, 0.2, 'sand'],
  ['d', 29, 'Kairou', 220, Desert, 0.25, 'sand'],
  ['e', 30, 'Abibon-Gora', 219, Jungle, 0.2, 'sand'],
  ['Z', 31, 'Myrkwasa', 222, Jungle, 0.3, 'sand'],
  ['a', 32, 'Ayasofya', 223, Desert, 0.3, 'sand'],
  ['i', 33, "Alik'ra", 508, Desert, 0.3, 'sand'],
  ['j', 34, "Dak'fron", 591, Badlands, 0.5, 'sand'],
  ['l', 35, 'Dragontail', 505, Mountains, 0.95, 'peak'],
  ['o', 36, 'Bergama', 232, Badlands, 0.45, 'sand'],
  ['p', 37, 'Santaki', 230, Desert, 0.25, 'sand'],
  ['q', 38, 'Totambu', 227, Desert, 0.3, 'sand'],
  ['r', 39, 'Mournoth', 228, Badlands, 0.5, 'sand'],
  ['s', 41, 'Satakalaam', 226, Badlands, 0.55, 'sand'],
  ['t', 42, 'Ephesus', 229, Badlands, 0.45, 'sand'],
];

/**
 * Fields are matched to columns by position alone. Three of the columns are plain numbers, so the
 * compiler would not notice if two of them were swapped.
 */
export const REALMS: readonly Realm[] = rows.map(
  ([key, index, name, factionId, climate, rugged, tongue]) => ({
    key,
    index,
    name,
    factionId,
    climate,
    rugged,
    tongue,
  }),
);
/**
 * A letter used by two rows would silently resolve to the later one.
 */
const byKey = new Map(REALMS.map((realm) => [realm.key, realm]));

/** The region of a cell; null at sea and outside the drawing. */
export function realmAt(column: number, row: number): Realm | null {
  // A row or column outside the drawing, negative ones included, reads as undefined and is turned
  // into a dot. No region has that key, so sea and outside both end as null. For example, column 3
  // of row 7 is 'I' and gives Ilessan Hills, while column -1 gives null. `drawnLand` needs this,
  // since its four-cell window reaches past the edges.
  return byKey.get(REALM_ROWS[row]?.[column] ?? '.') ?? null;
}
