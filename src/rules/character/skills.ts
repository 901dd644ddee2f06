/** The skills, what each class makes of them, and how high they go. */

import skillsSource from '../../../data/tables/skills.csv?raw';
import { oneOf, type Row, readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';
import { ATTRIBUTES, type Entity, SKILLS, type Skill } from '../entity';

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
/** What makes a skill grow. */
export const skillUse = (skill: Skill): string => translate(`skill.${skill}.use`, skillRow(skill).use);
export const skillHelp = (skill: Skill): string => translate(`skill.${skill}.help`, skillRow(skill).help);

export const MAGIC_SCHOOLS = SKILL_TABLE.filter((row) => row.family === 'magic').map((row) => row.key);

export function noSkills(): Record<Skill, number> {
  return Object.fromEntries(SKILLS.map((skill) => [skill, 0])) as Record<Skill, number>;
}

export const SKILL_CEILING = 100;
export const MASTERED_CEILING = 200;
/** Uses count this much less once a mastered skill has passed 100. */
const SLOWER_PAST_CEILING = 3;
/** The way up grows steeper: at 40 points each takes a little over twice the uses of the first, at 90 five times. */
const steepness = (points: number) => 1 + points / 40 + (points / 65) ** 2;

export type SkillTier = 'primary' | 'major' | 'minor' | 'misc';

export function skillTier(entity: Entity, skill: Skill): SkillTier {
  if (entity.career.primarySkills.includes(skill)) return 'primary';
  if (entity.career.majorSkills.includes(skill)) return 'major';
  return entity.career.minorSkills.includes(skill) ? 'minor' : 'misc';
}

/** What a class practises comes easier to it. */
const TIER_EFFORT: Record<SkillTier, number> = { primary: 1, major: 1.1, minor: 1.25, misc: 1.5 };

/** Uses that the next point of a skill takes. */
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
