/** Skills past 100: a few may be mastered, each for good, so many in every group of the class. */

import { t } from '../../text/textManager';
import type { Entity, Skill } from '../entity';
import { isMastered, SKILL_CEILING, skillName, skillTier } from './skills';

/** How many skills of each group of the class may be mastered. */
const MOST = { primary: 3, major: 2, minor: 2, misc: 1 } as const;

/** How many masteries of a group of skills are taken, and how many there are. */
export function masteriesOf(
  character: Entity,
  tier: keyof typeof MOST,
): { readonly used: number; readonly max: number } {
  const mastered = character.masterSkills?.mastered ?? [];
  return { used: mastered.filter((skill) => skillTier(character, skill) === tier).length, max: MOST[tier] };
}

/** Levels by which each step of a place's danger makes its foes stronger for whoever goes past 100. */
const STRONGER = 2;

/** The level by which the foes of a place are drawn. */
export const foesLevelFor = (character: Entity, danger: number): number =>
  character.level + (character.masterSkills?.on ? danger * STRONGER : 0);

export function masteriesLeft(character: Entity, skill: Skill): number {
  const { used, max } = masteriesOf(character, skillTier(character, skill));
  return Math.max(0, max - used);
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
export function masteryConfirmLines(character: Entity, skill: Skill): string[] {
  const tier = skillTier(character, skill);
  const n = masteriesLeft(character, skill) - 1;
  return [
    ...t('pause.master.confirm', { name: skillName(skill) }).split('\n'),
    t('pause.master.most', { tier: t(`sheet.tier.${tier}`), most: MOST[tier] }),
    t(n > 0 ? 'pause.master.left' : 'pause.master.last', { tier: t(`pause.master.tier.${tier}`), n }),
  ];
}
