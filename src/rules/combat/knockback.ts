/** Melee reach and knockback. */

import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { BARE_HANDS, weaponKind } from '../items/weapons';
import { formula } from './registry';

/** Knockback speed in metres per second for each point of damage, for a foe of human weight. */
export const KB_UNIT = 0.5;
/** Maximum angle in degrees between the view direction and a target that a swing can hit. */
export const MELEE_HIT_YAW_DEG = 35;

const HUMAN_KG = 75;
/** The classic rules measure weight in quarters of a kilogram. */
const CLASSIC_UNITS_PER_KG = 4;
/** Kilograms from which a foe cannot be knocked back. */
const MAX_KNOCKBACK_KG = 350;
const MAX_SPEED = 6;

export const enemyWeightClassicUnits = formula(
  'enemyWeightClassicUnits',
  (careerIndex: number): number => foeRow(careerIndex).weight * CLASSIC_UNITS_PER_KG,
);

/** Whether the player's blow knocks a foe back. */
export const weaponKnockbackApplies = formula(
  'weaponKnockbackApplies',
  (damage: number, foe: Entity): boolean =>
    damage > 0 && enemyWeightClassicUnits(foe.careerIndex) < MAX_KNOCKBACK_KG * CLASSIC_UNITS_PER_KG,
);

/** Metres a second. */
export const weaponKnockbackSpeed = formula('weaponKnockbackSpeed', (damage: number, foe: Entity): number => {
  const kilograms = enemyWeightClassicUnits(foe.careerIndex) / CLASSIC_UNITS_PER_KG;
  return Math.min(MAX_SPEED, (damage * KB_UNIT * HUMAN_KG) / Math.max(HUMAN_KG / 2, kilograms));
});

/** Whether a foe's blow makes the player stagger: if it takes at least a fifth of the maximum health. */
export const enemyKnockbackApplies = formula(
  'enemyKnockbackApplies',
  (damage: number, player: Entity): boolean => damage >= player.maxHealth / 5,
);

/** Metres for an arm of normal length. */
export const weaponReach = formula(
  'weaponReach',
  (weapon: ItemRecord | null): number => (weaponKind(weapon) ?? BARE_HANDS).reach,
);

/** Whether a swing hits a target, by the angle to the view direction (degrees) and the distance (metres). */
export const meleeHitConnects = formula(
  'meleeHitConnects',
  (yawDegrees: number, distance: number, reach: number): boolean =>
    Math.abs(yawDegrees) <= MELEE_HIT_YAW_DEG && distance <= reach,
);

/**
 * Whether a swing reaches a body by its height. `above` is how far its feet are above the attacker's eyes in metres,
 * negative if they are below.
 */
export const isAtSwingHeight = (above: number, height: number, reach: number): boolean =>
  above <= reach * 0.7 && above + height >= -reach;
