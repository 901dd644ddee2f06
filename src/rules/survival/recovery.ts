/** Recovery by resting. */

import { attributeOf, skillOf } from '../character/attributes';
import { hasAbility } from '../character/careerBits';
import { practise } from '../character/practise';
import { heal, isDead, restoreFatigue, restoreMagicka } from '../character/vitals';
import { healingRateModifier } from '../combat/characterValues';
import type { Entity } from '../entity';

/** Where the character rests. */
export interface RestPlace {
  /** A bed that may be used: a rented room, the player's house, a guild hall. */
  readonly bed?: boolean;
  readonly inTownOutside?: boolean;
}

/** Camping equipment. */
export interface RestTerms {
  readonly bedroll?: boolean;
  readonly tent?: boolean;
  readonly fire?: boolean;
}

/** Whether a rest has the full rate instead of half of it. */
const restsWell = (place?: RestPlace | null, terms?: RestTerms | null): boolean =>
  place?.bed === true || terms?.tent === true || (terms?.bedroll === true && terms.fire === true);

const HALF_RATE = 0.5;
export const restRate = (place?: RestPlace | null, terms?: RestTerms | null): number =>
  restsWell(place, terms) ? 1 : HALF_RATE;

/** Fraction of the maximum that an hour restores: eight hours restore everything. */
const PER_HOUR = 1 / 8;
const MEDICAL_PER_HOUR = 0.05;
const RAPID_HEALING = 2;
/** Meditation restores spell points faster than sleep. */
const MEDITATION = 1.5;
/** Factor on spell points from rest with the StuntedMagicka ability. */
const STUNTED = 0.4;

/** Health that an hour of rest restores at the full rate. */
export function healthPerHour(entity: Entity): number {
  const own = entity.maxHealth * PER_HOUR + skillOf(entity, 'Medical') * MEDICAL_PER_HOUR;
  const rate = own + healingRateModifier(attributeOf(entity, 'endurance'));
  return Math.max(1, rate * (hasAbility(entity.career, 'RapidHealing') ? RAPID_HEALING : 1));
}

/** Rests an hour; `rate` is 1 for a good bed and 0.5 for the ground. */
export function recoverHour(entity: Entity, rate = 1): void {
  if (isDead(entity)) return;
  heal(entity, healthPerHour(entity) * rate);
  restoreFatigue(entity, entity.maxFatigue * PER_HOUR * rate);
  const stunted = hasAbility(entity.career, 'StuntedMagicka') ? STUNTED : 1;
  restoreMagicka(entity, entity.maxMagicka * PER_HOUR * rate * stunted);
  practise(entity, 'Medical');
}

/** Meditates an hour: restores spell points and some fatigue, but no health. */
export function meditateHour(entity: Entity): void {
  const stunted = hasAbility(entity.career, 'StuntedMagicka') ? STUNTED : 1;
  restoreMagicka(entity, entity.maxMagicka * PER_HOUR * MEDITATION * stunted);
  restoreFatigue(entity, entity.maxFatigue * PER_HOUR * 0.5);
}

export const isRested = (entity: Entity): boolean =>
  entity.health >= entity.maxHealth &&
  entity.fatigue >= entity.maxFatigue &&
  entity.magicka >= entity.maxMagicka;

/** A copy of the entity after some hours of undisturbed rest. */
export function restedFor(entity: Entity, hours: number, rate: number): Entity {
  const later = structuredClone(entity);
  for (let hour = 0; hour < hours; hour++) recoverHour(later, rate);
  return later;
}

/** Maximum hours of a rest. */
const MAX_REST_HOURS = 96;

/** Hours until everything is restored. */
export function hoursUntilRested(entity: Entity, rate: number): number {
  const later = structuredClone(entity);
  let hours = 0;
  for (; hours < MAX_REST_HOURS && !isRested(later); hours++) recoverHour(later, rate);
  return hours;
}
