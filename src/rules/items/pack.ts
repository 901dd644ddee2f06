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
  // Without horse or wagon in the pack, the player has none, and the load would fall out.
  if (item.group === 'Transportation') return null;
  // Quest items cannot be put down, unless the quest asks for it.
  if (item.questItem === true && !item.quest?.drops && into !== entity.wagonItems) return null;
  // Lent gear is taken back from the pack. A prisoner could hide a weapon and fight the guards with it.
  if (item.lent) return null;
  const taken = takeOut(entity, item, count);
  return taken && addItemToList(into, taken);
}

/** Takes items out of an entity's pack or wagon. Returns null if they are not there. */
export function takeOut(
  entity: Entity,
  item: ItemRecord,
  count: number = countOf(item),
  from: ItemRecord[] = entity.items,
): ItemRecord | null {
  if (!from.includes(item)) return null;
  unequipItem(entity, item);
  return takeFromList(from, item, count);
}

/** Gives an entity an item that is in no list. Gold goes to its purse. Returns the record that contains it. */
export function receive(entity: Entity, item: ItemRecord): ItemRecord {
  if (item.group !== 'Currency') return addItemToList(entity.items, item);
  entity.gold += countOf(item);
  return item;
}

/** Puts gold down as an item that can be picked up again. */
export function dropGold(entity: Entity, gold: number, into: ItemRecord[]): void {
  if (!(gold > 0 && gold <= entity.gold)) return;
  entity.gold -= gold;
  addItemToList(into, makeGold(gold));
}

/** Moves items from a list to an entity's pack, gold to its purse. */
export function pickUp(
  entity: Entity,
  item: ItemRecord,
  from: ItemRecord[],
  count: number = countOf(item),
): ItemRecord | null {
  const taken = takeFromList(from, item, count);
  return taken && receive(entity, taken);
}
