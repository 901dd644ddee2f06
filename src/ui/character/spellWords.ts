/** One-line descriptions of spells. */

import { playSeconds } from '../../core/clock';
import type { Entity, SpellEffect, SpellRecord } from '../../rules/entity';
import { chanceAt, durationAt, EFFECTS, effectName, magnitudeAt } from '../../rules/magic/effects';
import { spellPointCost } from '../../rules/magic/spellCost';
import { nameOf } from '../../rules/tableNames';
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
  const row = EFFECTS[effect.type];
  const { min, max } = magnitudeAt(effect, caster.level);
  const minutes = durationAt(effect, caster.level);
  const parts = [
    ...(row?.figures.includes('m') && max > 0 ? [min === max ? String(min) : `${min}–${max}`] : []),
    ...(row?.figures.includes('c') ? [`${chanceAt(effect, caster.level)} %`] : []),
    ...(minutes > 0 ? [lastingText(minutes)] : []),
  ];
  return `${nameOf('effect', effectName(effect, element))}${parts.length > 0 ? `: ${parts.join(', ')}` : ''}`;
}

/** How each figure of an effect grows with the caster's level. */
export function growthLines(effect: SpellEffect): string[] {
  const { durationBase: length = 0, chanceBase: chance, magnitudeMax: most = 0 } = effect;
  return [
    ...(length + (effect.durationPlus ?? 0) > 0
      ? [
          t('spellbook.effect.duration', {
            base: playSeconds(length),
            plus: playSeconds(effect.durationPlus ?? 0),
            per: effect.durationPer ?? 1,
          }),
        ]
      : []),
    ...(chance === undefined
      ? []
      : [
          t('spellbook.effect.chance', {
            base: chance,
            plus: effect.chancePlus ?? 0,
            per: effect.chancePer ?? 1,
          }),
        ]),
    ...(most > 0
      ? [
          t('spellbook.effect.magnitude', {
            baseMin: effect.magnitudeMin ?? 0,
            baseMax: most,
            plusMin: effect.magnitudePlusMin ?? 0,
            plusMax: effect.magnitudePlusMax ?? 0,
            per: effect.magnitudePer ?? 1,
          }),
        ]
      : []),
  ];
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
