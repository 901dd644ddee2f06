/** Skills grow by use, and levels by skills. */

import type { Entity, Skill } from '../entity';
import { countRise } from './levelling';
import { skillCeiling, usesNeeded } from './skills';

/** Raises a skill by a point, as use, a trainer or a book does; answers false at its ceiling. */
export function raiseSkill(entity: Entity, skill: Skill): boolean {
  if (entity.skills[skill] >= skillCeiling(entity, skill)) return false;
  entity.skills[skill] += 1;
  entity.risen = [...(entity.risen ?? []), skill];
  countRise(entity, skill);
  return true;
}

/** Counts uses of a skill; answers whether it rose. Only the player learns. */
export function practise(entity: Entity, skill: Skill, uses = 1): boolean {
  if (!entity.isPlayer) return false;
  const total = (entity.skillUses[skill] ?? 0) + uses;
  const needed = usesNeeded(entity, skill);
  if (total < needed) {
    entity.skillUses[skill] = total;
    return false;
  }
  const rose = raiseSkill(entity, skill);
  entity.skillUses[skill] = rose ? total - needed : 0;
  return rose;
}

/** The skills that have risen since this was last asked, for whoever tells the player. */
export function takeRisenSkills(entity: Entity): readonly Skill[] {
  const risen = entity.risen ?? [];
  if (risen.length > 0) entity.risen = [];
  return risen;
}
