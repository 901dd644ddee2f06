/** Skills past 100: a few may be mastered, each for good, so many in every group of the class. */

import type { Entity, Skill } from '../entity';
import { isMastered, SKILL_CEILING, skillTier } from './skills';

export interface SkillGroup {
  /** As in "one primary mastery". */
  readonly name: string;
  /** As a heading. */
  readonly label: string;
  readonly most: number;
}

const GROUPS = {
  primary: { name: 'primary', label: 'Primary', most: 3 },
  major: { name: 'major', label: 'Major', most: 2 },
  minor: { name: 'minor', label: 'Minor', most: 2 },
  misc: { name: 'other', label: 'Other', most: 1 },
} as const satisfies Record<string, SkillGroup>;

export function skillGroup(character: Entity, skill: Skill): SkillGroup {
  return GROUPS[skillTier(character, skill)];
}

export function masteriesLeft(character: Entity, skill: Skill): number {
  const tier = skillTier(character, skill);
  const used = (character.masterSkills?.mastered ?? []).filter(
    (other) => skillTier(character, other) === tier,
  );
  return Math.max(0, GROUPS[tier].most - used.length);
}

/** Turns the option on or off. What was mastered stays on record and counts again when it is back on. */
export function setMasterSkills(character: Entity, on: boolean): void {
  character.masterSkills = { on, mastered: character.masterSkills?.mastered ?? [] };
}

export function canMaster(character: Entity, skill: Skill): boolean {
  return (
    character.masterSkills?.on === true &&
    character.skills[skill] >= SKILL_CEILING &&
    !isMastered(character, skill) &&
    masteriesLeft(character, skill) > 0
  );
}

/** Masters a skill for good; false when it may not be. */
export function masterSkill(character: Entity, skill: Skill): boolean {
  if (!canMaster(character, skill)) return false;
  character.masterSkills?.mastered.push(skill);
  return true;
}

/** What is asked before a skill is mastered. */
export function masteryConfirmLines(
  character: Entity,
  skill: Skill,
  names: Readonly<Partial<Record<Skill, string>>> = {},
): string[] {
  const name = names[skill] ?? 'this skill';
  const group = skillGroup(character, skill);
  const after = masteriesLeft(character, skill) - 1;
  return [
    `Master ${name}?`,
    '',
    `${name} has reached 100. If you master it,`,
    'it can climb past 100, up to 200.',
    '',
    'This decision cannot be undone.',
    `${group.label} skills: you can master ${group.most}.`,
    after > 0
      ? `After this: ${after} ${group.name} ${after === 1 ? 'mastery' : 'masteries'} left.`
      : `This would be your last ${group.name} mastery.`,
  ];
}
