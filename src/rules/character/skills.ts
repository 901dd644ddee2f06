/** The skills, their tiers for each class, and their limits. */

import skillsSource from '../../../data/tables/skills.csv?raw';
import { oneOf, type Row, readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';
import { ATTRIBUTES, byName, type Entity, SKILLS, type Skill } from '../entity';

const columns = {
  key: oneOf(SKILLS),
  name: text,
  attribute: oneOf(ATTRIBUTES),
  uses: whole,
  use: text,
  family: oneOf(['arms', 'magic', 'stealth', 'body', 'people', 'tongues']),
  help: text,
};
export type SkillRow = Row<typeof columns>;

export const SKILL_TABLE: readonly SkillRow[] = readTable('skills', skillsSource, columns);

const byKey = new Map(SKILL_TABLE.map((row) => [row.key, row]));
for (const skill of SKILLS) if (!byKey.has(skill)) throw new Error(`[tables] skills: ${skill} is missing`);

export function skillRow(skill: Skill): SkillRow {
  return byKey.get(skill) as SkillRow;
}

export const skillName = (skill: Skill): string => translate(`skill.${skill}.name`, skillRow(skill).name);
/** How the skill is trained. */
export const skillUse = (skill: Skill): string => translate(`skill.${skill}.use`, skillRow(skill).use);
export const skillHelp = (skill: Skill): string => translate(`skill.${skill}.help`, skillRow(skill).help);

export const MAGIC_SCHOOLS = SKILL_TABLE.filter((row) => row.family === 'magic').map((row) => row.key);

export const noSkills = (): Record<Skill, number> => byName(SKILLS, () => 0);

export const SKILL_CEILING = 100;
export const MASTERED_CEILING = 200;
/** A mastered skill needs this many times the uses once it has reached 100. */
const SLOWER_PAST_CEILING = 3;
/** Factor on the uses needed: at 40 points a little over 2, at 90 about 5. */
const steepness = (points: number) => 1 + points / 40 + (points / 65) ** 2;

export type SkillTier = 'primary' | 'major' | 'minor' | 'misc';

export function skillTier(entity: Entity, skill: Skill): SkillTier {
  if (entity.career.primarySkills.includes(skill)) return 'primary';
  if (entity.career.majorSkills.includes(skill)) return 'major';
  return entity.career.minorSkills.includes(skill) ? 'minor' : 'misc';
}

/** Factor on the uses needed, by the skill's tier. */
const TIER_EFFORT: Record<SkillTier, number> = { primary: 1, major: 1.1, minor: 1.25, misc: 1.5 };

/** Uses needed for the next point of a skill. */
export function usesNeeded(entity: Entity, skill: Skill): number {
  const value = entity.skills[skill];
  const slower = value >= SKILL_CEILING ? SLOWER_PAST_CEILING : 1;
  return Math.ceil(skillRow(skill).uses * steepness(value) * TIER_EFFORT[skillTier(entity, skill)] * slower);
}

export function isMastered(entity: Entity, skill: Skill): boolean {
  return entity.masterSkills?.on === true && entity.masterSkills.mastered.includes(skill);
}

export function skillCeiling(entity: Entity, skill: Skill): number {
  return isMastered(entity, skill) ? MASTERED_CEILING : SKILL_CEILING;
}
