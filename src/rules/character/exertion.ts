/** Physical limits and costs: speed, jumps, breath, falls. */

import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { burden } from '../items/weight';
import { switches } from '../switches';
import { attributeOf, isAffected, skillOf } from './attributes';
import { hasAbility } from './careerBits';
import { hurt, restoreFatigue } from './vitals';

const AVERAGE = 50;
/** Below this fraction of the maximum load, a load does not slow the character. */
const LIGHT_LOAD = 0.6;
const SLOWEST_WITH_LOAD = 0.4;

/** Speed factor for a load between 0 and 1. */
const loadedPace = formula(
  'loadedPace',
  (load: number) => 1 - (Math.max(0, load - LIGHT_LOAD) / (1 - LIGHT_LOAD)) * (1 - SLOWEST_WITH_LOAD),
);

function loadFactor(entity: Entity): number {
  const load = burden(entity);
  return load > 1 ? 0 : loadedPace(load);
}

/** Factor on all fatigue costs, for rules that count the load. */
const strain = formula('strain', (_entity: Entity): number => 1);

/** Speed factor: 1 for speed 50 and a light pack, 0 if overloaded or paralysed. */
export function paceOf(
  entity: Entity,
  gait: 'walk' | 'run' | 'swim' = 'walk',
  isTired = entity.fatigue <= 0,
): number {
  if (isAffected(entity, 'paralyze')) return 0;
  const speed = 1 + (attributeOf(entity, 'speed') - AVERAGE) / 250;
  const practice =
    gait === 'run' ? skillOf(entity, 'Running') : gait === 'swim' ? skillOf(entity, 'Swimming') : 0;
  const tired = isTired && gait !== 'walk' ? 0.6 : 1;
  return speed * (1 + practice / 500) * loadFactor(entity) * tired;
}

/** Jump height as a factor of an average character's. */
export function jumpPowerOf(entity: Entity): number {
  const skill = 1 + skillOf(entity, 'Jumping') / 150;
  const gift = hasAbility(entity.career, 'Athleticism') ? 1.15 : 1;
  return skill * gift * (isAffected(entity, 'jumping') ? 4 : 1) * Math.max(0.3, loadFactor(entity));
}

/** Fatigue cost: per second, per jump or per blow. */
const COST = { run: 0.35, swim: 0.3, climb: 0.5, jump: 1, swing: 0.8, heavySwing: 1.6 } as const;
export type Exertion = keyof typeof COST;

/** Fraction of the fatigue of running that 100 points of the skill save. */
const PRACTICE_SAVES = 0.5;

/** Takes the fatigue of an exertion. Returns true if it has exhausted the entity just now. */
export function exert(entity: Entity, deed: Exertion, times = 1): boolean {
  const ease = hasAbility(entity.career, 'Athleticism') ? 0.6 : 1;
  const practice = deed === 'run' ? Math.min(1, skillOf(entity, 'Running') / 100) : 0;
  const before = entity.fatigue;
  restoreFatigue(entity, -COST[deed] * times * ease * (1 - practice * PRACTICE_SAVES) * strain(entity));
  return before > 0 && entity.fatigue <= 0;
}

/** Metres that are safe for everybody, and health lost per metre beyond. */
const SAFE_FALL_M = 4;
const DAMAGE_PER_METRE = 4;

/** Applies the damage of a fall. Returns the health lost. */
export function applyFall(entity: Entity, metres: number, intoWater = false): number {
  if (intoWater || isAffected(entity, 'slowfall') || isAffected(entity, 'levitate')) return 0;
  const safe = SAFE_FALL_M + skillOf(entity, 'Jumping') / 25;
  const harm = Math.max(0, Math.round((metres - safe) * DAMAGE_PER_METRE));
  hurt(entity, harm);
  return harm;
}

/** Ways of moving that magic makes possible. */
interface MagicMovement {
  readonly levitates: boolean;
  readonly walksOnWater: boolean;
  readonly clings: boolean;
}
export const magicMovementOf = (entity: Entity): MagicMovement => ({
  levitates: isAffected(entity, 'levitate'),
  walksOnWater: isAffected(entity, 'waterWalking'),
  clings: isAffected(entity, 'climbing'),
});

/** Seconds that a character can hold its breath; infinite if it can breathe water. */
export function breathSeconds(entity: Entity): number {
  const isAtHome = entity.race === 'argonian' && switches.gills;
  if (isAtHome || isAffected(entity, 'waterBreathing')) return Number.POSITIVE_INFINITY;
  const lungs = entity.race === 'argonian' ? 3 : 1;
  return (20 + attributeOf(entity, 'endurance') * 0.4 + skillOf(entity, 'Swimming') * 0.3) * lungs;
}
