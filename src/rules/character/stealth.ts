/** How well a character is hidden from sight and hearing. */

import type { Entity } from '../entity';
import { attributeOf, isAffected, skillOf, totalOf } from './attributes';
import { hasAbility } from './careerBits';

export interface Showing {
  readonly gait: 'still' | 'sneak' | 'walk' | 'run';
  readonly crouching?: boolean;
  /** Light on the body, from 0 (dark) to 1 (daylight). */
  readonly light?: number;
}

const NOISE = { still: 0.2, sneak: 0.45, walk: 1, run: 1.7 } as const;

const practised = (entity: Entity) =>
  1 - Math.min(0.75, (skillOf(entity, 'Stealth') + (attributeOf(entity, 'agility') - 50) / 5) / 130);

/** Factor on the distance at which a foe hears the character. */
export function hearingFactor(entity: Entity, { gait, crouching }: Showing): number {
  return NOISE[gait] * practised(entity) * (crouching ? 0.8 : 1);
}

/** Factor on the distance at which a foe sees the character; 0 if invisible. */
export function visibilityFactor(entity: Entity, { gait, crouching, light = 1 }: Showing): number {
  if (isAffected(entity, 'invisibility')) return 0;
  const hidden =
    1 - Math.min(90, totalOf(entity, 'chameleon') + totalOf(entity, 'shadow') * (1 - light)) / 100;
  const shape = (crouching ? 0.7 : 1) * (gait === 'still' ? 0.8 : 1);
  return (0.25 + 0.75 * light) * shape * hidden * (crouching ? practised(entity) : 1);
}

/** Metres within which a character hears hidden foes; 0 without acute hearing. */
export const foeHearingRange = (entity: Entity): number =>
  hasAbility(entity.career, 'AcuteHearing') ? 25 : 0;
