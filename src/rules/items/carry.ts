/** Weight limits: how much more a character or a wagon can take. */

import { entityMaxEncumbrance } from '../combat/characterValues';
import type { Entity } from '../entity';
import type { ItemRecord } from './item';
import { countOf } from './stacks';
import { templateNamed } from './templates';
import { carriedWeight, itemWeight, weightOf } from './weight';

/** Kilograms. */
export const WAGON_CAPACITY = 750;
const CART = templateNamed('Cart').index;

export const isWagon = ({ templateIndex }: ItemRecord): boolean => templateIndex === CART;
export const hasWagon = ({ items }: Entity): boolean => items.some(isWagon);

export interface CarryPlan {
  /** How many of the requested number fit; may be 0. */
  readonly amount: number;
  /** Not all of them fit. */
  readonly short: boolean;
}

function plan(item: ItemRecord, wished: number, room: number): CarryPlan {
  const each = itemWeight(item) / countOf(item);
  // Tolerance for rounding errors in sums of weights.
  const most = each > 0 ? Math.max(0, Math.floor((room + 1e-6) / each)) : wished;
  return { amount: Math.min(wished, most), short: most < wished };
}

/** How many of a stack an entity can still carry. */
export const planCarryTransfer = (entity: Entity, item: ItemRecord, wished = countOf(item)): CarryPlan =>
  plan(item, wished, entityMaxEncumbrance(entity) - carriedWeight(entity));

/** How many of a stack still fit into the wagon. */
export const planWagonTransfer = (
  wagon: readonly ItemRecord[],
  item: ItemRecord,
  wished = countOf(item),
): CarryPlan => plan(item, wished, WAGON_CAPACITY - weightOf(wagon));

/** Whether an entity can carry the items of a trade, after giving its own. */
export const canCarry = (
  entity: Entity,
  gets: readonly ItemRecord[],
  gives: readonly ItemRecord[],
): boolean =>
  weightOf(gets) <=
  Math.max(0, entityMaxEncumbrance(entity) - carriedWeight(entity)) + weightOf(gives) + 1e-6;
