/** Condition of items: the initial value, wear and repair. */

import type { ItemGroup, ItemRecord } from './item';
import { ARMOR_MATERIAL, armourMaterial, materialOf } from './materials';
import { templateOf } from './templates';

/** Condition of a new iron weapon whose template has none. */
const WEAPON_CONDITION = 600;
/** Materials give the condition in quarters: 4 leaves it unchanged. */
const NEUTRAL_FACTOR = 4;
/** Fraction of the condition that a broken item from an old save gets. */
const BROKEN_FRACTION = 0.1;

export const ARROW = 131;

const WEARING_GROUPS: readonly ItemGroup[] = [
  'Weapons',
  'Armor',
  'MensClothing',
  'WomensClothing',
  'Jewellery',
  'Artifacts',
];
const BREAKING_GROUPS: readonly ItemGroup[] = ['Weapons', 'Armor'];

export const isArrow = (item: ItemRecord): boolean =>
  item.group === 'Weapons' && item.templateIndex === ARROW;

/** Whether an item is worn or wielded and wears out. */
export function keepsCondition(item: ItemRecord): boolean {
  return WEARING_GROUPS.includes(item.group);
}

function newCondition(item: ItemRecord): number {
  const template = templateOf(item.templateIndex);
  const ownPoints = template?.hitPoints ?? 0;
  const base = template && item.group === 'Weapons' && ownPoints === 0 ? WEAPON_CONDITION : ownPoints;
  const code = item.material;
  if (code === undefined || base <= 0) return base;
  // Leather and chain do not exist as weapon materials: they keep the template's condition.
  if (item.group === 'Armor' && (armourMaterial(code)?.armour ?? 0) < ARMOR_MATERIAL.Iron) return base;
  if (item.group !== 'Weapons' && item.group !== 'Armor') return base;
  return Math.trunc((base * (materialOf(item)?.condition ?? NEUTRAL_FACTOR)) / NEUTRAL_FACTOR);
}

/** Gives a new item its full condition, unless it has one. */
export function initItemCondition(item: ItemRecord): ItemRecord {
  if ((item.maxCondition !== undefined && item.maxCondition !== null) || Object.isFrozen(item)) return item;
  const condition = newCondition(item);
  item.maxCondition = condition;
  item.currentCondition = condition;
  return item;
}

/** Adds missing conditions to items of an older save. Returns the number of items changed. */
export function migrateItemConditions(items: unknown): number {
  if (!Array.isArray(items)) return 0;
  let changed = 0;
  for (const item of items as (ItemRecord | null | undefined)[]) {
    if (typeof item !== 'object' || item === null || Object.isFrozen(item)) continue;
    if ((item.maxCondition !== undefined && item.maxCondition !== null) || !keepsCondition(item)) continue;
    const before = item.currentCondition;
    initItemCondition(item);
    if (isArrow(item)) item.currentCondition = 0;
    else if (before === 0 && BREAKING_GROUPS.includes(item.group)) {
      item.currentCondition = Math.trunc((item.maxCondition ?? 0) * BROKEN_FRACTION);
    }
    changed += 1;
  }
  return changed;
}

export function isBroken(item: ItemRecord): boolean {
  return (item.maxCondition ?? 0) > 0 && (item.currentCondition ?? 0) <= 0;
}

/** Reduces an item's condition; true if this broke it. */
export function wearOut(item: ItemRecord, amount: number): boolean {
  const before = item.currentCondition ?? 0;
  if (before <= 0 || (item.maxCondition ?? 0) <= 0) return false;
  item.currentCondition = Math.max(0, before - amount);
  return item.currentCondition === 0;
}

export function repairFully(item: ItemRecord): void {
  if (item.maxCondition) item.currentCondition = item.maxCondition;
}

const CONDITION_WORDS = [
  [0.9, 'new'],
  [0.7, 'good'],
  [0.45, 'used'],
  [0.2, 'worn'],
  [0.0001, 'battered'],
  [0, 'broken'],
] as const;
export type ConditionWord = (typeof CONDITION_WORDS)[number][1];

/** The word for an item's condition; null if it does not wear. */
export function conditionWord(item: ItemRecord): ConditionWord | null {
  const full = item.maxCondition ?? 0;
  if (full <= 0 || isArrow(item)) return null;
  const share = (item.currentCondition ?? 0) / full;
  return CONDITION_WORDS.find(([least]) => share >= least)?.[1] ?? 'broken';
}
