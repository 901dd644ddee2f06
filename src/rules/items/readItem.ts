/** Items that come from outside: strangers' offers are refused if anything is wrong, own saves lose nothing. */

import * as v from 'valibot';
import { isRecord } from '../../core/loose';
import { list, prepared, readSaved, readStrict, type Schema } from '../../core/schema';
import { initItemCondition } from './condition';
import type { ItemRecord } from './item';
import { fieldsThat, ITEM_FIELDS } from './itemFields';
import { isStackable } from './stacks';
import { templateOf } from './templates';

const REQUIRED: readonly (keyof ItemRecord)[] = ['group', 'templateIndex', 'name', 'value'];

const entriesOf = (fields: readonly (keyof ItemRecord)[]): v.ObjectEntries =>
  Object.fromEntries(
    fields.map((field) => {
      const schema: v.GenericSchema = ITEM_FIELDS[field][1];
      return [field, REQUIRED.includes(field) ? schema : v.nullish(schema)];
    }),
  );

/** What changes hands. Fields that only mean something to the owner are dropped. */
const OFFERED = v.object(entriesOf(fieldsThat('kind', 'look', 'piece', 'state')));

/** An item from a peer, a market or an imported file: a new record of known fields, or null. */
export function readItemRecord(raw: unknown): ItemRecord | null {
  // Quest items and lent gear never leave their owner. Nor do letters: only the owner's own game shows their text.
  if (!isRecord<ItemRecord>(raw) || raw.questItem || raw.lent || raw.letter) return null;
  const offered = readStrict(OFFERED, raw);
  if (!offered) return null;
  const isGiven = ([, value]: readonly [string, unknown]) => value !== undefined && value !== null;
  const item = Object.fromEntries(Object.entries(offered).filter(isGiven)) as unknown as ItemRecord;
  if (templateOf(item.templateIndex)?.group !== item.group) return null;
  if (item.artifact !== (item.group === 'Artifacts' ? true : undefined)) return null;
  if ((item.stackCount ?? 1) > 1 && !isStackable(item)) return null;
  if ((item.currentCondition ?? 0) > (item.maxCondition ?? 0)) return null;
  return initItemCondition(item);
}

/** Fills in what a damaged save has lost and the template still knows. */
function completed(raw: unknown): unknown {
  if (!isRecord<ItemRecord>(raw) || typeof raw.templateIndex !== 'number') return raw;
  const template = templateOf(raw.templateIndex);
  if (!template) return raw;
  const { group, name, value } = raw;
  return {
    ...raw,
    group: group ?? template.group,
    name: typeof name === 'string' ? name : template.name,
    value: Number.isFinite(value) ? value : template.value,
  };
}

/** An item in a save, also of a mod that is switched off. */
export const savedItem = prepared(
  v.looseObject(entriesOf(Object.keys(ITEM_FIELDS) as (keyof ItemRecord)[])),
  completed,
) as unknown as Schema<ItemRecord>;

const withoutLent = (raw: unknown): unknown =>
  Array.isArray(raw) ? raw.filter((item) => !(isRecord<ItemRecord>(item) && item.lent)) : raw;

/**
 * Items in a save. `most` is the limit for adding, which is the feature's to keep.
 * What was lent to the player, as in the arena, does not come back.
 */
export const savedItems = (most: number) =>
  prepared(list(savedItem, most), withoutLent) as unknown as Schema<ItemRecord[]>;

const ANY = savedItems(Number.MAX_SAFE_INTEGER);

/** The same for readers without a schema. */
export const loadItems = (raw: unknown): ItemRecord[] => readSaved(ANY, raw, []) ?? [];
