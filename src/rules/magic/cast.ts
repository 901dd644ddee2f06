/** Casting spells: costs, resistance, and the effects on a target. */

import type { RandomSource } from '../../core/random';
import { isAffected, totalOf } from '../character/attributes';
import { hasAbility } from '../character/careerBits';
import { practise } from '../character/practise';
import { gatherConflux, specialisationBonusPct } from '../character/specialisations';
import { heal, hurt, isDead, restoreFatigue, restoreMagicka } from '../character/vitals';
import {
  type ActiveEffect,
  ATTRIBUTES,
  type Attribute,
  type Entity,
  RANGE,
  type SpellEffect,
  type SpellRecord,
} from '../entity';
import { foeKind, foeRow } from '../foes/foeTable';
import { addEffect, endCalm, endEffects, reveal } from './activeEffects';
import { hasLostAttributes, restoreAttributes } from './attributeSlots';
import type { EffectKey } from './effectKeys';
import {
  chanceAt,
  durationAt,
  EFFECTS,
  type EffectRow,
  ELEMENTS,
  effectName,
  magnitudeAt,
  type Pool,
  subjectOf,
} from './effects';
import { damageFactor, isParalysisImmune, toleranceFactor } from './immunities';
import { spellPointCost } from './spellCost';

export type CastRefusal = 'silenced' | 'held' | 'tooCostly';

/** Why an entity cannot cast a spell now; null if it can. */
export function castRefusal(caster: Entity, spell: SpellRecord): CastRefusal | null {
  if (isAffected(caster, 'paralyze')) return 'held';
  if (isAffected(caster, 'silence')) return 'silenced';
  return spellPointCost(caster, spell) > caster.magicka ? 'tooCostly' : null;
}

/** Takes the spell points and trains the schools. The caller finds the targets: see `applySpell`. */
export function payForSpell(caster: Entity, spell: SpellRecord, now = 0): CastRefusal | null {
  const refusal = castRefusal(caster, spell);
  if (refusal) return refusal;
  restoreMagicka(caster, -spellPointCost(caster, spell));
  gatherConflux(caster, spell.element, now);
  for (const school of new Set(spell.effects.map((effect) => EFFECTS[effect.type]?.school))) {
    if (school) practise(caster, school);
  }
  return null;
}

export interface SpellHit {
  readonly effect: SpellEffect;
  /** "Fortify Strength". */
  readonly name: string;
  /** Points of the effect. For effects that the caller has to carry out: the chance. */
  readonly magnitude: number;
  readonly outcome: 'took' | 'resisted' | 'immune' | 'failed' | 'needless';
}

export interface SpellOutcome {
  /** The whole spell was absorbed, reflected at its caster, or resisted. */
  readonly kept?: 'absorbed' | 'reflected' | 'resisted';
  readonly hits: readonly SpellHit[];
  readonly killed: boolean;
}

const percent = (random: RandomSource, chance: number) => random() * 100 < chance;

function drain(target: Entity, pool: string, points: number): void {
  if (pool === 'fatigue') restoreFatigue(target, -points);
  else if (pool === 'magicka') restoreMagicka(target, -points);
  else hurt(target, points);
}

function give(entity: Entity, pool: string, points: number): void {
  if (pool === 'fatigue') restoreFatigue(entity, points);
  else if (pool === 'magicka') restoreMagicka(entity, points);
  else heal(entity, points);
}

type Matches = (effect: ActiveEffect) => boolean;

/** What cures of an ailment end. Weakness is no effect of its own: see `restoreAttributes`. */
const AILMENTS: Readonly<Record<string, Matches>> = {
  paralysis: ({ kind }) => kind === 'paralyze',
  poison: ({ source }) => source.startsWith('poison:'),
  disease: ({ kind }) => kind === 'disease',
};
const isOfSpell: Matches = ({ source }) => source.startsWith('spell:');

function cure(target: Entity, ailment: string): void {
  const matches = AILMENTS[ailment];
  if (matches) endEffects(target, matches);
  else restoreAttributes(target);
}

const MAXIMA = { health: 'maxHealth', fatigue: 'maxFatigue', magicka: 'maxMagicka' } as const;

/** Whether an effect would change nothing, for example without an illness or magic that it could end. */
function isNeedless(target: Entity, effect: SpellEffect): boolean {
  const has = (matches: Matches) => target.activeEffects.some((active) => !active.ended && matches(active));
  const subject = subjectOf(effect);
  switch (EFFECTS[effect.type]?.key) {
    case 'heal':
      return target[subject as Pool] >= target[MAXIMA[subject as Pool]];
    case 'cure':
      return !(AILMENTS[subject] ? has(AILMENTS[subject]) : hasLostAttributes(target));
    case 'dispel':
      return !has(isOfSpell);
    case 'damage':
    case 'leech':
    case 'continuousDamage':
      return subject !== 'health' && target[subject as Pool] <= 0;
    case 'silence':
      return !target.isPlayer && target.spells.length === 0;
    case 'soulTrap':
      return !target.isPlayer && foeRow(target.careerIndex).soul === 0;
    default:
      return false;
  }
}

/** The effects of a spell on its caster, if none of them would change anything; otherwise null. */
export function needlessOn(caster: Entity, { rangeType, effects }: SpellRecord): readonly SpellHit[] | null {
  if (rangeType !== RANGE.self || !effects.every((effect) => isNeedless(caster, effect))) return null;
  return effects.map((effect) => ({ effect, name: effectName(effect), magnitude: 0, outcome: 'needless' }));
}

interface Reach {
  readonly caster: Entity;
  readonly target: Entity;
  readonly name: string;
  readonly row: EffectRow;
  readonly subject: string;
  readonly points: number;
  readonly minutes: number;
  readonly source: string;
}

/** Applies an instant effect; false if the effect lasts. */
function workAtOnce({ caster, target, row, subject, points }: Reach): boolean {
  switch (row.key) {
    case 'heal':
      give(target, subject, points);
      return true;
    case 'damage':
      drain(target, subject, points);
      return true;
    case 'leech': {
      const had = target[subject as Pool];
      drain(target, subject, points);
      give(caster, subject, had - target[subject as Pool]);
      return true;
    }
    case 'cure':
      cure(target, subject);
      return true;
    case 'dispel':
      endEffects(target, isOfSpell);
      return true;
    case 'banish':
      hurt(target, target.health);
      return true;
    default:
      // The caller carries it out, from the `SpellHit`.
      return row.flags.includes('world');
  }
}

/**
 * Most game minutes, of five seconds, for which others can stop the player from acting. By its level alone a lich would
 * hold them for half a minute, which nobody survives.
 */
const LONGEST_HOLD: Partial<Record<EffectKey, number>> = { paralyze: 1, silence: 3 };

function addLastingEffect(reach: Reach): void {
  const { caster, target, name, row, subject, points, minutes, source } = reach;
  const stat = ATTRIBUTES.find((attribute) => attribute === subject);
  const laid = (bearer: Entity, kind: EffectKey, on: Attribute | undefined) =>
    addEffect(bearer, {
      kind,
      source,
      name,
      magnitude: points,
      // Effects without a duration, such as calm, last until something else ends them.
      minutesLeft: minutes > 0 ? minutes : null,
      ...(on ? { stat: on } : subject ? { target: subject } : {}),
      ...(caster.isPlayer ? {} : { by: caster.name }),
    });
  laid(target, row.key, stat);
  if (row.key === 'transferAttribute' && caster !== target) laid(caster, 'fortify', stat);
}

function reachWith(
  caster: Entity,
  target: Entity,
  spell: SpellRecord,
  effect: SpellEffect,
  random: RandomSource,
) {
  const row = EFFECTS[effect.type];
  const name = effectName(effect, spell.element);
  const hit = (magnitude: number, outcome: SpellHit['outcome']): SpellHit => ({
    effect,
    name,
    magnitude,
    outcome,
  });
  if (!row) return hit(0, 'failed');
  const subject = subjectOf(effect);
  if (row.on === 'kind' && foeKind(target) !== subject) return hit(0, 'immune');
  // Charm affects humanoids only.
  if (row.key === 'charm' && caster !== target && foeKind(target) !== 'humanoid') return hit(0, 'immune');
  // In a duel, one lucky cut would decide.
  if (row.key === 'banish' && target.isPlayer) return hit(0, 'immune');
  if (isNeedless(target, effect)) return hit(0, 'needless');
  if (row.key === 'paralyze' && isParalysisImmune(target)) return hit(0, 'immune');
  const chance = chanceAt(effect, caster.level);
  if (row.figures.includes('c') && !row.flags.includes('world') && !percent(random, chance)) {
    return hit(0, row.helps ? 'failed' : 'resisted');
  }
  const { min, max } = magnitudeAt(effect, caster.level);
  const rolled = row.figures.includes('m') ? min + Math.floor(random() * (max - min + 1)) : chance;
  const element = ELEMENTS[spell.element] ?? 'magic';
  const share = row.helps || caster === target ? 1 : damageFactor(target, element, random);
  if (share === 0) return hit(0, 'immune');
  const power = row.helps ? 1 : 1 + specialisationBonusPct(caster, target) / 100;
  const points = row.figures.includes('m') ? Math.max(1, Math.round(rolled * share * power)) : rolled;
  const lasts =
    durationAt(effect, caster.level) * (row.key === 'paralyze' || row.key === 'silence' ? share : 1);
  const isHeld = target.isPlayer && caster !== target;
  const borne = row.key === 'paralyze' ? toleranceFactor(target, 'Paralysis') : 1;
  const minutes = Math.min(lasts, (isHeld && LONGEST_HOLD[row.key]) || Infinity) * borne;
  const reach = { caster, target, name, row, subject, points, minutes, source: `spell:${spell.name}` };
  if (row.flags.includes('hurts')) endCalm(target);
  if (!workAtOnce(reach)) addLastingEffect(reach);
  return hit(points, 'took');
}

/** Percent chance to absorb a spell with the class ability. */
const BORN_ABSORPTION = 25;

/** Whether the target's own magic stops a hostile spell. */
function resistSpell(target: Entity, cost: number, random: RandomSource): SpellOutcome['kept'] {
  const thirst = hasAbility(target.career, 'SpellAbsorption') ? BORN_ABSORPTION : 0;
  if (percent(random, totalOf(target, 'spellAbsorption') + thirst)) {
    restoreMagicka(target, cost);
    return 'absorbed';
  }
  if (percent(random, totalOf(target, 'spellReflection'))) return 'reflected';
  return percent(random, totalOf(target, 'spellResistance')) ? 'resisted' : undefined;
}

export const isHostile = (spell: SpellRecord): boolean =>
  spell.effects.some((effect) => EFFECTS[effect.type]?.helps !== true);

/** Whether a spell helps its target. False for spells without a target body, such as opening a lock or teleporting. */
export const isForFriends = (spell: SpellRecord): boolean =>
  !isHostile(spell) && spell.effects.every(({ type }) => !EFFECTS[type]?.flags.includes('world'));

/** Whether a spell wounds or kills. Other hostile spells, such as a charm, are no attack on people. */
export const isHarmful = (spell: SpellRecord): boolean =>
  spell.effects.some(({ type }) => {
    const row = EFFECTS[type];
    return row?.flags.includes('hurts') || row?.key === 'banish';
  });

/** Applies a spell to a target that it has reached. */
export function applySpell(
  caster: Entity,
  target: Entity,
  spell: SpellRecord,
  random: RandomSource = Math.random,
): SpellOutcome {
  const isAttack = caster !== target && isHostile(spell);
  if (isAttack) {
    const kept = resistSpell(target, spellPointCost(caster, spell), random);
    if (kept) reveal(caster);
    if (kept === 'reflected') return { ...applySpell(caster, caster, spell, random), kept };
    if (kept) return { kept, hits: [], killed: false };
  }
  const alive = !isDead(target);
  const hits = spell.effects.map((effect) => reachWith(caster, target, spell, effect, random));
  // Only now, because an attack from invisibility can do more damage.
  if (isAttack) reveal(caster);
  return { hits, killed: alive && isDead(target) };
}

/**
 * Applies a charm spell to its caster if it hit no foe; null if it is no charm. Townspeople are no targets for
 * spells: the charm works on everybody who talks to the caster.
 */
export function charmPeople(caster: Entity, spell: SpellRecord): SpellOutcome | null {
  const effects = spell.effects.filter(({ type }) => EFFECTS[type]?.key === 'charm');
  return effects.length > 0 ? applySpell(caster, caster, { ...spell, effects }) : null;
}
