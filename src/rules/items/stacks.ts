/** Lists of items: what stacks, adding and removing. */

import { isArrow, keepsCondition } from './condition';
import { type ItemRecord, mayPartWith } from './item';
import { templateOf } from './templates';

const POTION = 83;
const LAMP_OIL = 252;

export const countOf = (item: ItemRecord): number => item.stackCount ?? 1;
/** How many things there are, all of a stack counted. */
export const countAll = (items: readonly ItemRecord[]): number =>
  items.reduce((sum, item) => sum + countOf(item), 0);

export function isStackable(item: ItemRecord): boolean {
  if (keepsCondition(item) && !isArrow(item)) return false;
  if (typeof item.equipSlot === 'number' || !mayPartWith(item)) return false;
  const template = templateOf(item.templateIndex);
  return (
    template?.isIngredient === true ||
    template?.stackable === true ||
    (item.group === 'UselessItems1' && item.templateIndex === POTION) ||
    item.group === 'Books' ||
    item.group === 'Currency' ||
    isArrow(item) ||
    (item.group === 'UselessItems2' && item.templateIndex === LAMP_OIL)
  );
}

const isEmpty = (value: unknown) => value === undefined || value === null;

/** Deep equality; undefined equals null. */
export function alike(a: unknown, b: unknown): boolean {
  if (isEmpty(a) && isEmpty(b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return Object.is(a, b);
  const keys = new Set([...Object.keys(a), ...Object.keys(b)]);
  for (const key of keys) {
    if (!alike((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key])) return false;
  }
  return true;
}

/** Arrows stack whatever their condition. */
const kindOf = (item: ItemRecord) => ({
  ...item,
  stackCount: null,
  ...(isArrow(item) ? { currentCondition: null } : {}),
});

/** Whether two items differ at most in their number. */
export const sameKind = (a: ItemRecord, b: ItemRecord): boolean => alike(kindOf(a), kindOf(b));

/** Whether two items can become one stack. */
export const canMerge = (a: ItemRecord, b: ItemRecord): boolean =>
  a !== b && isStackable(a) && isStackable(b) && sameKind(a, b);

/** Adds an item to a list, or to a stack in it. Returns the record that now contains it. */
export function addItemToList(items: ItemRecord[], item: ItemRecord): ItemRecord {
  if (items.includes(item)) return item;
  const stack = items.find((other) => canMerge(other, item));
  if (!stack) {
    items.push(item);
    return item;
  }
  stack.stackCount = countOf(stack) + countOf(item);
  return stack;
}

/** Takes some or all of a stack out of a list; null if the item is not in it. */
export function takeFromList(
  items: ItemRecord[],
  item: ItemRecord,
  count: number = countOf(item),
): ItemRecord | null {
  const place = items.indexOf(item);
  if (place < 0 || !(count >= 1)) return null;
  const whole = countOf(item);
  if (count >= whole) {
    items.splice(place, 1);
    return item;
  }
  item.stackCount = whole - Math.floor(count);
  return { ...item, stackCount: Math.floor(count) };
}
