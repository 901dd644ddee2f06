/** Body parts: where blows hit, what armour protects them, and how it wears. */

import type { RandomSource } from '../../core/random';
import { totalOf } from '../character/attributes';
import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import { armourValueOf } from '../items/armourValue';
import { usedAs } from '../items/artifacts';
import { isBroken, wearOut } from '../items/condition';
import { BODY_SLOTS, SLOT } from '../items/equipSlots';
import type { ItemRecord } from '../items/item';
import { armorMaterialValue } from '../items/materials';
import { isShield, weaponKind } from '../items/weapons';
import { changeCondition } from '../magic/wornEffects';
import { effectiveness, inForce } from './overhaul';
import { formula } from './registry';

export const STRUCK_BODY_PARTS = ['head', 'rightArm', 'leftArm', 'chest', 'hands', 'legs', 'feet'] as const;

/** Distribution of hits: each entry is equally likely. */
export const struckBodyPartTable: readonly number[] = Object.freeze([
  0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3, 3, 3, 3, 4, 4, 5, 5, 5, 6,
]);

export const calculateStruckBodyPart = formula(
  'calculateStruckBodyPart',
  (random: RandomSource = Math.random) =>
    struckBodyPartTable[Math.floor(random() * struckBodyPartTable.length)] ?? 3,
);

/** Indexes of the body parts that each shield covers, by template. */
const SHIELD_COVERS: Readonly<Record<number, readonly number[]>> = {
  109: [2, 4],
  110: [2, 3, 4],
  111: [2, 3, 4, 5],
  112: [0, 2, 3, 4, 5, 6],
};

/** Percent that a point of armour takes off the chance to hit. */
const PERCENT_PER_POINT = 2.5;

/** Whether the entity's shield covers a body part. */
export function shieldCovers({ equip }: Entity, part: number): boolean {
  const shield = equip.slots[SLOT.LeftHand];
  return !!shield && isShield(shield) && SHIELD_COVERS[usedAs(shield)]?.includes(part) === true;
}

function covering(entity: Entity, part: number): ItemRecord[] {
  const worn = entity.equip.slots[BODY_SLOTS[part] ?? SLOT.ChestArmor];
  const shield = shieldCovers(entity, part) ? entity.equip.slots[SLOT.LeftHand] : null;
  return [worn, shield].filter(
    (item): item is ItemRecord =>
      !!item && (item.group === 'Armor' || item.artifact === true) && !isBroken(item),
  );
}

/** Armour value of the items worn on a body part. */
export function armourValueAt(entity: Entity, part: number): number {
  const worn = covering(entity, part).reduce(
    (sum, item) => sum + armourValueOf(item) * effectiveness(item),
    0,
  );
  return worn + totalOf(entity, 'Strengthens');
}

/** Percent of protection on a body part. Under the classic rules it lowers the chance to hit. */
export function armourAt(entity: Entity, part: number): number {
  const hide =
    entity.isPlayer || entity.careerIndex < 0 || entity.race ? 0 : foeRow(entity.careerIndex).armour;
  // The armour in a foe's row includes what it wears, so the two are not added.
  return Math.max(hide, armourValueAt(entity, part) * PERCENT_PER_POINT);
}

/**
 * Damage reduction needs a higher factor than the chance to hit, or armour would protect less than in the
 * classic rules.
 */
const DAMAGE_PER_PERCENT = 1.4;
const MAX_ABSORBED = 0.8;

/** Fraction of the damage that the armour on a body part absorbs. */
export function armourAbsorption(entity: Entity, part: number): number {
  if (!inForce('armorHitFormulaRedone')) return 0;
  return Math.max(0, Math.min(MAX_ABSORBED, (armourAt(entity, part) * DAMAGE_PER_PERCENT) / 100));
}

/** Average armour value over all hits. */
export function meanArmourValue(entity: Entity): number {
  const sum = struckBodyPartTable.reduce((total, part) => total + armourValueAt(entity, part), 0);
  return sum / struckBodyPartTable.length;
}

/** Condition lost for each point of damage. */
const WEAPON_WEAR = 0.2;
const ARMOUR_WEAR = 0.5;

/** Armour value at which weapons wear at the normal rate. */
const USUAL_HARDNESS = 8;
const BARE_SKIN = 0.5;
/** Blunt weapons damage armour more and wear less themselves. */
const BLUNT = { weapon: 0.5, armour: 1.5 };
const EDGED = { weapon: 1, armour: 0.8 };

/** Factors on the wear of weapon and armour. */
function wearFactors(weapon: ItemRecord | null, met: readonly ItemRecord[]): typeof BLUNT {
  if (!inForce('equipmentDamageEnhanced')) return { weapon: 1, armour: 1 };
  const kind = weaponKind(weapon)?.skill === 'BluntWeapon' ? BLUNT : EDGED;
  const hardness = Math.max(0, ...met.map(({ material }) => armorMaterialValue(material)));
  return { weapon: kind.weapon * Math.max(BARE_SKIN, hardness / USUAL_HARDNESS), armour: kind.armour };
}

/** The body part whose armour wears when a part is hit. */
const partThatWears = formula('partThatWears', (part: number): number => part);

const brittle = (entity: Entity) => 1 + totalOf(entity, 'Brittle');

/** Wears down the weapon and the armour it hit. Returns the items that broke. */
export const damageEquipment = formula(
  'damageEquipment',
  (
    attacker: Entity,
    target: Entity,
    damage: number,
    part: number,
    weapon: ItemRecord | null,
  ): ItemRecord[] => {
    const broken: ItemRecord[] = [];
    const wear = (entity: Entity, item: ItemRecord, amount: number) => {
      const points = Math.max(1, Math.round(amount * brittle(entity)));
      if (changeCondition(entity, item, () => wearOut(item, points))) broken.push(item);
    };
    const met = covering(target, partThatWears(part));
    const pace = wearFactors(weapon, met);
    if (weapon) wear(attacker, weapon, damage * WEAPON_WEAR * pace.weapon);
    for (const item of met) wear(target, item, damage * ARMOUR_WEAR * pace.armour);
    return broken;
  },
);
