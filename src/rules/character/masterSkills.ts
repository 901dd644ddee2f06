/** Skills past 100: a few may be mastered, each for good, so many in every group of the class. */

import { t } from '../../text/textManager';
import type { Entity, Skill } from '../entity';
import { isMastered, SKILL_CEILING, skillName, skillTier } from './skills';

/** How many skills of each group of the class may be mastered. */
const MOST = { primary: 3, major: 2, minor: 2, misc: 1 } as const;

export function masteriesLeft(character: Entity, skill: Skill): number {
  const tier = skillTier(character, skill);
  const used = (character.masterSkills?.mastered ?? []).filter(
    (other) => skillTier(character, other) === tier,
  );
  return Math.max(0, MOST[tier] - used.length);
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
