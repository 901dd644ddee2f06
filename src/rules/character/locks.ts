/** Doors and chests that do not want to be opened. Locks go from 1, a latch, to 20, a vault. */

import type { RandomSource } from '../../core/random';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { attributeOf, skillOf } from './attributes';
import { practise } from './practise';

/** No pick opens a lock beyond this; it wants its key. */
export const MAGICALLY_HELD = 20;

const within = (chance: number) => Math.round(Math.max(2, Math.min(95, chance)));

/** Chance in percent to pick a lock. */
export const lockpickingChance = formula('lockpickingChance', (entity: Entity, lock: number): number => {
  if (lock > MAGICALLY_HELD) return 0;
  const luck = (attributeOf(entity, 'luck') - 50) / 10;
  return within(45 + skillOf(entity, 'Lockpicking') + luck - lock * 5);
});

/** Chance in percent to break a door open; everybody around hears it. */
export const bashingChance = formula('bashingChance', (entity: Entity, lock: number): number =>
  lock > MAGICALLY_HELD ? 0 : within(attributeOf(entity, 'strength') / 2 - lock * 2),
);

/** Tries a lock once; answers whether it opened. */
export function pickLock(entity: Entity, lock: number, random: RandomSource = Math.random): boolean {
  practise(entity, 'Lockpicking');
  return random() * 100 < lockpickingChance(entity, lock);
}

export function bashDoor(entity: Entity, lock: number, random: RandomSource = Math.random): boolean {
  return random() * 100 < bashingChance(entity, lock);
}
