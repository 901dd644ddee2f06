/** Custom classes: advantages must be balanced by disadvantages. */

import advantagesSource from '../../../data/tables/advantages.csv?raw';
import { readTable, text, whole } from '../../core/table';
import {
  type Attributes,
  type Career,
  SKILLS,
  type Skill,
  TOLERATED,
  type Tolerance,
  type Tolerated,
} from '../entity';
import { type Ability, abilityBits, attackModifierBits, type EnemyGroup } from './careerBits';

/**
 * The prices of a plan. `planBalance` finds a row by its key, so keys such as life, expert, foe+,
 * foe- and forbid are fixed by the code.
 */
export const ADVANTAGES = readTable('advantages', advantagesSource, {
  key: text,
  points: whole,
  about: text,
});
const WEIGHT = new Map(ADVANTAGES.map((row) => [row.key, row.points]));

/**
 * A key without a row costs nothing, so a misspelled key shows no error and simply counts as 0.
 */
const weight = (key: string): number => WEIGHT.get(key) ?? 0;

/**
 * Life that costs nothing. A life of 10 counts the weight of `life` twice, and 6 subtracts it
 * twice.
 */
const COMMON_LIFE = 8;
/**
 * Both ends are allowed.
 */
export const LIFE_RANGE = { min: 5, max: 15 } as const;
/** Sum of all attributes of a class, and the range of each. */
export const ATTRIBUTE_SUM = 400;
/**
 * Both ends are allowed. With eight attributes the sum of 400 means an average of 50.
 */
export const ATTRIBUTE_RANGE = { min: 30, max: 75 } as const;
export const SKILLS_OF = { primary: 3, major: 3, minor: 6 } as const;

/**
 * A draft that may be incomplete or out of range while the player edits it; only `planFault`
 * decides whether it can be used.
 */
export interface ClassPlan {
  name: string;
  attributes: Attributes;
  primary: Skill[];
  major: Skill[];
  minor: Skill[];
  life: number;
  /** Spell points per point of intelligence. */
  magic: number;
  abilities: Ability[];
  expertIn: Skill[];
  betterAgainst: EnemyGroup[];
  worseAgainst: EnemyGroup[];
  /**
   * A missing entry counts as normal.
   */
  tolerances: Partial<Record<Tolerated, Tolerance>>;
  forbids: string[];
}

/** The points of a plan. It is valid at 0 or below. */
export function planBalance(plan: ClassPlan): number {
  // Goes through all of `TOLERATED`, not only the entries of the plan, so that missing ones are
  // priced as normal too.
  const tolerances = TOLERATED.map((what) => weight(plan.tolerances[what] ?? 'normal'));
  return [
    (plan.life - COMMON_LIFE) * weight('life'),
    weight(`x${plan.magic}`),
    ...plan.abilities.map(weight),
    plan.expertIn.length * weight('expert'),
    plan.betterAgainst.length * weight('foe+'),
    plan.worseAgainst.length * weight('foe-'),
    ...tolerances,
    plan.forbids.length * weight('forbid'),
  ].reduce((sum, points) => sum + points, 0);
}

export type PlanFault = 'name' | 'skills' | 'attributes' | 'balance' | 'life';

/** The first thing that is missing or wrong in a plan; null if it is valid. */
export function planFault(plan: ClassPlan): PlanFault | null {
  // Checks run in a fixed order and stop at the first fault, so a plan with several faults reports
  // them one after another.
  if (plan.name.trim() === '') return 'name';
  const chosen = [...plan.primary, ...plan.major, ...plan.minor];
  const full =
    plan.primary.length === SKILLS_OF.primary &&
    plan.major.length === SKILLS_OF.major &&
    plan.minor.length === SKILLS_OF.minor;
  // A skill may stand in one tier only: 12 chosen skills with one repeated make a set of 11, which
  // is a fault.
  if (!full || new Set(chosen).size !== chosen.length || chosen.some((skill) => !SKILLS.includes(skill))) {
    return 'skills';
  }
  const values = Object.values(plan.attributes);
  const { min, max } = ATTRIBUTE_RANGE;
  // The sum must match exactly, so unspent attribute points are a fault as well.
  if (values.reduce((sum, value) => sum + value, 0) !== ATTRIBUTE_SUM) return 'attributes';
  if (values.some((value) => value < min || value > max)) return 'attributes';
  if (plan.life < LIFE_RANGE.min || plan.life > LIFE_RANGE.max) return 'life';
  return planBalance(plan) > 0 ? 'balance' : null;
}

/** Makes a class from a plan. Throws if the plan has a fault. */
export function careerOf(plan: ClassPlan): Career {
  const fault = planFault(plan);
  if (fault) throw new Error(`[chargen] this class is not finished: ${fault}`);
  // Lists and attributes are copied, so later changes to the draft do not reach the finished
  // class.
  return {
    name: plan.name.trim(),
    attributes: { ...plan.attributes },
    primarySkills: [...plan.primary],
    majorSkills: [...plan.major],
    minorSkills: [...plan.minor],
    hitPointsPerLevel: plan.life,
    abilityFlagsAndSpellPointsBitfield: abilityBits(plan.abilities, plan.magic),
    attackModifierFlags: attackModifierBits(plan.betterAgainst, plan.worseAgainst),
    tolerances: { ...plan.tolerances },
    expertIn: [...plan.expertIn],
    forbids: [...plan.forbids],
  };
}
