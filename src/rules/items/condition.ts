/** How whole a thing is: what it starts with, what a fight takes, what a repair gives back. */

import type { ItemGroup, ItemRecord } from './item';
import { ARMOR_MATERIAL, armourMaterial, materialOf } from './materials';
import { templateOf } from './templates';

/** Condition of every new iron weapon whose kind names none of its own. */
const WEAPON_CONDITION = 600;
/** The factor that leaves a condition as it is. */
const NEUTRAL_FACTOR = 4;
/** What a thing that broke long ago is worth today, of its full condition. */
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

/** A thing that one wears or wields, and that wears out. */
export function keepsCondition(item: ItemRecord): boolean {
  return WEARING_GROUPS.includes(item.group);
}

function newCondition(item: ItemRecord): number {
  const template = templateOf(item.templateIndex);
  const ownPoints = template?.hitPoints ?? 0;
  const base = template && item.group === 'Weapons' && ownPoints === 0 ? WEAPON_CONDITION : ownPoints;
  const code = item.material;
  if (code === undefined || base <= 0) return base;
  // Leather and chain have no twin among the weapon metals: they keep the kind's own condition.
  if (item.group === 'Armor' && (armourMaterial(code)?.armour ?? 0) < ARMOR_MATERIAL.Iron) return base;
  if (item.group !== 'Weapons' && item.group !== 'Armor') return base;
  return Math.trunc((base * (materialOf(item)?.condition ?? NEUTRAL_FACTOR)) / NEUTRAL_FACTOR);
}

/** Gives a new thing its full condition; one that has a condition keeps it. */
export function initItemCondition(item: ItemRecord): ItemRecord {
  if ((item.maxCondition !== undefined && item.maxCondition !== null) || Object.isFrozen(item)) return item;
  const condition = newCondition(item);
  item.maxCondition = condition;
  item.currentCondition = condition;
  return item;
}

/** Gives the things of an older save the condition they lack; answers how many it changed. */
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

/** Takes condition off a thing; answers whether this broke it. */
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

/** How a thing looks to whoever picks it up; nothing for what never wears. */
export function conditionWord(item: ItemRecord): ConditionWord | null {
  const full = item.maxCondition ?? 0;
  if (full <= 0 || isArrow(item)) return null;
  const share = (item.currentCondition ?? 0) / full;
  return CONDITION_WORDS.find(([least]) => share >= least)?.[1] ?? 'broken';
}
