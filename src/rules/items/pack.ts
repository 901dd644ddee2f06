/** Moves items: into a pack, out of it, onto the ground, into a chest. Worn items are taken off first. */

import type { Entity } from '../entity';
import { unequipItem } from './equip';
import type { ItemRecord } from './item';
import { makeGold } from './makeItem';
import { addItemToList, countOf, takeFromList } from './stacks';

/** Owner of piles on the ground that the player has put down. Each item has its own sprite. */
export const DROPPED = 'dropped';
/** Owner of a dungeon's chest once the player has put something in: it stays as it is until it is empty. */
export const STORED = 'stored';
/** Maximum number of stacks in a chest or a heap on the ground. */
export const MAX_HELD = 100;

/**
 * Moves items from an entity's pack to a list. Returns the record in that list, or null if nothing was moved.
 */
export function putAway(
  entity: Entity,
  item: ItemRecord,
  into: ItemRecord[],
  count: number = countOf(item),
): ItemRecord | null {
  // Quest items cannot be put down, unless the quest asks for it.
  if (item.questItem === true && !item.quest?.drops && into !== entity.wagonItems) return null;
  if (!entity.items.includes(item)) return null;
  unequipItem(entity, item);
  const taken = takeFromList(entity.items, item, count);
  return taken && addItemToList(into, taken);
}

/** Puts gold down as an item that can be picked up again. */
export function dropGold(entity: Entity, gold: number, into: ItemRecord[]): void {
  if (!(gold > 0 && gold <= entity.gold)) return;
  entity.gold -= gold;
  addItemToList(into, makeGold(gold));
}

/** Moves items from a list to an entity's pack. Gold goes to its purse. */
export function pickUp(
  entity: Entity,
  item: ItemRecord,
  from: ItemRecord[],
  count: number = countOf(item),
): ItemRecord | null {
  const taken = takeFromList(from, item, count);
  if (!taken) return null;
  if (taken.group === 'Currency') {
    entity.gold += countOf(taken);
    return taken;
  }
  return addItemToList(entity.items, taken);
}
