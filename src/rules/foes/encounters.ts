/** Who is met where: foes that belong to the place, as strong as the visitor can bear, and the one that rules it. */

import encountersSource from '../../../data/tables/encounters.csv?raw';
import type { LocationRecord } from '../../assets/records';
import { isHumanFoe } from '../../core/codes/foes';
import type { RandomSource } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { raise } from './captains';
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

/** A place of the table: a dungeon's type, the open country by its climate, or the streets. */
export type EncounterPlace =
  number | 'start' | 'flooded' | 'wild' | `wild ${number}` | 'night' | 'town' | 'water';

/** Beasts far below the visitor keep out of the way. */
const BENEATH_NOTICE = 12;
/** Levels that the far end of any place is worse than its door. */
const DEEPEST = 2;
/** Of so many that are met one is of a common kind, and one of a rare one: fewer at the door, more in the depth. */
const COMMON = { least: 0.45, more: 0.25 } as const;
const RARE = { least: 0.03, more: 0.12 } as const;
/** Levels between those who are a match for each other. */
const ABOUT_AS_STRONG = 3;
/** People grow with the visitor; below this level they are still learning to fight. */
const GROWN_UP = 5;
/** Armed people are hard on whoever has just begun; from this level on the great story sends one among them. */
const BLOODED = 3;

const levelOf = (foe: number, visitor: number) => (isHumanFoe(foe) ? visitor : foeRow(foe).level);

function rowOf(place: EncounterPlace): (typeof ENCOUNTERS)[number] {
  const row = ENCOUNTERS.find(({ key }) => key === String(place));
  if (!row) throw new Error(`nobody is known to live at "${place}"`);
  return row;
}

/** Levels by which the foes of a place are above its visitor. */
export const dangerOf = (place: EncounterPlace): number => rowOf(place).danger;

/** Somebody for a visitor of a level to meet; `depth` from 0 at the door to 1 at the far end makes it worse. */
export function meetFoe(place: EncounterPlace, level: number, random: RandomSource, depth = 0.5): Entity {
  const { danger, weak, common, rare } = rowOf(place);
  const most = Math.max(1, level + (danger + DEEPEST) * depth);
  const noticed = (foes: readonly number[]) =>
    foes.filter((foe) => levelOf(foe, level) >= level - BENEATH_NOTICE);
  const bearable = (foes: readonly number[]) => noticed(foes).filter((foe) => levelOf(foe, level) <= most);
  const chance = random() - RARE.least - RARE.more * depth;
  const wanted = chance < 0 ? rare : chance < COMMON.least + COMMON.more * depth ? common : [];
  // Whoever has outgrown the weak ones meets the common kind; a beginner meets the young of the weak.
  const kinds = [bearable(wanted), noticed(weak), bearable(common), weak].find((foes) => foes.length > 0);
  const id = kinds?.[Math.floor(random() * kinds.length)] ?? 0;
  const grown = Math.min(1, (most + 1) / ((isHumanFoe(id) ? GROWN_UP : foeRow(id).level) + 1));
  const foe = createFoe(id, level, random, grown);
  if (grown < 1) foe.name = t(`foe.young.${foeRow(id).kind}`, { name: foe.name });
  return foe;
}

/** Anybody who can live in a place, whether common or rare there, if about as strong as the visitor. */
export function meetAnybody(place: EncounterPlace, level: number, random: RandomSource): Entity {
  const { danger, weak, common, rare } = rowOf(place);
  const all = [...new Set([...weak, ...common, ...rare])];
  const apart = (foe: number) => Math.abs(levelOf(foe, level) - level - danger);
  const nearest = Math.max(ABOUT_AS_STRONG, Math.min(...all.map(apart)));
  const foes = all.filter((foe) => apart(foe) <= nearest);
  return createFoe(foes[Math.floor(random() * foes.length)]!, level, random);
}

/** Whoever rules a place: of its own kind and above its visitor, whatever the visitor's level. */
export function meetMaster(place: EncounterPlace, level: number, random: RandomSource): Entity | null {
  const { master } = rowOf(place);
  const id = master.find((foe) => levelOf(foe, level) >= level) ?? master.at(-1);
  if (id === undefined) return null;
  const grown = isHumanFoe(id) ? 1 : (level + 1) / foeRow(id).level;
  return raise(createFoe(id, level + 1, random, grown), 'captain');
}

/** Whose dungeon it is; where a new life begins, the first foes are those that one can beat. */
export function placeUnder({ mapTableData, dungeon }: LocationRecord): EncounterPlace {
  if (dungeon?.blocks.length === 1) return 'start';
  // Water over the floors leaves them to whatever swims.
  return (dungeon?.waterLevel ?? 0) > 0 ? 'flooded' : (mapTableData.dungeonType ?? 'start');
}

export type Threat = 'calm' | 'grim' | 'deadly';

/** What one is told at the door, before one goes in. */
export function threatOf(place: EncounterPlace, level: number): Threat {
  const { danger, common } = rowOf(place);
  const armed = level < BLOODED && common.some(isHumanFoe) ? 1 : 0;
  return (['calm', 'grim', 'deadly'] as const)[Math.min(2, danger + armed)]!;
}
