/** Who is met where: foes that fit the place and that the visitor can bear. */

import encountersSource from '../../../data/tables/encounters.csv?raw';
import { isHumanFoe } from '../../core/codes/foes';
import type { RandomSource } from '../../core/random';
import { list, readTable, text, whole } from '../../core/table';
import { foeRow } from './foeTable';

const ENCOUNTERS = readTable('encounters', encountersSource, {
  key: text,
  name: text,
  danger: whole,
  foes: list(whole),
});

/** A place of the table: a dungeon's type, the open country by its climate, or the streets. */
export type EncounterPlace = number | 'start' | 'wild' | `wild ${number}` | 'night' | 'town' | 'water';

/** Beasts far below the visitor keep out of the way. */
const BENEATH_NOTICE = 12;

/** Levels that the far end of any place is worse than its door. */
const DEEPEST = 2;

const levelOf = (foe: number, visitor: number) => (isHumanFoe(foe) ? visitor : foeRow(foe).level);

/** Draws a foe for a visitor of a level; `depth` from 0 at the door to 1 at the far end makes it worse. */
export function drawFoe(place: EncounterPlace, level: number, random: RandomSource, depth = 0.5): number {
  const row = ENCOUNTERS.find((candidate) => candidate.key === String(place));
  if (!row) throw new Error(`nobody is known to live at "${place}"`);
  const most = level + (row.danger + DEEPEST) * depth;
  const fitting = row.foes.filter((foe) => {
    const its = levelOf(foe, level);
    return its <= Math.max(1, most) && its >= level - BENEATH_NOTICE;
  });
  const weakest = row.foes[0] ?? 0;
  return fitting[Math.floor(random() * fitting.length)] ?? weakest;
}
