/**
 * Spells and items on the quick keys. They are stored by name, so that the next item of the kind is found.
 */

import * as v from 'valibot';
import { list, text, type Value, whole } from '../../core/schema';
import type { Entity, SpellRecord } from '../entity';
import { isBroken } from '../items/condition';
import { slotsFor } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { nameOf, thingName } from '../tableNames';

export const QUICK_SLOTS = 10;

export type QuickThing =
  | { readonly spell: string }
  /** Template and name of an item: the name distinguishes potions. */
  | { readonly item: number; readonly name: string };

export const isSpell = (thing: ItemRecord | SpellRecord): thing is SpellRecord => 'effects' in thing;

export const quickThing = (thing: ItemRecord | SpellRecord): QuickThing =>
  isSpell(thing) ? { spell: thing.name } : { item: thing.templateIndex, name: thing.name };

/** In the player's language. */
export const quickName = (thing: QuickThing): string =>
  'spell' in thing ? nameOf('spell', thing.spell) : thingName(thing.name);

/** Sorts what is worn first, then what is worth more or in better condition. */
const byPreference = (a: ItemRecord, b: ItemRecord): number =>
  Number(typeof b.equipSlot === 'number') - Number(typeof a.equipSlot === 'number') ||
  b.value - a.value ||
  (b.currentCondition ?? 0) - (a.currentCondition ?? 0);

/**
 * The spell or item for a quick key, null if the character has none. Wearable items can be replaced by
 * another of their kind. The pack may contain several of the same name, such as loot that the player wants to sell.
 */
export function findQuick({ spells, items }: Entity, thing: QuickThing): ItemRecord | SpellRecord | null {
  if ('spell' in thing) return spells.find(({ name }) => name === thing.spell) ?? null;
  const kind = items
    .filter((item) => item.templateIndex === thing.item && !isBroken(item))
    .sort(byPreference);
  return (
    kind.find(({ name }) => name === thing.name) ?? kind.find((item) => slotsFor(item).length > 0) ?? null
  );
}

/** Null for an empty slot. */
export const SAVED_QUICK_SLOTS = list(
  v.nullable(
    v.union([
      v.object({ spell: text(80) }),
      v.object({ item: whole(0, 0xffff), name: v.optional(text(80), '') }),
    ]),
  ),
  QUICK_SLOTS,
);

export const quickSlotsOf = (saved: Value<typeof SAVED_QUICK_SLOTS>): (QuickThing | null)[] =>
  Array.from({ length: QUICK_SLOTS }, (_, slot) => saved[slot] ?? null);
