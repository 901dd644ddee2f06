/** What lies on the quick keys: spells and things, known by what they are called, so that the next of a kind follows. */

import * as v from 'valibot';
import { list, text, type Value, whole } from '../../core/schema';
import type { Entity, SpellRecord } from '../entity';
import { isBroken } from '../items/condition';
import { slotsFor } from '../items/equip';
import type { ItemRecord } from '../items/item';

export const QUICK_SLOTS = 10;

export type QuickThing =
  | { readonly spell: string }
  /** A thing of a template, with the name that tells one potion from another. */
  | { readonly item: number; readonly name: string };

export const isSpell = (thing: ItemRecord | SpellRecord): thing is SpellRecord => 'effects' in thing;

export const quickThing = (thing: ItemRecord | SpellRecord): QuickThing =>
  isSpell(thing) ? { spell: thing.name } : { item: thing.templateIndex, name: thing.name };

export const quickName = (thing: QuickThing): string => ('spell' in thing ? thing.spell : thing.name);

/** The spell or thing itself, if one still has it; a worn blade gives way to another of its kind. */
export function findQuick({ spells, items }: Entity, thing: QuickThing): ItemRecord | SpellRecord | null {
  if ('spell' in thing) return spells.find(({ name }) => name === thing.spell) ?? null;
  const kind = items.filter((item) => item.templateIndex === thing.item && !isBroken(item));
  return (
    kind.find(({ name }) => name === thing.name) ?? kind.find((item) => slotsFor(item).length > 0) ?? null
  );
}

/** A slot is null if nothing lies on it. */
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
