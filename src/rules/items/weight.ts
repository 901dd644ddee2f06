/** Weight of items and of what a character carries. */

import { entityMaxEncumbrance } from '../combat/characterValues';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import type { ItemRecord } from './item';
import { makeGold } from './makeItem';
import { materialOf } from './materials';
import { countOf } from './stacks';
import { templateOf } from './templates';

/** Kilograms of a single item before its material counts. */
const kindWeight = formula('kindWeight', ({ templateIndex }: ItemRecord): number => {
  return templateOf(templateIndex)?.weight ?? 0;
});

/** Kilograms of the whole stack. */
export function itemWeight(item: ItemRecord): number {
  const each = kindWeight(item);
  return each * (materialOf(item)?.weight ?? 1) * countOf(item);
}

export function weightOf(items: readonly ItemRecord[]): number {
  return items.reduce((sum, item) => sum + itemWeight(item), 0);
}

const COIN = itemWeight(makeGold(1));

export const goldWeight = ({ gold }: Entity): number => gold * COIN;

/** Kilograms of everything that an entity carries, including gold. Called every frame. */
export function carriedWeight(entity: Entity): number {
  let sum = goldWeight(entity);
  for (const item of entity.items) sum += itemWeight(item);
  return sum;
}

/** Load as a fraction of the maximum. Above 1 the entity cannot walk. */
export function burden(entity: Entity): number {
  return carriedWeight(entity) / Math.max(1, entityMaxEncumbrance(entity));
}

/** Whether the entity is overloaded, and its gold weighs more than everything else. */
export const isHeldByGold = (entity: Entity): boolean =>
  burden(entity) > 1 && goldWeight(entity) > weightOf(entity.items);
