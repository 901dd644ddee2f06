/** The parts of the body that a blow can strike, what protects them, and what a blow wears down. */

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

/** Where blows land: every entry is as likely as the next. */
export const struckBodyPartTable: readonly number[] = Object.freeze([
  0, 0, 1, 1, 1, 2, 2, 2, 3, 3, 3, 3, 3, 3, 4, 4, 5, 5, 5, 6,
]);

export const calculateStruckBodyPart = formula(
  'calculateStruckBodyPart',
  (random: RandomSource = Math.random) =>
    struckBodyPartTable[Math.floor(random() * struckBodyPartTable.length)] ?? 3,
);

/** Parts that each shield covers, from the buckler up. */
const SHIELD_COVERS: Readonly<Record<number, readonly number[]>> = {
  109: [2, 4],
  110: [2, 3, 4],
  111: [2, 3, 4, 5],
  112: [0, 2, 3, 4, 5, 6],
};

/** Percent that a point of armour value takes off the chance to hit. */
const PERCENT_PER_POINT = 2.5;

/** Whether somebody's shield is in the way of a blow at a part of the body. */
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

/** Armour value on one part of the body, of what is worn there. */
export function armourValueAt(entity: Entity, part: number): number {
  const worn = covering(entity, part).reduce(
    (sum, item) => sum + armourValueOf(item) * effectiveness(item),
    0,
  );
  return worn + totalOf(entity, 'Strengthens');
}

/** Percent that the armour on a part takes off: off the chance to hit, under the classic rules. */
export function armourAt(entity: Entity, part: number): number {
  const hide =
    entity.isPlayer || entity.careerIndex < 0 || entity.race ? 0 : foeRow(entity.careerIndex).armour;
  // Whoever is as hard to hurt as their row says wears that already.
  return Math.max(hide, armourValueAt(entity, part) * PERCENT_PER_POINT);
}

/** Damage has to shrink by more than the chance would, or armour would be worth less than it weighs. */
const DAMAGE_PER_PERCENT = 1.4;
const MOST_TAKEN = 0.8;

/** Part of a blow's damage that the armour on a part keeps off. */
export function armourTakes(entity: Entity, part: number): number {
  if (!inForce('armorHitFormulaRedone')) return 0;
  return Math.max(0, Math.min(MOST_TAKEN, (armourAt(entity, part) * DAMAGE_PER_PERCENT) / 100));
}

/** Armour value that a blow meets on average. */
export function meanArmourValue(entity: Entity): number {
  const sum = struckBodyPartTable.reduce((total, part) => total + armourValueAt(entity, part), 0);
  return sum / struckBodyPartTable.length;
}

/** Condition that a blow takes of every point of its damage. */
const WEAPON_WEAR = 0.2;
const ARMOUR_WEAR = 0.5;

/** Armour value against which a blade wears as fast as it always did. */
const USUAL_HARDNESS = 8;
const BARE_SKIN = 0.5;
/** Hammers dent what they strike and hardly suffer from it. */
const BLUNT = { weapon: 0.5, armour: 1.5 };
const EDGED = { weapon: 1, armour: 0.8 };

/** How fast weapon and armour wear against each other. */
function wearOf(weapon: ItemRecord | null, met: readonly ItemRecord[]): typeof BLUNT {
  if (!inForce('equipmentDamageEnhanced')) return { weapon: 1, armour: 1 };
  const kind = weaponKind(weapon)?.skill === 'BluntWeapon' ? BLUNT : EDGED;
  const hardness = Math.max(0, ...met.map(({ material }) => armorMaterialValue(material)));
  return { weapon: kind.weapon * Math.max(BARE_SKIN, hardness / USUAL_HARDNESS), armour: kind.armour };
}

/** The part of the body whose armour wears by a blow at a part. */
const partThatWears = formula('partThatWears', (part: number): number => part);

const brittle = (entity: Entity) => 1 + totalOf(entity, 'Brittle');

/** Wears down what struck and what was struck; answers what broke by it. */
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
    const pace = wearOf(weapon, met);
    if (weapon) wear(attacker, weapon, damage * WEAPON_WEAR * pace.weapon);
    for (const item of met) wear(target, item, damage * ARMOUR_WEAR * pace.armour);
    return broken;
  },
);
