/** Random encounters: which foes live where, limited by the player's level, and the master of each place. */

import encountersSource from '../../../data/tables/encounters.csv?raw';
import type { LocationRecord } from '../../assets/records';
import { isHumanFoe } from '../../core/codes/foes';
import { pick, pickWeighted, type RandomSource } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import type { Entity } from '../entity';
import { giveRank } from './captains';
import { createFoe } from './createFoe';
import { foeRow, growthTo } from './foeTable';

const ENCOUNTERS = readTable('encounters', encountersSource, {
  key: text,
  name: text,
  danger: whole,
  weak: list(whole),
  common: list(whole),
  rare: list(whole),
  master: list(whole),
});

/** A row of the table: a dungeon type, the wilderness by climate, or a town. */
export type EncounterPlace =
  number | 'start' | 'flooded' | 'wild' | `wild ${number}` | 'night' | 'town' | 'water';

/** Creatures this many levels below the player do not appear. */
const MAX_LEVELS_BELOW = 12;
/** The leading kinds of a place grow with the player, and stay this many levels below. */
const GROWN_LEVELS_BELOW = 8;
/** Levels that the far end of any place adds to its foes. */
const DEPTH_LEVELS = 2;
/** Chances of a common and of a rare kind: `least` at the entrance, plus `more` at the far end. */
const COMMON = { least: 0.45, more: 0.25 } as const;
const RARE = { least: 0.03, more: 0.12 } as const;
/** Maximum difference in levels for an even match. */
const EVEN_MATCH_LEVELS = 3;
/** Human foes get the player's level. Below this one they count as young. */
const ADULT_LEVEL = 5;
/** Below this player level, places with human foes count as more dangerous. */
const BEGINNER_BELOW_LEVEL = 3;

function rowOf(place: EncounterPlace): (typeof ENCOUNTERS)[number] {
  const row = ENCOUNTERS.find(({ key }) => key === String(place));
  if (!row) throw new Error(`[tables] encounters: "${place}" is missing`);
  return row;
}

/** Levels by which the foes of a place are above the player. */
export const dangerOf = (place: EncounterPlace): number => rowOf(place).danger;

type Row = (typeof ENCOUNTERS)[number];

/** Rats and bats never grow. */
const VERMIN_LEVEL = 1;

/** The creature kinds that a place is known for: the strongest common and rare ones, and common ones that may lead. */
function isLeading(foe: number, { common, rare, master }: Row): boolean {
  if (isHumanFoe(foe)) return false;
  const strongest = (foes: readonly number[]) =>
    Math.max(...foes.filter((one) => !isHumanFoe(one)).map((one) => foeRow(one).level));
  const { level } = foeRow(foe);
  if (level <= VERMIN_LEVEL) return false;
  if (common.includes(foe)) return level === strongest(common) || master.includes(foe);
  return rare.includes(foe) && level === strongest(rare);
}

/** The level at which a player of level `visitor` meets a kind. */
function levelOf(foe: number, visitor: number, row: Row): number {
  if (isHumanFoe(foe)) return visitor;
  const { level } = foeRow(foe);
  return isLeading(foe, row) ? Math.max(level, visitor - GROWN_LEVELS_BELOW) : level;
}

export interface Encounter {
  readonly foe: number;
  readonly chance: number;
  /** Factor on the strength of its kind. */
  readonly grown: number;
}

/**
 * The foes that a player may meet, with their chances. `depth` goes from 0 at the entrance to 1 at the far end and makes
 * them stronger.
 */
export function encountersAt(place: EncounterPlace, level: number, depth: number): readonly Encounter[] {
  const row = rowOf(place);
  const { danger, weak, common, rare } = row;
  const most = Math.max(1, level + (danger + DEPTH_LEVELS) * depth);
  const noticed = (foes: readonly number[]) =>
    foes.filter((foe) => levelOf(foe, level, row) >= level - MAX_LEVELS_BELOW);
  const bearable = (foes: readonly number[]) =>
    noticed(foes).filter((foe) => levelOf(foe, level, row) <= most);
  const rareChance = RARE.least + RARE.more * depth;
  const commonChance = COMMON.least + COMMON.more * depth;
  const draws = [
    [rareChance, rare],
    [commonChance, common],
    [1 - rareChance - commonChance, []],
  ] as const;
  return draws.flatMap(([chance, wanted]) => {
    // If no wanted kind fits: strong players meet the common kinds, and beginners young foes of the weak kinds.
    const groups = [bearable(wanted), noticed(weak), bearable(common), bearable(rare), weak];
    const kinds = groups.find((foes) => foes.length > 0) ?? [];
    return kinds.map((foe) => ({
      foe,
      chance: chance / kinds.length,
      grown: grownAt(foe, level, most, row),
    }));
  });
}

/** Below 1 for young foes, which no stronger player would meet; above 1 for leading kinds that the player has outgrown. */
function grownAt(foe: number, level: number, most: number, row: Row): number {
  const own = isHumanFoe(foe) ? ADULT_LEVEL : foeRow(foe).level;
  if (most < own) return (most + 1) / (own + 1);
  return isHumanFoe(foe) ? 1 : levelOf(foe, level, row) / own;
}

/** Draws a foe for a player's level. */
export function drawFoe(place: EncounterPlace, level: number, random: RandomSource, depth = 0.5): Entity {
  const { foe: id, grown } = pickWeighted(random, encountersAt(place, level, depth), ({ chance }) => chance);
  return createFoe(id, level, random, grown);
}

/** Draws any foe of a place that is about as strong as the player, whether common or rare. */
export function drawAnyFoe(place: EncounterPlace, level: number, random: RandomSource): Entity {
  const row = rowOf(place);
  const { danger, weak, common, rare } = row;
  const all = [...new Set([...weak, ...common, ...rare])];
  const apart = (foe: number) => Math.abs(levelOf(foe, level, row) - level - danger);
  const nearest = Math.max(EVEN_MATCH_LEVELS, Math.min(...all.map(apart)));
  const id = pick(
    random,
    all.filter((foe) => apart(foe) <= nearest),
  );
  const grown = isHumanFoe(id) ? 1 : levelOf(id, level, row) / foeRow(id).level;
  return createFoe(id, level, random, grown);
}

/** A foe of a camp or raid. Creatures grow with the player, as the leading kinds of a dungeon do. */
export function createRaider(id: number, level: number, random: RandomSource): Entity {
  const grows = foeRow(id).level > VERMIN_LEVEL;
  return createFoe(id, level, random, grows ? growthTo(id, level - GROWN_LEVELS_BELOW) : 1);
}

/** The master of a place: of a kind that lives there, and above the player's level. */
export function drawMaster(place: EncounterPlace, level: number, random: RandomSource): Entity | null {
  const { master } = rowOf(place);
  const id = master.find((foe) => isHumanFoe(foe) || foeRow(foe).level >= level) ?? master.at(-1);
  if (id === undefined) return null;
  const grown = isHumanFoe(id) ? 1 : (level + 1) / foeRow(id).level;
  return giveRank(createFoe(id, level + 1, random, grown), 'captain');
}

/** The encounter table of a dungeon. The first dungeon of a new game has the weakest foes. */
export function encounterPlaceOf({ mapTableData, dungeon }: LocationRecord): EncounterPlace {
  if (dungeon?.blocks.length === 1) return 'start';
  // A flooded dungeon has swimming foes only.
  return (dungeon?.waterLevel ?? 0) > 0 ? 'flooded' : (mapTableData.dungeonType ?? 'start');
}

export type Threat = 'calm' | 'grim' | 'deadly';

/** How dangerous a place looks for a level: shown at the entrance. */
export function threatOf(place: EncounterPlace, level: number): Threat {
  const { danger, common } = rowOf(place);
  const armed = level < BEGINNER_BELOW_LEVEL && common.some(isHumanFoe) ? 1 : 0;
  return (['calm', 'grim', 'deadly'] as const)[Math.min(2, danger + armed)]!;
}
