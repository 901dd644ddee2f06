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

/** Possible slots, best first; empty if the item cannot be worn. */
export function slotsFor(item: ItemRecord): readonly EquipSlot[] {
  const worn = templateOf(item.templateIndex)?.worn;
  if (!worn) return [];
  if (switches.bowsLeft && isBow(item)) return [SLOT.LeftHand];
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

/**
 * Puts on an item from the pack, into the given slot or the first suitable one. Returns the items that were
 * taken off for it, or null if it cannot be worn.
 */
export function equipItem(entity: Entity, item: ItemRecord, wanted?: EquipSlot): ItemRecord[] | null {
  const slots = slotsFor(item);
  const { slots: worn } = entity.equip;
  const slot = wanted ?? slots.find((candidate) => !worn[candidate]) ?? slots[0];
  if (slot === undefined || !slots.includes(slot)) return null;
  const inHand = slot === SLOT.RightHand || slot === SLOT.LeftHand;
  const target =
    inHand && wanted === undefined && !isShield(item) && slots.includes(SLOT.RightHand)
      ? SLOT.RightHand
      : slot;
  unequipItem(entity, item);
  const off = new Set<ItemRecord>();
  const takeOff = (place: EquipSlot) => {
    const other = worn[place];
    if (other && unequipItem(entity, other)) off.add(other);
  };
  takeOff(target);
  if (inHand) {
    const right = worn[SLOT.RightHand];
    if (isTwoHanded(item) && target === SLOT.RightHand) takeOff(SLOT.LeftHand);
    else if (target === SLOT.LeftHand && right && isTwoHanded(right)) takeOff(SLOT.RightHand);
  }
  worn[target] = item;
  item.equipSlot = target;
  reapplyHeldEnchantments(entity);
  return [...off];
}

/** Fills the slots from the worn items after loading. If two items claim a slot, the first one gets it. */
export function restoreEquipment(entity: Entity): void {
  entity.equip.slots.fill(null);
  for (const item of entity.items) {
    const slot = item.equipSlot;
    if (typeof slot !== 'number') continue;
    const fits = slotsFor(item).some((candidate) => candidate === slot) && !entity.equip.slots[slot];
    if (fits) entity.equip.slots[slot] = item;
    else item.equipSlot = null;
  }
  reapplyHeldEnchantments(entity);
}
