/**
 * Active effects on an entity, and the passing of time over them. Spells, potions, worn items, diseases and
 * blessings all use this list, each with its source.
 */

import { heal, hurt, refreshMaxima, restoreFatigue, restoreMagicka, weaken } from '../character/vitals';
import type { ActiveEffect, Entity } from '../entity';
import { EFFECTS } from './effects';

/** Adds an effect. The same effect from the same source is replaced instead of doubled. */
export function addEffect(entity: Entity, effect: ActiveEffect): void {
  const place = entity.activeEffects.findIndex(
    (other) =>
      other.kind === effect.kind &&
      other.source === effect.source &&
      other.stat === effect.stat &&
      other.target === effect.target &&
      // Each soul trap works for its own caster.
      (other.kind !== 'soulTrap' || other.by === effect.by) &&
      !other.ended,
  );
  if (place >= 0) entity.activeEffects[place] = effect;
  else entity.activeEffects.push(effect);
  refreshMaxima(entity);
}

/** Ends all matching effects. Returns their number. */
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

/** Whether the player can end an effect at will: that of their own spell or drink, but not what a drug costs them. */
export const endsAtWill = ({ kind, source, by, minutesLeft }: ActiveEffect): boolean =>
  !by &&
  minutesLeft !== null &&
  source.startsWith('spell:') &&
  EFFECTS.some(({ key, flags }) => key === kind && !flags.includes('hurts'));

/** Ends what would go on taking health. Call when a character is saved from death. */
export function endLastingDamage(entity: Entity): void {
  endEffects(entity, ({ kind, target }) => kind === 'continuousDamage' && target === 'health');
}

/** A blow ends calm and charm effects. */
export function endCalm(target: Entity): void {
  endEffects(target, ({ kind }) => EFFECTS.some(({ key, flags }) => key === kind && flags.includes('calms')));
}

/** Attacking ends invisibility and shadow. */
export function reveal(attacker: Entity): void {
  endEffects(attacker, ({ kind }) => kind === 'invisibility' || kind === 'shadow');
}

/** Applies what an effect does each minute. */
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
 * Passes game time over an entity's effects. Returns those that ran out.
 * Recurring effects are applied on each full minute of the clock, so that many short steps give the same
 * result as a long one.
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
