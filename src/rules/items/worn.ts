import type { Entity } from '../entity';
import type { ItemRecord } from './item';

/** Worn items, from head to feet. */
export function wornItems(entity: Entity): ItemRecord[] {
  return entity.equip.slots.filter((item): item is ItemRecord => item !== null && item !== undefined);
}
