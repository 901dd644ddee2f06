/** What an hour of rest gives back. */

import { skillOf } from '../character/attributes';
import { hasAbility } from '../character/careerBits';
import { practise } from '../character/practise';
import { heal, isDead, restoreFatigue, restoreMagicka } from '../character/vitals';
import { healingRateModifier } from '../combat/characterValues';
import type { Entity } from '../entity';

/** Where one lies down. */
export interface RestPlace {
  /** A bed that one may use: a rented room, one's own house, a guild's dormitory. */
  readonly bed?: boolean;
  readonly inTownOutside?: boolean;
}

/** What one has to lie on. */
export interface RestTerms {
  readonly bedroll?: boolean;
  readonly tent?: boolean;
  readonly fire?: boolean;
}

/** Whether a rest gives back everything that it can, or half of it. */
const restsWell = (place?: RestPlace | null, terms?: RestTerms | null): boolean =>
  place?.bed === true || terms?.tent === true || (terms?.bedroll === true && terms.fire === true);

const HALF_RATE = 0.5;
export const restRate = (place?: RestPlace | null, terms?: RestTerms | null): number =>
  restsWell(place, terms) ? 1 : HALF_RATE;

/** Part of the whole that an hour gives back; a night of eight hours makes one new. */
const PER_HOUR = 1 / 8;
const MEDICAL_PER_HOUR = 0.05;
const RAPID_HEALING = 2;
/** A clear mind fills faster than a sleeping one. */
const MEDITATION = 1.5;
/** Part of the spell points that a stunted talent draws from sleep. */
const STUNTED = 0.4;

/** Health that an hour of rest gives, at the full rate. */
export function healthPerHour(entity: Entity): number {
  const own = entity.maxHealth * PER_HOUR + skillOf(entity, 'Medical') * MEDICAL_PER_HOUR;
  const rate = own + healingRateModifier(entity.attributes.endurance);
  return Math.max(1, rate * (hasAbility(entity.career, 'RapidHealing') ? RAPID_HEALING : 1));
}

/** Lets an entity rest for an hour; `rate` is 1 for a good bed, 0.5 for the ground. */
export function recoverHour(entity: Entity, rate = 1): void {
  if (isDead(entity)) return;
  heal(entity, healthPerHour(entity) * rate);
  restoreFatigue(entity, entity.maxFatigue * PER_HOUR * rate);
  const stunted = hasAbility(entity.career, 'StuntedMagicka') ? STUNTED : 1;
  restoreMagicka(entity, entity.maxMagicka * PER_HOUR * rate * stunted);
  practise(entity, 'Medical');
}

/** An hour of sitting still with open eyes: it gathers magic, and closes no wounds. */
export function meditateHour(entity: Entity): void {
  const stunted = hasAbility(entity.career, 'StuntedMagicka') ? STUNTED : 1;
  restoreMagicka(entity, entity.maxMagicka * PER_HOUR * MEDITATION * stunted);
  restoreFatigue(entity, entity.maxFatigue * PER_HOUR * 0.5);
}

export const isRested = (entity: Entity): boolean =>
  entity.health >= entity.maxHealth &&
  entity.fatigue >= entity.maxFatigue &&
  entity.magicka >= entity.maxMagicka;

/** What an entity will be like after so many hours of rest, if nothing disturbs it. */
export function restedFor(entity: Entity, hours: number, rate: number): Entity {
  const later = structuredClone(entity);
  for (let hour = 0; hour < hours; hour++) recoverHour(later, rate);
  return later;
}

/** Nobody lies down for longer. */
const LONGEST_REST = 96;

/** Hours until a rest has made an entity well. */
export function hoursUntilRested(entity: Entity, rate: number): number {
  const later = structuredClone(entity);
  let hours = 0;
  for (; hours < LONGEST_REST && !isRested(later); hours++) recoverHour(later, rate);
  return hours;
}
