/** Current values of an entity: its base values and all active effects. */

import type { Attribute, Entity, Skill } from '../entity';
import type { EffectKind } from '../magic/effectKeys';
import { SKILL_CEILING } from './skills';

/** Maximum of an attribute with all effects; only the strength of giants goes higher. */
const ATTRIBUTE_CEILING = 100;
const GIANT_STRENGTH_CEILING = 200;

export function attributeCeiling(entity: Pick<Entity, 'race'>, attribute: Attribute): number {
  return entity.race === 'giant' && attribute === 'strength' ? GIANT_STRENGTH_CEILING : ATTRIBUTE_CEILING;
}

export function attributeOf(entity: Entity, attribute: Attribute): number {
  let value = entity.attributes[attribute];
  for (const effect of entity.activeEffects) {
    if (effect.ended) continue;
    if (effect.statMods) value += effect.statMods[attribute] ?? 0;
    else if (effect.stat !== attribute) continue;
    else if (effect.kind === 'fortify') value += effect.magnitude;
    else if (effect.kind === 'drainAttribute' || effect.kind === 'transferAttribute')
      value -= effect.magnitude;
  }
  // Diseases also take parts of a point.
  return Math.max(0, Math.min(attributeCeiling(entity, attribute), Math.round(value)));
}

export function skillOf(entity: Entity, skill: Skill): number {
  // Points above 100 do not count while Master Skills is off.
  const ceiling = entity.isPlayer && !entity.masterSkills?.on ? SKILL_CEILING : Infinity;
  let value = Math.min(ceiling, entity.skills[skill]);
  for (const effect of entity.activeEffects) {
    if (effect.kind === 'fortifySkill' && effect.target === skill && !effect.ended) value += effect.magnitude;
  }
  return Math.max(0, value);
}

/** Whether an effect of this kind is active: levitate, waterBreathing, silence, paralyze and so on. */
export function isAffected(entity: Entity, kind: EffectKind, target?: string): boolean {
  return entity.activeEffects.some(
    (effect) => effect.kind === kind && !effect.ended && (target === undefined || effect.target === target),
  );
}

/** Sum of all active effects of a kind: a shield's points, extra spell points, protection. */
export function totalOf(entity: Entity, kind: EffectKind, target?: string): number {
  let total = 0;
  for (const effect of entity.activeEffects) {
    if (effect.kind === kind && !effect.ended && (target === undefined || effect.target === target)) {
      total += effect.magnitude;
    }
  }
  return total;
}
