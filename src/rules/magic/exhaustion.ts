/** What happens to foes that have lost all their stamina. */

import { isDead } from '../character/vitals';
import type { Entity } from '../entity';
import { addEffect } from './activeEffects';
import { isParalysisImmune } from './immunities';

const SLEEP_MINUTES = 3;

/** A foe without stamina falls asleep, and wakes up rested. Returns whether it has just fallen asleep. */
export function fallsAsleep(foe: Entity): boolean {
  if (foe.isPlayer || foe.fatigue > 0 || isDead(foe)) return false;
  foe.fatigue = foe.maxFatigue;
  if (isParalysisImmune(foe)) return false;
  addEffect(foe, {
    kind: 'paralyze',
    source: 'exhaustion',
    name: 'Sleep',
    magnitude: 0,
    minutesLeft: SLEEP_MINUTES,
  });
  return true;
}
