/** Names and signs of a town's buildings. They are chosen together, so that no two inns have the same name. */

import signsSource from '../../../data/tables/signs.csv?raw';
import type { BuildingData } from '../../assets/records';
import { BUILDING } from '../../core/codes/places';
import { INN_BOARDS_ARCHIVE } from '../../core/codes/textures';
import { pick, type RandomSource, seededRandom } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import { drawName } from '../../rules/character/names';
import { seedHere } from './residents';

const TRADES = new Map(
  readTable('signs', signsSource, {
    building: whole,
    patterns: (cell: string) => cell.split(';').map((pattern) => pattern.trim()),
    a: list(text),
    b: list(text),
  }).map((row) => [row.building, row]),
);
type Trade = NonNullable<ReturnType<(typeof TRADES)['get']>>;

/** Names that inns can have. Each has a sign, a record of `INN_BOARDS_ARCHIVE` in this order. */
export const INN_BOARDS: readonly string[] = TRADES.get(BUILDING.Tavern)?.b ?? [];

/** Number of random names tried for a building; the one used least so far is chosen. */
const TRIED_NAMES = 16;
/** Repeating a whole name counts this much more than repeating a word. */
const WHOLE_NAME = 50;

export interface NamedHouse {
  readonly key: number;
  readonly building: { readonly data: BuildingData };
}

export interface Sign {
  readonly name: string;
  /** Texture of the sign, for names that can be painted. */
  readonly board: string | null;
}

interface Candidate extends Sign {
  readonly words: readonly string[];
}

const founder = (people: string, random: RandomSource): string =>
  drawName(people, random() < 0.5 ? 'male' : 'female', random).split(' ')[0] ?? '';

function drawCandidate({ building, patterns, a, b }: Trade, people: string, random: RandomSource): Candidate {
  const words: string[] = [];
  const name = pick(random, patterns).replace(/\{(\w+)\}/g, (_, part: string) => {
    const word = part === 'name' ? founder(people, random) : pick(random, part === 'a' ? a : b);
    words.push(word);
    return word;
  });
  return { name, board: building === BUILDING.Tavern ? boardOf(words) : null, words };
}

function boardOf(words: readonly string[]): string | null {
  const record = INN_BOARDS.findIndex((word) => words.includes(word));
  return record < 0 ? null : `${INN_BOARDS_ARCHIVE}_${record}`;
}

/** An inn by the road has the name that is on the map. */
export const waysideSign = (name: string): Sign => ({ name, board: boardOf(name.split(' ')) });

/**
 * Signs by building key; buildings without a name have none. The buildings of a town always get the same names. `people`
 * is the race of the founders.
 */
export function signsOf(
  houses: Iterable<NamedHouse>,
  people: string,
  mapId: number,
): ReadonlyMap<number, Sign> {
  const signs = new Map<number, Sign>();
  const worn = new Map<string, number>();
  const wear = (word: string) => worn.get(word) ?? 0;
  for (const { key, building } of houses) {
    const { buildingType, nameSeed } = building.data;
    const trade = TRADES.get(buildingType);
    if (!trade) continue;
    const random = seededRandom(seedHere(nameSeed, mapId, key));
    const inTrade = (word: string) => `${buildingType} ${word}`;
    const wornBy = ({ words }: Candidate) =>
      words.reduce((sum, word) => sum + wear(inTrade(word)), wear(inTrade(words.join(' '))) * WHOLE_NAME);
    let best = drawCandidate(trade, people, random);
    for (let thoughts = 1; thoughts < TRIED_NAMES && wornBy(best) > 0; thoughts++) {
      const other = drawCandidate(trade, people, random);
      if (wornBy(other) < wornBy(best)) best = other;
    }
    for (const word of new Set([...best.words, best.words.join(' ')]))
      worn.set(inTrade(word), wear(inTrade(word)) + 1);
    signs.set(key, best);
  }
  return signs;
}
