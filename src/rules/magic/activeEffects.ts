/**
 * The one list of everything that works on an entity for a time, and how time passes over it.
 * Spells, potions, worn things, illnesses and blessings all end up here, each with its source.
 */

import { heal, hurt, refreshMaxima, restoreFatigue, restoreMagicka, weaken } from '../character/vitals';
import type { ActiveEffect, Entity } from '../entity';

/** Lays an effect on an entity. The same effect from the same source is renewed, not doubled. */
export function addEffect(entity: Entity, effect: ActiveEffect): void {
  const same = entity.activeEffects.find(
    (other) =>
      other.kind === effect.kind &&
      other.source === effect.source &&
      other.stat === effect.stat &&
      other.target === effect.target &&
      !other.ended,
  );
  if (same) Object.assign(same, effect);
  else entity.activeEffects.push(effect);
  refreshMaxima(entity);
}

/** Ends what matches and answers how many that were. */
export function endEffects(entity: Entity, matches: (effect: ActiveEffect) => boolean): number {
  let ended = 0;
  for (const effect of entity.activeEffects) {
    if (effect.ended || !matches(effect)) continue;
    effect.ended = true;
    ended += 1;
  }
  if (ended > 0) {
    entity.activeEffects = entity.activeEffects.filter((effect) => !effect.ended);
    refreshMaxima(entity);
  }
  return ended;
}

/** Nobody stays calm or charmed under a blow. */
export function rouse(target: Entity): void {
  endEffects(target, ({ kind }) => kind === 'pacify' || kind === 'charm');
}

/** Whoever strikes is seen. */
export function reveal(attacker: Entity): void {
  endEffects(attacker, ({ kind }) => kind === 'invisibility' || kind === 'shadow');
}

/** What an effect does to its bearer on every minute that it lasts. */
function workFor(entity: Entity, effect: ActiveEffect, minutes: number): void {
  const points = effect.magnitude * minutes;
  switch (effect.kind) {
    case 'regenerate':
    case 'Heals':
      heal(entity, points);
      return;
    case 'Draining':
      weaken(entity, points);
      return;
    case 'continuousDamage':
      if (effect.target === 'fatigue') restoreFatigue(entity, -points);
      else if (effect.target === 'magicka') restoreMagicka(entity, -points);
      else hurt(entity, points);
  }
}

/**
 * Lets game minutes pass over an entity's effects, from one moment to a later one. Answers what ran out.
 * Work is done on every full minute of the clock, so short steps and long rests come to the same.
 */
export function passMinutes(entity: Entity, from: number, to: number): ActiveEffect[] {
  if (!(to > from) || entity.activeEffects.length === 0) return [];
  const over: ActiveEffect[] = [];
  for (const effect of entity.activeEffects) {
    if (effect.ended) continue;
    const until = effect.minutesLeft === null ? to : Math.min(to, from + effect.minutesLeft);
    const minutes = Math.floor(until) - Math.floor(from);
    if (minutes > 0) workFor(entity, effect, minutes);
    if (effect.minutesLeft === null) continue;
    effect.minutesLeft -= to - from;
    if (effect.minutesLeft <= 0) over.push(effect);
  }
  if (over.length > 0) endEffects(entity, (effect) => over.includes(effect));
  return over;
}
