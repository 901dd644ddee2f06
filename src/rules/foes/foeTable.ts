/** Base values of every foe. Animals and monsters have a fixed level, humans get about the player's. */

import foesSource from '../../../data/tables/foes.csv?raw';
import { FOE, isHumanFoe } from '../../core/codes/foes';
import { foeVoice } from '../../core/codes/sounds';
import {
  type Cell,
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

/** The id must be in FOE, because sprites and sounds are made for those. */
const foeId: Cell<number> = (cell) => {
  const id = whole(cell);
  if (!Object.values<number>(FOE).includes(id)) throw new Error(`${id} has no name in core/codes/foes`);
  return id;
};

/** Metals without which some foes cannot be hurt, from the weakest. */
export const NEEDED_METALS = ['steel', 'silver', 'mithril'] as const;

const columns = {
  id: foeId,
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
  wields: optional(text),
  material: optional(oneOf(NEEDED_METALS)),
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

/** Growth with which a creature of this kind reaches a level; 1 if it is above it, and for people. */
export function growthTo(id: number, level: number): number {
  const own = foeRow(id).level;
  return own === 0 ? 1 : Math.max(1, level / own);
}

/** Damage of an average creature: a base, and an amount per level. */
const [BASE_DAMAGE, DAMAGE_PER_LEVEL] = [2, 0.75];

/**
 * Damage factor of a foe that is weaker or stronger than its kind. A grown spider hits like other creatures of its new
 * level, which is less than its growth in health.
 */
export function grownForce({ grown = 1, careerIndex }: Pick<Entity, 'grown' | 'careerIndex'>): number {
  const level = byId.get(careerIndex)?.level ?? 0;
  if (grown <= 1 || level === 0) return grown;
  const damageAt = (at: number) => BASE_DAMAGE + DAMAGE_PER_LEVEL * at;
  return damageAt(level * grown) / damageAt(level);
}

/** The foe that a sound belongs to; undefined for all other sounds. */
export const foeOfVoice = (sound: number): FoeRow | undefined =>
  sound >= foeVoice(0, 0) && sound % 10 <= 2
    ? byId.get(Math.floor((sound - foeVoice(0, 0)) / 10))
    : undefined;

/** Kind of an entity: people are humanoid, and a vampire player is undead. */
export function foeKind(entity: Entity): FoeRow['kind'] {
  if (entity.racialOverride?.kind === 'vampire' && !entity.racialOverride.ended) return 'undead';
  return entity.isPlayer || entity.race ? 'humanoid' : (byId.get(entity.careerIndex)?.kind ?? 'other');
}

/** People count like creatures of this level, whatever their own. */
const PERSON_MIGHT = 6;
/** A captain counts like a creature ten levels above its kind. */
const MIGHT_PER_RANK = 5;

/** How great a foe is, for its loot: by its kind and rank only, so it never follows the player's level. */
export function mightOf({ careerIndex, grown = 1, rank = 0 }: Entity): number {
  const kind = isHumanFoe(careerIndex) ? PERSON_MIGHT : foeRow(careerIndex).level;
  return kind * Math.min(1, grown) + rank * MIGHT_PER_RANK;
}
