/** What an entity wears and holds. */

import type { Entity } from '../entity';
import type { ItemRecord } from './item';

/** Each worn thing once, from head to feet. */
export function wornItems(entity: Entity): ItemRecord[] {
  return entity.equip.slots.filter((item): item is ItemRecord => item !== null && item !== undefined);
}
