/** Non-magical fire: burns an entity for some minutes, unless it is immune. */

import type { RandomSource } from '../../core/random';
import type { Entity } from '../entity';
import { addEffect } from './activeEffects';
import { shareThatHurts } from './immunities';

/** Maximum health lost per minute. */
const MOST_HARM = 4;

export function setOnFire(entity: Entity, minutes: number, random: RandomSource): void {
  const harm = Math.round((1 + random() * (MOST_HARM - 1)) * shareThatHurts(entity, 'fire', random));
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
