/** Spell point costs. */

import { skillOf, totalOf } from '../character/attributes';
import { type Entity, RANGE, type SpellEffect, type SpellRecord } from '../entity';
import { chanceAt, durationAt, EFFECTS, magnitudeAt } from './effects';
import { spellPowersOf } from './spellPowers';

/** Cost factor of ranged and area spells. */
const RANGE_FACTOR: Readonly<Record<number, number>> = { [RANGE.target]: 1.5, [RANGE.around]: 2 };
/** Cost factor without any skill. Every skill point takes one percentage point off. */
const BEGINNER = 1.3;
const MASTER = 0.3;
const MIN_COST = 2;

const MAX_FOCUS = 30;
const MAX_REDUCTION = 50;

function effectCost(caster: Entity, effect: SpellEffect): number {
  const row = EFFECTS[effect.type];
  if (!row) return 0;
  // An effect without a duration, such as recall, is paid like one that lasts for a minute.
  const minutes = row.figures.includes('d') ? durationAt(effect, caster.level) : 1;
  const { min, max } = magnitudeAt(effect, caster.level);
  const cost =
    minutes * row.minute +
    (row.figures.includes('c') || row.figures.includes('s')
      ? chanceAt(effect, caster.level) * row.percent
      : 0) +
    ((min + max) / 2) * row.point * (row.each ? minutes : 1);
  return cost * Math.max(MASTER, BEGINNER - skillOf(caster, row.school) / 100);
}

export function belongsToSchool(spell: SpellRecord, school: string): boolean {
  return spell.effects.some((effect) => EFFECTS[effect.type]?.school === school);
}

/** The cost after all reductions of the caster, not rounded. */
export function reducedSpellCost(caster: Entity, cost: number, spell?: SpellRecord | null): number {
  if (!caster.isPlayer) return cost;
  let less = Math.min(MAX_FOCUS, totalOf(caster, 'Focus'));
  for (const power of spellPowersOf(caster)) {
    if (power.kind === 'conduit') less += power.less;
    else if (power.kind === 'mastery') {
      const low =
        Number.isFinite(caster.magicka) && caster.maxMagicka > 0 && caster.magicka < caster.maxMagicka / 2;
      less += low ? power.low : power.less;
    } else if (power.kind === 'school' && spell && belongsToSchool(spell, power.school)) less += power.less;
  }
  less = Math.min(MAX_REDUCTION, less);
  return less > 0 ? (cost * (100 - less)) / 100 : cost;
}

/** Spell points that a spell costs. */
export function spellPointCost(caster: Entity, spell: SpellRecord): number {
  if (spell.minimumCastingCost) return MIN_COST;
  const sum = spell.effects.reduce((total, effect) => total + effectCost(caster, effect), 0);
  const cost = sum * (RANGE_FACTOR[spell.rangeType] ?? 1);
  return Math.max(MIN_COST, Math.ceil(reducedSpellCost(caster, cost, spell)));
}
