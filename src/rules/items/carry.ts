/** How much more one can take up: a back bears so much, a wagon so much. */

import { entityMaxEncumbrance } from '../combat/characterValues';
import type { Entity } from '../entity';
import type { ItemRecord } from './item';
import { countOf } from './stacks';
import { templateNamed } from './templates';
import { carriedWeight, itemWeight, weightOf } from './weight';

/** Kilograms that a wagon holds. */
export const WAGON_CAPACITY = 750;
const CART = templateNamed('Cart').index;

export const isWagon = ({ templateIndex }: ItemRecord): boolean => templateIndex === CART;
export const hasWagon = ({ items }: Entity): boolean => items.some(isWagon);

export interface CarryPlan {
  /** How many of the wished number can be taken; 0 when not even one. */
  readonly amount: number;
  /** Fewer than were wished. */
  readonly short: boolean;
}

function plan(item: ItemRecord, wished: number, room: number): CarryPlan {
  const each = itemWeight(item) / countOf(item);
  // A hair more than fits still fits: sums of weights are never quite round.
  const most = each > 0 ? Math.max(0, Math.floor((room + 1e-6) / each)) : wished;
  return { amount: Math.min(wished, most), short: most < wished };
}

/** How many of a stack an entity can still take upon itself. */
export const planCarryTransfer = (entity: Entity, item: ItemRecord, wished = countOf(item)): CarryPlan =>
  plan(item, wished, entityMaxEncumbrance(entity) - carriedWeight(entity));

/** How many of a stack still fit into a wagon. */
export const planWagonTransfer = (
  wagon: readonly ItemRecord[],
  item: ItemRecord,
  wished = countOf(item),
): CarryPlan => plan(item, wished, WAGON_CAPACITY - weightOf(wagon));

/** Whether an entity can take all of this upon itself, once it has given that away. */
export const canCarry = (
  entity: Entity,
  gets: readonly ItemRecord[],
  gives: readonly ItemRecord[],
): boolean =>
  weightOf(gets) <=
  Math.max(0, entityMaxEncumbrance(entity) - carriedWeight(entity)) + weightOf(gives) + 1e-6;
