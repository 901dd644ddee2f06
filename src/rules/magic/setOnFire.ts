/** Non-magical fire: burns an entity for some minutes, unless it is immune. */

import type { RandomSource } from '../../core/random';
import type { Entity } from '../entity';
import { addEffect } from './activeEffects';
import { damageFactor } from './immunities';

/** `most` is the maximum health lost per minute. */
export function setOnFire(entity: Entity, minutes: number, random: RandomSource, most = 4): void {
  const harm = Math.round((1 + random() * (most - 1)) * damageFactor(entity, 'fire', random));
  if (harm <= 0) return;
  addEffect(entity, {
    kind: 'continuousDamage',
    source: 'flames',
    name: 'Burning',
    magnitude: harm,
    minutesLeft: minutes,
    target: 'health',
  });
}
