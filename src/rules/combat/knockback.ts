/** Reach and push: whether a swing connects, and how far what it meets is thrown back. */

import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { BARE_HANDS, weaponKind } from '../items/weapons';
import { formula } from './registry';

/** Metres a second that one point of damage throws a foe of a man's weight. */
export const KB_UNIT = 0.5;
/** How far to the side of the eye's line a swing still connects, in degrees. */
export const MELEE_HIT_YAW_DEG = 35;

const MAN_WEIGHT = 75;
/** The classic scale counts a quarter of a kilogram. */
const CLASSIC_UNITS_PER_KG = 4;
/** From this on a foe stands like a rock. */
const TOO_HEAVY = 350;
const MOST_SPEED = 6;

export const enemyWeightClassicUnits = formula(
  'enemyWeightClassicUnits',
  (careerIndex: number): number => foeRow(careerIndex).weight * CLASSIC_UNITS_PER_KG,
);

/** Whether a blow of the player's throws a foe back. */
export const weaponKnockbackApplies = formula(
  'weaponKnockbackApplies',
  (damage: number, foe: Entity): boolean =>
    damage > 0 && enemyWeightClassicUnits(foe.careerIndex) < TOO_HEAVY * CLASSIC_UNITS_PER_KG,
);

/** Metres a second. */
export const weaponKnockbackSpeed = formula('weaponKnockbackSpeed', (damage: number, foe: Entity): number => {
  const kilograms = enemyWeightClassicUnits(foe.careerIndex) / CLASSIC_UNITS_PER_KG;
  return Math.min(MOST_SPEED, (damage * KB_UNIT * MAN_WEIGHT) / Math.max(MAN_WEIGHT / 2, kilograms));
});

/** Whether a foe's blow makes the player stagger back: when it takes a good part of what he can stand. */
export const enemyKnockbackApplies = formula(
  'enemyKnockbackApplies',
  (damage: number, player: Entity): boolean => damage >= player.maxHealth / 5,
);

/** Metres at which a weapon strikes, in an arm of usual length. */
export const weaponReach = formula(
  'weaponReach',
  (weapon: ItemRecord | null): number => (weaponKind(weapon) ?? BARE_HANDS).reach,
);

/** Whether a swing reaches a target, from the angle to the eye's line (degrees) and the distance (metres). */
export const meleeHitConnects = formula(
  'meleeHitConnects',
  (yawDegrees: number, distance: number, reach: number): boolean =>
    Math.abs(yawDegrees) <= MELEE_HIT_YAW_DEG && distance <= reach,
);
