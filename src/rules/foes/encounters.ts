/** Random encounters: which foes live where, limited by the player's level, and the master of each place. */

import encountersSource from '../../../data/tables/encounters.csv?raw';
import type { LocationRecord } from '../../assets/records';
import { isHumanFoe } from '../../core/codes/foes';
import type { RandomSource } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { giveRank } from './captains';
import { createFoe } from './createFoe';
import { foeRow } from './foeTable';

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

const levelOf = (foe: number, visitor: number) => (isHumanFoe(foe) ? visitor : foeRow(foe).level);

function rowOf(place: EncounterPlace): (typeof ENCOUNTERS)[number] {
  const row = ENCOUNTERS.find(({ key }) => key === String(place));
  if (!row) throw new Error(`[tables] encounters: "${place}" is missing`);
  return row;
}

/** Levels by which the foes of a place are above the player. */
export const dangerOf = (place: EncounterPlace): number => rowOf(place).danger;

/**
 * Draws a foe for a player's level. `depth` goes from 0 at the entrance to 1 at the far end and makes it
 * stronger.
 */
export function drawFoe(place: EncounterPlace, level: number, random: RandomSource, depth = 0.5): Entity {
  const { danger, weak, common, rare } = rowOf(place);
  const most = Math.max(1, level + (danger + DEPTH_LEVELS) * depth);
  const noticed = (foes: readonly number[]) =>
    foes.filter((foe) => levelOf(foe, level) >= level - MAX_LEVELS_BELOW);
  const bearable = (foes: readonly number[]) => noticed(foes).filter((foe) => levelOf(foe, level) <= most);
  const chance = random() - RARE.least - RARE.more * depth;
  const wanted = chance < 0 ? rare : chance < COMMON.least + COMMON.more * depth ? common : [];
  // If no drawn kind fits: strong players meet the common kinds, and beginners young foes of the weak kinds.
  const kinds = [bearable(wanted), noticed(weak), bearable(common), weak].find((foes) => foes.length > 0);
  const id = kinds?.[Math.floor(random() * kinds.length)] ?? 0;
  const grown = Math.min(1, (most + 1) / ((isHumanFoe(id) ? ADULT_LEVEL : foeRow(id).level) + 1));
  const foe = createFoe(id, level, random, grown);
  if (grown < 1) foe.name = t(`foe.young.${foeRow(id).kind}`, { name: foe.name });
  return foe;
}

/** Draws any foe of a place that is about as strong as the player, whether common or rare. */
export function drawAnyFoe(place: EncounterPlace, level: number, random: RandomSource): Entity {
  const { danger, weak, common, rare } = rowOf(place);
  const all = [...new Set([...weak, ...common, ...rare])];
  const apart = (foe: number) => Math.abs(levelOf(foe, level) - level - danger);
  const nearest = Math.max(EVEN_MATCH_LEVELS, Math.min(...all.map(apart)));
  const foes = all.filter((foe) => apart(foe) <= nearest);
  return createFoe(foes[Math.floor(random() * foes.length)]!, level, random);
}

/** The master of a place: of a kind that lives there, and above the player's level. */
export function drawMaster(place: EncounterPlace, level: number, random: RandomSource): Entity | null {
  const { master } = rowOf(place);
  const id = master.find((foe) => levelOf(foe, level) >= level) ?? master.at(-1);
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
