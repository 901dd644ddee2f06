/** Professions: experience, ranks, and the limit on advanced crafts. */

import oddsSource from '../../../data/tables/craftOdds.csv?raw';
import ranksSource from '../../../data/tables/craftRanks.csv?raw';
import professionsSource from '../../../data/tables/professions.csv?raw';
import type { RandomSource } from '../../core/random';
import { list, oneOf, readTable, text, whole } from '../../core/table';

export const PROFESSION_IDS = [
  'herbalism',
  'logging',
  'mining',
  'hunting',
  'fishing',
  'smithing',
  'jewelcrafting',
  'carpentry',
  'outfitting',
  'building',
  'provisioning',
  'enchanting',
] as const;
export type Profession = (typeof PROFESSION_IDS)[number];
export const profession = oneOf(PROFESSION_IDS);

export const PROFESSIONS = readTable('professions', professionsSource, {
  id: profession,
  kind: oneOf(['gathering', 'crafting']),
  opens: list(text),
  how: list(text),
});

const RANKS = readTable('craftRanks', ranksSource, { rank: whole, level: whole });
export const TOP_LEVEL = RANKS.at(-1)!.level;
const JOURNEYMAN = 3;
/** Maximum number of crafts above the rank of Journeyman. */
export const MAX_ADVANCED_CRAFTS = 3;

/** Experience by profession; absent means 0. */
export type Practice = Partial<Record<Profession, number>>;

/** Experience needed for a level. */
export const xpAt = (level: number): number => 3 * (level - 1) ** 2 + 20 * (level - 1);

export function levelOf(xp: number): number {
  let level = 1;
  while (level < TOP_LEVEL && xpAt(level + 1) <= xp) level++;
  return level;
}
export const levelIn = (practice: Practice, id: Profession): number => levelOf(practice[id] ?? 0);

export const rankAt = (level: number): number => RANKS.findLast((row) => row.level <= level)?.rank ?? 1;
export const rankIn = (practice: Practice, id: Profession): number => rankAt(levelIn(practice, id));
export const levelOfRank = (rank: number): number => RANKS[rank - 1]?.level ?? TOP_LEVEL;

const isCraft = (id: Profession) => PROFESSIONS.some((row) => row.id === id && row.kind === 'crafting');

export const advancedCrafts = (practice: Practice): number =>
  PROFESSION_IDS.filter((id) => isCraft(id) && rankIn(practice, id) > JOURNEYMAN).length;

/** The most experience a profession can have. With `MAX_ADVANCED_CRAFTS` advanced crafts, others stop at Journeyman. */
const maxXp = (practice: Practice, id: Profession): number =>
  isCraft(id) && rankIn(practice, id) <= JOURNEYMAN && advancedCrafts(practice) >= MAX_ADVANCED_CRAFTS
    ? xpAt(levelOfRank(JOURNEYMAN + 1)) - 1
    : Infinity;

/** Whether work no longer teaches anything, because of the limit on advanced crafts. */
export const isAtLimit = (practice: Practice, id: Profession): boolean =>
  (practice[id] ?? 0) >= maxXp(practice, id);

/** Adds experience. Returns how much was gained. */
export function learn(practice: Practice, id: Profession, xp: number): number {
  const before = practice[id] ?? 0;
  const after = Math.max(before, Math.min(maxXp(practice, id), before + Math.max(0, Math.round(xp))));
  practice[id] = after;
  return after - before;
}

// --- Quality of crafted items

export const QUALITIES = ['plain', 'fine', 'superior', 'masterwork'] as const;
export const MASTERWORK = QUALITIES.indexOf('masterwork');
const ODDS = readTable('craftOdds', oddsSource, {
  margin: whole,
  plain: whole,
  fine: whole,
  superior: whole,
  masterwork: whole,
});

/** Levels that a crafter is above the rank of a recipe. */
export const marginOf = (practice: Practice, id: Profession, rank: number): number =>
  levelIn(practice, id) - levelOfRank(rank);

/** Percent for each quality, plain first. Each step moves all of them up by one quality. */
export function oddsOf(margin: number, steps = 0): readonly number[] {
  const row = ODDS.findLast((candidate) => candidate.margin <= margin) ?? ODDS[0]!;
  const odds = QUALITIES.map(() => 0);
  for (const [place, quality] of QUALITIES.entries()) {
    const to = Math.min(QUALITIES.length - 1, place + steps);
    odds[to] = odds[to]! + row[quality];
  }
  return odds;
}

/** Returns an index in QUALITIES. */
export function rollQuality(margin: number, steps: number, random: RandomSource): number {
  let left = random() * 100;
  const odds = oddsOf(margin, steps);
  const found = odds.findIndex((percent) => {
    left -= percent;
    return left < 0;
  });
  return Math.max(0, found);
}
