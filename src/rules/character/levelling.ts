/**
 * Levels: when they are reached and what they give. There are two systems; a character keeps the one it was
 * made with.
 */

import levellingSource from '../../../data/tables/levelling.csv?raw';
import { type RandomSource, rollBetween } from '../../core/random';
import { number, readTable, text } from '../../core/table';
import { hitPointsModifier } from '../combat/characterValues';
import { ATTRIBUTES, type Attribute, type Entity, type LevelingSystem, type Skill } from '../entity';
import { switches } from '../switches';
import { attributeCeiling } from './attributes';
import { skillTier } from './skills';
import { refreshMaxima } from './vitals';

const FIGURES = new Map(
  readTable('levelling', levellingSource, { key: text, value: number, about: text }).map((row) => [
    row.key,
    row.value,
  ]),
);

export function levellingFigure(key: string): number {
  const value = FIGURES.get(key);
  if (value === undefined) throw new Error(`[tables] levelling: ${key} is missing`);
  return value;
}

const FIRST_LEVEL_POINTS = levellingFigure('firstLevelPoints');
const MORE_POINTS_PER_LEVEL = levellingFigure('morePointsPerLevel');
const ATTRIBUTE_POINTS = levellingFigure('attributePoints');
const BAR_LENGTH = levellingFigure('barLength');

/** Sum of all primary, major and minor skills. */
export function levelUpSkillSum(entity: Entity): number {
  const { primarySkills, majorSkills, minorSkills } = entity.career;
  return [...primarySkills, ...majorSkills, ...minorSkills].reduce(
    (sum, skill) => sum + entity.skills[skill],
    0,
  );
}

/** Skill points from level 1 to a level. Each level needs more than the one before. */
export function pointsToReach(level: number): number {
  const risen = level - 1;
  return risen * FIRST_LEVEL_POINTS + (MORE_POINTS_PER_LEVEL * risen * (risen - 1)) / 2;
}

/** The sum at level 1 that fits this sum and level. */
const startingSkillSum = (currentSum: number, level: number): number => currentSum - pointsToReach(level);

const pointsGained = (entity: Entity): number =>
  (entity.currentLevelUpSkillSum ?? 0) - (entity.startingLevelUpSkillSum ?? 0);

/** Online, everybody uses the classic system. */
function rareziLevelingSystem(
  system: LevelingSystem | undefined,
  { online }: { readonly online: boolean },
): LevelingSystem {
  return online ? 'classic' : (system ?? 'classic');
}

type Levelling = Pick<Partial<Entity>, 'level' | 'readyToLevelUp' | 'levelingSystem' | 'levelProgress'> &
  Pick<Partial<Entity>, 'levelRollUp' | 'currentLevelUpSkillSum' | 'startingLevelUpSkillSum'>;

/** Switches a character to the levelling system of the shared world. Returns true if it had another one. */
export function switchToRareziLeveling(character: Levelling): boolean {
  const system = rareziLevelingSystem(character.levelingSystem, { online: true });
  if ((character.levelingSystem ?? 'classic') === system) return false;
  character.levelingSystem = system;
  character.levelProgress = 0;
  character.levelRollUp = 0;
  const level = Number.isFinite(character.level) ? character.level! : 1;
  const next = level + Number(character.readyToLevelUp === true);
  if (Number.isFinite(character.currentLevelUpSkillSum))
    character.startingLevelUpSkillSum = startingSkillSum(character.currentLevelUpSkillSum!, next);
  return true;
}

/** Counts a risen skill towards the next level. */
export function countRise(entity: Entity, skill: Skill): void {
  const before = entity.currentLevelUpSkillSum ?? levelUpSkillSum(entity);
  entity.currentLevelUpSkillSum = levelUpSkillSum(entity);
  if (entity.levelingSystem === 'ulmenreach') {
    entity.levelProgress = (entity.levelProgress ?? 0) + switches.growth.impact[skillTier(entity, skill)];
    entity.readyToLevelUp = entity.levelProgress >= BAR_LENGTH;
    return;
  }
  // Earlier versions needed fewer points for a level: such characters continue from the start of theirs.
  const latestStart = startingSkillSum(before, entity.level + Number(entity.readyToLevelUp === true));
  entity.startingLevelUpSkillSum = Math.min(entity.startingLevelUpSkillSum ?? before, latestStart);
  entity.readyToLevelUp = pointsGained(entity) >= pointsToReach(entity.level + 1);
}

/** Progress towards the next level, from 0 to 1. */
export function levelProgressOf(entity: Entity): number {
  if (entity.readyToLevelUp) return 1;
  if (entity.levelingSystem === 'ulmenreach') return Math.min(1, (entity.levelProgress ?? 0) / BAR_LENGTH);
  const reached = pointsToReach(entity.level);
  const share = (pointsGained(entity) - reached) / (pointsToReach(entity.level + 1) - reached);
  return Math.max(0, Math.min(1, share));
}

/** Hit points for a level: half to all of the class's figure, plus the endurance modifier. */
export function rollLevelHealth(entity: Entity, random: RandomSource): number {
  const most = entity.career.hitPointsPerLevel;
  const rolled = rollBetween(random, Math.ceil(most / 2), most);
  return Math.max(1, rolled + hitPointsModifier(entity.attributes.endurance));
}

export interface LevelUp {
  readonly level: number;
  readonly health: number;
  /** Attribute points to distribute. */
  readonly points: number;
}

/** Applies the waiting level-up. `raiseAttribute` then spends its points. */
export function takeLevel(entity: Entity, random: RandomSource): LevelUp | null {
  if (!entity.readyToLevelUp) return null;
  entity.level += 1;
  const health = rollLevelHealth(entity, random);
  entity.maxHealth += health;
  entity.health += health;
  if (entity.levelingSystem === 'ulmenreach') {
    entity.levelProgress = Math.max(0, (entity.levelProgress ?? 0) - BAR_LENGTH);
    entity.readyToLevelUp = entity.levelProgress >= BAR_LENGTH;
  } else {
    entity.readyToLevelUp = pointsGained(entity) >= pointsToReach(entity.level + 1);
  }
  const points = entity.levelingSystem === 'ulmenreach' ? switches.growth.points : ATTRIBUTE_POINTS;
  entity.levelRollUp = points;
  delete entity.levelRaised;
  return { level: entity.level, health, points };
}

/** Points that it costs to raise an attribute by 1; luck costs more in the second system. */
export const attributeCost = ({ levelingSystem }: Entity, attribute: Attribute): number =>
  levelingSystem === 'ulmenreach' && attribute === 'luck' ? switches.growth.luckCost : 1;

/** Whether an attribute can rise: enough points are left, and the limits per level allow it. */
function canRaise(entity: Entity, attribute: Attribute): boolean {
  if ((entity.levelRollUp ?? 0) < attributeCost(entity, attribute)) return false;
  if (entity.attributes[attribute] >= attributeCeiling(entity, attribute)) return false;
  if (entity.levelingSystem !== 'ulmenreach') return true;
  const { attributes: most, manyLuck } = switches.growth;
  const raised = entity.levelRaised ?? {};
  const risen = ATTRIBUTES.filter((name) => (raised[name] ?? 0) > 0);
  if (!risen.includes(attribute)) return risen.length < most;
  return attribute !== 'luck' || manyLuck;
}

function move(entity: Entity, attribute: Attribute, by: 1 | -1): void {
  entity.levelRollUp = (entity.levelRollUp ?? 0) - by * attributeCost(entity, attribute);
  entity.attributes[attribute] += by;
  if (entity.levelingSystem === 'ulmenreach') {
    const raised = entity.levelRaised?.[attribute] ?? 0;
    entity.levelRaised = { ...entity.levelRaised, [attribute]: Math.max(0, raised + by) };
  }
  refreshMaxima(entity);
}

/** Spends points of a level-up on an attribute; false if it cannot rise. */
export function raiseAttribute(entity: Entity, attribute: Attribute): boolean {
  if (!canRaise(entity, attribute)) return false;
  move(entity, attribute, 1);
  return true;
}

/** Takes a spent point back; an attribute cannot fall below `before`, its value at the start. */
export function lowerAttribute(entity: Entity, attribute: Attribute, before: number): boolean {
  if (entity.attributes[attribute] <= before) return false;
  move(entity, attribute, -1);
  return true;
}

/** Whether some attribute can still be raised with the points left. */
export function hasPointsToSpend(entity: Entity): boolean {
  return ATTRIBUTES.some((attribute) => canRaise(entity, attribute));
}

/** Spends the points left on the attributes that the class is best at, in turn. */
export function spendLevelPoints(entity: Entity): void {
  const best = ATTRIBUTES.toSorted((a, b) => entity.career.attributes[b] - entity.career.attributes[a]);
  while (hasPointsToSpend(entity)) {
    const open = best.filter((attribute) => canRaise(entity, attribute));
    for (const attribute of open.slice(0, 4)) raiseAttribute(entity, attribute);
  }
}

/** The waiting level-up, or null while points of the last one are left: new points would overwrite them. */
export const nextLevel = (entity: Entity, random: RandomSource): LevelUp | null =>
  hasPointsToSpend(entity) ? null : takeLevel(entity, random);
