/** What every foe is: strength, speed, habits. Animals and monsters keep their level, people grow with the player. */

import foesSource from '../../../data/tables/foes.csv?raw';
import {
  list,
  number,
  oneOf,
  optional,
  type Row,
  readTable,
  type Span,
  span,
  text,
  whole,
} from '../../core/table';
import { taken } from '../character/tolerances';
import type { Entity } from '../entity';

const columns = {
  id: whole,
  name: text,
  level: whole,
  health: span,
  damage: span,
  armour: whole,
  speed: number,
  height: number,
  weight: number,
  kind: oneOf(['undead', 'daedra', 'animal', 'humanoid', 'other']),
  moves: oneOf(['walks', 'flies', 'swims']),
  hands: oneOf(['none', 'doors', 'weapon']),
  material: optional(oneOf(['steel', 'silver', 'mithril'])),
  takes: list(taken),
  spells: list(whole),
  inflicts: optional(text),
  language: optional(text),
  loot: text,
  soul: whole,
};

export type FoeRow = Row<typeof columns>;
export type { Span };

export const FOES: readonly FoeRow[] = readTable('foes', foesSource, columns);

const byId = new Map(FOES.map((foe) => [foe.id, foe]));

export function foeRow(id: number): FoeRow {
  const foe = byId.get(id);
  if (!foe) throw new Error(`[foes] there is no foe ${id}`);
  return foe;
}

/** What an entity counts as: people are humanoid, the player a vampire undead. */
export function foeKind(entity: Entity): FoeRow['kind'] {
  if (entity.racialOverride?.kind === 'vampire' && !entity.racialOverride.ended) return 'undead';
  return entity.isPlayer || entity.race ? 'humanoid' : (byId.get(entity.careerIndex)?.kind ?? 'other');
}
