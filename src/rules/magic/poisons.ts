/** Poisons from weapons, drinks and stings. Drugs are poisons as well. */

import { playMinutes } from '../../core/clock';
import type { RandomSource } from '../../core/random';
import { t } from '../../text/textManager';
import { restoreMagicka } from '../character/vitals';
import type { Entity } from '../entity';
import { ATTRIBUTES } from '../entity';
import { addEffect } from './activeEffects';
import { durationAt, EFFECTS, effectName, magnitudeAt, subjectOf } from './effects';
import { damageFactor } from './immunities';
import { type KnownSpell, spellOf } from './spells';

/** Ids of the spells that define the effects of each poison, in the order of their numbers. */
const FIRST_POISON_SPELL = 71;
const LAST_POISON_SPELL = 81;

export const POISONS: readonly KnownSpell[] = Array.from(
  { length: LAST_POISON_SPELL - FIRST_POISON_SPELL + 1 },
  (_, number) => spellOf(FIRST_POISON_SPELL + number),
).filter((spell): spell is KnownSpell => spell !== undefined);

/** Poisons an entity; false if it is immune. */
export function inflictPoison(target: Entity, poison: number, random: RandomSource = Math.random): boolean {
  const spell = POISONS[poison];
  const share = damageFactor(target, 'poison', random);
  if (!spell || share === 0) return false;
  for (const effect of spell.effects) {
    const row = EFFECTS[effect.type];
    if (!row) continue;
    const { min, max } = magnitudeAt(effect, 1);
    const points = Math.max(1, Math.round((min + random() * (max - min)) * (row.helps ? 1 : share)));
    const subject = subjectOf(effect);
    const stat = ATTRIBUTES.find((attribute) => attribute === subject);
    if (row.key === 'damage') restoreMagicka(target, -points);
    else {
      addEffect(target, {
        kind: row.key,
        source: `poison:${poison}`,
        name: `${spell.name}: ${effectName(effect, spell.element)}`,
        magnitude: points,
        minutesLeft: durationAt(effect, 1),
        ...(stat ? { stat } : { target: subject }),
      });
    }
  }
  return true;
}

/** Warns a character who would die of poison while resting; null if there is no danger. */
export function poisonWarning({ activeEffects, health }: Entity): string | null {
  let [harm, minutes] = [0, 0];
  for (const { kind, target, ended, magnitude, minutesLeft } of activeEffects) {
    if (ended || kind !== 'continuousDamage' || target !== 'health' || minutesLeft === null) continue;
    harm += magnitude * Math.ceil(minutesLeft);
    minutes = Math.max(minutes, Math.ceil(minutesLeft));
  }
  // On the player's own clock, as in the list of effects.
  return harm < health ? null : t('rest.refusal.poison', { n: playMinutes(minutes) });
}
