/** Values calculated from attributes: carrying limit, spell points, modifiers. */

import { attributeOf, totalOf } from '../character/attributes';
import { spellPointMultiplier } from '../character/careerBits';
import type { Entity } from '../entity';
import { inForce } from './overhaul';
import { formula } from './registry';

/** An attribute of 50 has no effect. */
const AVERAGE = 50;

const stepsFromAverage = (value: number, step: number) => Math.trunc((value - AVERAGE) / step);

/** Added to the damage of every blow. */
export const damageModifier = formula('damageModifier', (strength: number) =>
  stepsFromAverage(strength, inForce('fixedStrengthDamageModifier') ? 10 : 5),
);
/** Percent added to the chance to hit. */
export const toHitModifier = formula('toHitModifier', (agility: number) => stepsFromAverage(agility, 5));
/** Added to the hit points of every level. */
export const hitPointsModifier = formula('hitPointsModifier', (endurance: number) =>
  stepsFromAverage(endurance, 10),
);
/** Added to the hit points restored by an hour of rest. */
export const healingRateModifier = formula('healingRateModifier', (endurance: number) =>
  stepsFromAverage(endurance, 10),
);
/** Percent chance to resist hostile magic. */
export const magicResist = formula('magicResist', (willpower: number) => Math.floor(willpower / 5));
/** Kilograms. */
export const maxEncumbrance = formula('maxEncumbrance', (strength: number) => Math.floor(strength * 1.5));
export const spellPointsFor = formula('spellPointsFor', (intelligence: number, multiplier: number) =>
  Math.floor(intelligence * multiplier),
);

/** Kilograms above which an entity cannot walk. */
export const entityMaxEncumbrance = formula(
  'entityMaxEncumbrance',
  (entity: Entity) =>
    maxEncumbrance(attributeOf(entity, 'strength')) +
    totalOf(entity, 'Featherweight') -
    totalOf(entity, 'Heavy'),
);

export function maxMagickaOf(entity: Entity): number {
  const multiplier = spellPointMultiplier(entity.career.abilityFlagsAndSpellPointsBitfield);
  const extra = totalOf(entity, 'ExtraSpellPoints');
  return spellPointsFor(attributeOf(entity, 'intelligence'), multiplier) + extra;
}

export function maxFatigueOf(entity: Entity): number {
  return Math.max(1, attributeOf(entity, 'strength') + attributeOf(entity, 'endurance'));
}
