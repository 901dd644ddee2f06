/** What things weigh, and what one has on one's back. */

import { entityMaxEncumbrance } from '../combat/characterValues';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import type { ItemRecord } from './item';
import { makeGold } from './makeItem';
import { materialOf } from './materials';
import { countOf } from './stacks';
import { templateOf } from './templates';

/** Kilograms of one thing of a kind, before its metal counts. */
const kindWeight = formula('kindWeight', ({ templateIndex }: ItemRecord): number => {
  return templateOf(templateIndex)?.weight ?? 0;
});

/** Kilograms of a whole stack. */
export function itemWeight(item: ItemRecord): number {
  const each = kindWeight(item);
  return each * (materialOf(item)?.weight ?? 1) * countOf(item);
}

export function weightOf(items: readonly ItemRecord[]): number {
  return items.reduce((sum, item) => sum + itemWeight(item), 0);
}

const COIN = itemWeight(makeGold(1));

export const goldWeight = ({ gold }: Entity): number => gold * COIN;

/** Everything that an entity carries, its gold included; asked in each frame. */
export function carriedWeight(entity: Entity): number {
  let sum = goldWeight(entity);
  for (const item of entity.items) sum += itemWeight(item);
  return sum;
}

/** How heavily one is laden: 0 with nothing, 1 with all that one can bear; above 1 one cannot walk. */
export function burden(entity: Entity): number {
  return carriedWeight(entity) / Math.max(1, entityMaxEncumbrance(entity));
}

/** Whether one could walk if it were not for the gold in one's purse. */
export const isHeldByGold = (entity: Entity): boolean =>
  burden(entity) > 1 && burden({ ...entity, gold: 0 }) <= 1;
