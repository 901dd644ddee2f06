/** Equipment: which slots an item takes, what it replaces, and what a class cannot wear. */

import type { Entity } from '../entity';
import { reapplyHeldEnchantments } from '../magic/wornEffects';
import { switches } from '../switches';
import { usedAs } from './artifacts';
import { isBroken } from './condition';
import { type EquipSlot, SLOT, slotsAt } from './equipSlots';
import type { ItemRecord } from './item';
import { materialOf } from './materials';
import { templateOf } from './templates';
import { isBow, isShield, isTwoHanded, weaponKind } from './weapons';

/**
 * Possible slots, best first; empty if the item cannot be worn. The setting for bows is the player's own: foes shoot
 * with the right hand.
 */
export function slotsFor(item: ItemRecord, isPlayer = true): readonly EquipSlot[] {
  const worn = templateOf(item.templateIndex)?.worn;
  if (!worn) return [];
  if (isPlayer && switches.bowsLeft && isBow(item)) return [SLOT.LeftHand];
  const slots = slotsAt(worn);
  return weaponKind(item)?.hands === 'Either' ? [...slots, SLOT.LeftHand] : slots;
}

export type WearRefusal = 'notWorn' | 'broken' | 'forbidden' | 'tooSmall';

/** Why an entity cannot wear an item; null if it can. */
export function wearRefusal(entity: Entity, item: ItemRecord): WearRefusal | null {
  if (slotsFor(item).length === 0) return 'notWorn';
  if (isBroken(item)) return 'broken';
  // Knives are too small for a giant's hands.
  if (entity.race === 'giant' && weaponKind(item)?.skill === 'ShortBlade') return 'tooSmall';
  const names = [
    // A material is only forbidden for armour: a mage who may not wear iron can still use an iron knife.
    item.group === 'Armor' ? materialOf(item)?.name : undefined,
    weaponKind(item)?.skill,
    templateOf(usedAs(item))?.name.replaceAll(' ', ''),
  ];
  return entity.career.forbids.some((word) => names.includes(word)) ? 'forbidden' : null;
}

/** Takes an item off; false if it was not worn. */
export function unequipItem(entity: Entity, item: ItemRecord): boolean {
  const slot = entity.equip.slots.indexOf(item);
  item.equipSlot = null;
  if (slot < 0) return false;
  entity.equip.slots[slot] = null;
  reapplyHeldEnchantments(entity);
  return true;
}

/** Takes off all broken items and returns them. */
export function takeOffBroken(entity: Entity): ItemRecord[] {
  const broken = entity.equip.slots.filter((item): item is ItemRecord => item !== null && isBroken(item));
  for (const item of broken) unequipItem(entity, item);
  return broken;
}

/** The slot for an item, and what has to be taken off for it. Null if it cannot be worn. */
function planEquip(
  { isPlayer, equip: { slots: worn } }: Entity,
  item: ItemRecord,
  wanted?: EquipSlot,
): { readonly slot: EquipSlot; readonly off: readonly ItemRecord[] } | null {
  const slots = slotsFor(item, isPlayer);
  const isFree = (slot: EquipSlot) => !worn[slot] || worn[slot] === item;
  const open = wanted ?? slots.find(isFree) ?? slots[0];
  if (open === undefined || !slots.includes(open)) return null;
  const inHand = open === SLOT.RightHand || open === SLOT.LeftHand;
  const takesRight = inHand && wanted === undefined && !isShield(item) && slots.includes(SLOT.RightHand);
  const slot = takesRight ? SLOT.RightHand : open;
  const emptied = new Set([worn[slot]]);
  const right = worn[SLOT.RightHand];
  if (slot === SLOT.RightHand && isTwoHanded(item)) emptied.add(worn[SLOT.LeftHand]);
  if (slot === SLOT.LeftHand && right && isTwoHanded(right)) emptied.add(right);
  return { slot, off: [...emptied].filter((other) => other && other !== item) as ItemRecord[] };
}

/** What wearing an item takes from another slot than its own: a shield takes a staff out of the hands. */
export function displacedBy(entity: Entity, item: ItemRecord): readonly ItemRecord[] {
  const plan = planEquip(entity, item);
  return plan?.off.filter(({ equipSlot }) => equipSlot !== plan.slot) ?? [];
}

/**
 * Puts on an item from the pack, into the given slot or the first suitable one. Returns the items that were
 * taken off for it, or null if it cannot be worn.
 */
export function equipItem(entity: Entity, item: ItemRecord, wanted?: EquipSlot): ItemRecord[] | null {
  const plan = planEquip(entity, item, wanted);
  if (!plan) return null;
  for (const other of [item, ...plan.off]) unequipItem(entity, other);
  entity.equip.slots[plan.slot] = item;
  item.equipSlot = plan.slot;
  reapplyHeldEnchantments(entity);
  return [...plan.off];
}

const HANDS = [SLOT.RightHand, SLOT.LeftHand] as const;

/**
 * Fills the slots from the worn items after loading. If two items claim a slot, or one needs both hands, the first one
 * gets it.
 */
export function restoreEquipment(entity: Entity): void {
  const { slots } = entity.equip;
  slots.fill(null);
  for (const item of entity.items) {
    const slot = item.equipSlot;
    if (typeof slot !== 'number') continue;
    const right = slots[SLOT.RightHand];
    const lacksHand =
      slot === SLOT.RightHand
        ? isTwoHanded(item) && slots[SLOT.LeftHand]
        : slot === SLOT.LeftHand && right && isTwoHanded(right);
    // The setting for bows may have changed since the bow was taken in hand.
    const suits = isBow(item) ? HANDS : slotsFor(item, entity.isPlayer);
    const fits = suits.some((candidate) => candidate === slot) && !slots[slot] && !lacksHand;
    if (fits) slots[slot] = item;
    else item.equipSlot = null;
  }
  reapplyHeldEnchantments(entity);
}
