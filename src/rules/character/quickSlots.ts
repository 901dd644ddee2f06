/** What lies on the quick keys: spells and things, known by what they are called, so that the next of a kind follows. */

import { isRecord, textOf, wholeUpTo } from '../../core/loose';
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

/** The slots of a save, whatever stands in it. */
export function readQuickSlots(raw: unknown): (QuickThing | null)[] {
  const list: readonly unknown[] = Array.isArray(raw) ? raw : [];
  return Array.from({ length: QUICK_SLOTS }, (_, slot) => {
    const entry = list[slot];
    if (!isRecord<{ spell: string; item: number; name: string }>(entry)) return null;
    const spell = textOf(entry.spell);
    if (spell) return { spell };
    const item = wholeUpTo(entry.item, 0xffff);
    return item === null ? null : { item, name: textOf(entry.name) };
  });
}
