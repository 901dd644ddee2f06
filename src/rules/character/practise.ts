/** Skills rise by use, and levels by skills. */

import { type Entity, SKILLS, type Skill } from '../entity';
import { countRise } from './levelling';
import { skillCeiling, usesNeeded } from './skills';

/** Raises a skill by a point, for use, a trainer or a book; false at its ceiling. */
export function raiseSkill(entity: Entity, skill: Skill): boolean {
  if (entity.skills[skill] >= skillCeiling(entity, skill)) return false;
  entity.skills[skill] += 1;
  entity.risen = [...(entity.risen ?? []), skill];
  countRise(entity, skill);
  return true;
}

/** Counts uses of a skill; true if it rose. Only the player's skills rise. */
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

/** Fraction of the practice towards a skill's next point that is left after a day in a cell. */
const LEFT_PER_DAY = 0.8;

/** The character does nothing for some days, and gets out of practice. Returns the skills that lose most. */
export function getOutOfPractice(entity: Entity, days: number, named = 3): readonly Skill[] {
  const used = SKILLS.filter((skill) => (entity.skillUses[skill] ?? 0) >= 1);
  const share = (skill: Skill) => entity.skillUses[skill]! / usesNeeded(entity, skill);
  const most = used.toSorted((a, b) => share(b) - share(a)).slice(0, named);
  for (const skill of used)
    entity.skillUses[skill] = Math.floor(entity.skillUses[skill]! * LEFT_PER_DAY ** days);
  return most;
}

/** Returns the skills that rose since the last call, and clears the list. */
export function takeRisenSkills(entity: Entity): readonly Skill[] {
  const risen = entity.risen ?? [];
  if (risen.length > 0) entity.risen = [];
  return risen;
}
