/** Skills above 100: a limited number in each group of the class's skills can be mastered, permanently. */

import { t } from '../../text/textManager';
import type { Entity, Skill } from '../entity';
import { isMastered, SKILL_CEILING, skillName, skillTier } from './skills';

/** Maximum number of mastered skills by group. */
const MAX_MASTERIES = { primary: 3, major: 2, minor: 2, misc: 1 } as const;

/** Mastered skills in a group, and their maximum. */
export function masteriesOf(
  character: Entity,
  tier: keyof typeof MAX_MASTERIES,
): { readonly used: number; readonly max: number } {
  const mastered = character.masterSkills?.mastered ?? [];
  return {
    used: mastered.filter((skill) => skillTier(character, skill) === tier).length,
    max: MAX_MASTERIES[tier],
  };
}

/** Levels that each point of a place's danger adds to its foes, while Master Skills is on. */
const LEVELS_PER_DANGER = 2;

/** The level for which a place's foes are drawn. */
export const foesLevelFor = (character: Entity, danger: number): number =>
  character.level + (character.masterSkills?.on ? danger * LEVELS_PER_DANGER : 0);

export function masteriesLeft(character: Entity, skill: Skill): number {
  const { used, max } = masteriesOf(character, skillTier(character, skill));
  return Math.max(0, max - used);
}

/** Turns the option on or off. Mastered skills are kept and count again once it is back on. */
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

/** Masters a skill permanently; false if that is not possible. */
export function masterSkill(character: Entity, skill: Skill): boolean {
  if (!canMaster(character, skill)) return false;
  character.masterSkills?.mastered.push(skill);
  return true;
}

/** The question before a skill is mastered. */
export function masteryConfirmLines(character: Entity, skill: Skill): string[] {
  const tier = skillTier(character, skill);
  const n = masteriesLeft(character, skill) - 1;
  return [
    ...t('pause.master.confirm', { name: skillName(skill) }).split('\n'),
    t('pause.master.most', { tier: t(`sheet.tier.${tier}`), most: MAX_MASTERIES[tier] }),
    t(n > 0 ? 'pause.master.left' : 'pause.master.last', { tier: t(`pause.master.tier.${tier}`), n }),
  ];
}
