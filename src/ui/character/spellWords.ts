/** One-line descriptions of spells. */

import { playSeconds } from '../../core/clock';
import type { Entity, SpellEffect, SpellRecord } from '../../rules/entity';
import { chanceAt, durationAt, EFFECTS, effectName, magnitudeAt } from '../../rules/magic/effects';
import { spellPointCost } from '../../rules/magic/spellCost';
import { nameOf } from '../../rules/tableNames';
import { labelled } from '../../text/compose';
import { listText, percentText } from '../../text/textManager';
import { t } from '../words';
import { skillName } from './characterWords';

const LONG_SECONDS = 180;

/** How long an effect of some game minutes lasts on the player's own clock. */
export function lastingText(gameMinutes: number): string {
  const seconds = Math.ceil(playSeconds(gameMinutes));
  return seconds < LONG_SECONDS
    ? t('spells.seconds', { n: seconds })
    : t('spells.minutes', { n: Math.round(seconds / 60) });
}

/** An effect with the figures that it has for this caster. Its name may depend on the spell's element. */
export function effectLine(caster: Entity, effect: SpellEffect, element?: number): string {
  const { figures = '', each = false } = EFFECTS[effect.type] ?? {};
  const { min, max } = magnitudeAt(effect, caster.level);
  const minutes = durationAt(effect, caster.level);
  const points = min === max ? String(min) : `${min}–${max}`;
  const parts = [
    ...(figures.includes('m') && max > 0
      ? [each ? t('spells.each', { points, n: playSeconds(1) }) : points]
      : []),
    ...(/[cs]/.test(figures) ? [percentText(chanceAt(effect, caster.level) / 100)] : []),
    ...(minutes > 0 ? [lastingText(minutes)] : []),
  ];
  const name = nameOf('effect', effectName(effect, element));
  return parts.length > 0 ? labelled(name, listText(parts)) : name;
}

/** How the figures of an effect grow with the caster's level. */
export function growthLines(effect: SpellEffect): string[] {
  const lines: string[] = [];
  const { durationPlus = 0, chancePlus = 0, magnitudePlusMin = 0, magnitudePlusMax = 0 } = effect;
  if (durationPlus > 0) {
    const args = { base: playSeconds(effect.durationBase ?? 0), plus: playSeconds(durationPlus) };
    lines.push(t('spellbook.effect.duration', { ...args, per: effect.durationPer ?? 1 }));
  }
  if (chancePlus > 0) {
    const args = { base: effect.chanceBase ?? 0, plus: chancePlus, per: effect.chancePer ?? 1 };
    lines.push(t('spellbook.effect.chance', args));
  }
  if (magnitudePlusMax > 0) {
    const { magnitudeMin: baseMin = 0, magnitudeMax: baseMax = 0, magnitudePer: per = 1 } = effect;
    const plus = { plusMin: magnitudePlusMin, plusMax: magnitudePlusMax };
    lines.push(t('spellbook.effect.magnitude', { baseMin, baseMax, ...plus, per }));
  }
  return lines;
}

/** For a spell on sale: school, target, effects and casting cost. */
export function spellLine(caster: Entity, spell: SpellRecord): string {
  const school = EFFECTS[spell.effects[0]?.type ?? -1]?.school;
  return [
    ...(school ? [skillName(school)] : []),
    t(`spells.range.${spell.rangeType}`),
    ...spell.effects.map((effect) => effectLine(caster, effect, spell.element)),
    t('spells.cost', { points: spellPointCost(caster, spell) }),
  ].join(' · ');
}
