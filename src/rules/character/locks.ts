/** Locked doors and chests. Lock values go from 1, a latch, to 20, a vault. */

import type { RandomSource } from '../../core/random';
import { formula } from '../combat/registry';
import type { Entity, SpellEffect } from '../entity';
import { chanceAt, effectType, magnitudeAt } from '../magic/effects';
import { attributeOf, skillOf } from './attributes';
import { practise } from './practise';

/** The highest lock that can be picked; beyond, only its key opens it. */
export const MAX_PICKABLE_LOCK = 20;

const within = (chance: number) => Math.round(Math.max(2, Math.min(95, chance)));

/** Chance in percent to pick a lock. */
export const lockpickingChance = formula('lockpickingChance', (entity: Entity, lock: number): number => {
  if (lock > MAX_PICKABLE_LOCK) return 0;
  const luck = (attributeOf(entity, 'luck') - 50) / 10;
  return within(45 + skillOf(entity, 'Lockpicking') + luck - lock * 5);
});

/** Chance in percent to bash a door open. Everybody around hears it. */
export const bashingChance = formula('bashingChance', (entity: Entity, lock: number): number =>
  lock > MAX_PICKABLE_LOCK ? 0 : within(attributeOf(entity, 'strength') / 2 - lock * 2),
);

/** Percent that each point of a lock takes off the chance of an opening spell. */
const PERCENT_PER_LOCK_POINT = 3;
export const openingChance = (spell: number, lock: number): number =>
  Math.max(0, spell - lock * PERCENT_PER_LOCK_POINT);

export interface DoorLock {
  /** 0 is unlocked. */
  currentLockValue: number;
  /** The Lockpicking skill of the last failed attempt: another one needs a higher skill. */
  failedSkill?: number;
  /** Somebody guards it and decides whether it is opened. */
  watched?: boolean;
}

/** An attempt on a lock: with picks, by a blow, or with a spell that opens or locks it. */
export type LockWork =
  | { readonly by: 'picks' | 'blow' }
  | { readonly by: 'opening'; readonly chance: number }
  | { readonly by: 'locking'; readonly strength: number };

const OPENING = effectType('open');
const LOCKING = effectType('lock');

/** How a spell effect works on a lock; null if it does not. */
export function lockWorkOf(effect: SpellEffect, level: number): LockWork | null {
  if (effect.type === OPENING) return { by: 'opening', chance: chanceAt(effect, level) };
  return effect.type === LOCKING ? { by: 'locking', strength: magnitudeAt(effect, level).max } : null;
}

/** Whether an entity has failed to pick this lock and its skill has not risen since. */
export const needsMoreSkill = (entity: Entity, { failedSkill = -1 }: DoorLock): boolean =>
  skillOf(entity, 'Lockpicking') <= failedSkill;

/** Chance in percent that an attempt opens a lock. */
export function chanceAgainst(entity: Entity, lock: DoorLock, work: LockWork): number {
  const { currentLockValue } = lock;
  if (work.by === 'blow') return bashingChance(entity, currentLockValue);
  if (work.by === 'opening') return openingChance(work.chance, currentLockValue);
  return work.by === 'picks' && !needsMoreSkill(entity, lock)
    ? lockpickingChance(entity, currentLockValue)
    : 0;
}

/** Makes one attempt on a lock. Returns whether it is open now. */
export function workLock(
  entity: Entity,
  lock: DoorLock,
  work: LockWork,
  random: RandomSource = Math.random,
): boolean {
  if (work.by === 'locking') {
    lock.currentLockValue = Math.max(lock.currentLockValue, Math.min(MAX_PICKABLE_LOCK, work.strength));
    delete lock.failedSkill;
    return false;
  }
  const chance = chanceAgainst(entity, lock, work);
  const tries = work.by === 'picks' && chance > 0;
  if (tries) practise(entity, 'Lockpicking');
  const opens = random() * 100 < chance;
  if (opens) {
    lock.currentLockValue = 0;
    delete lock.failedSkill;
  } else if (tries) lock.failedSkill = skillOf(entity, 'Lockpicking');
  return opens;
}
