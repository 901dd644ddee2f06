/** Things on their way: into a pack, out of it, onto the ground, into a chest. Worn things come off first. */

import type { Entity } from '../entity';
import { unequipItem } from './equip';
import type { ItemRecord } from './item';
import { makeGold } from './makeItem';
import { addItemToList, countOf, takeFromList } from './stacks';

/** Stacks of things that fit into one chest, or into a heap on the ground. */
export const MAX_HELD = 100;

/** Moves some or all of a stack from an entity's pack to a list; answers what lies there now, or null. */
export function putAway(
  entity: Entity,
  item: ItemRecord,
  into: ItemRecord[],
  count: number = countOf(item),
): ItemRecord | null {
  // A quest's thing stays with its bearer, unless the quest is to leave it somewhere.
  if (item.questItem === true && !item.quest?.drops && into !== entity.wagonItems) return null;
  if (!entity.items.includes(item)) return null;
  unequipItem(entity, item);
  const taken = takeFromList(entity.items, item, count);
  return taken && addItemToList(into, taken);
}

/** Gold out of the purse, to where it can be picked up again. */
export function layDownGold(entity: Entity, gold: number, into: ItemRecord[]): void {
  if (!(gold > 0 && gold <= entity.gold)) return;
  entity.gold -= gold;
  addItemToList(into, makeGold(gold));
}

/** Moves some or all of a stack from a list into an entity's pack; gold goes to the purse. */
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
