/** All sections of a save together: they read completely, and the fullest save stays small. */

import { readFileSync } from 'node:fs';
import type * as v from 'valibot';
import { expect, it } from 'vitest';
import { savedForms } from '../core/saveSection';
import { readSaved, type Unread } from '../core/schema';
import { savedEntity } from '../rules/character/entityFields';
import { hasText } from '../text/textManager';
import './enterWorld';
import './online/onlineWorld';

function reads(name: string) {
  const { sections } = JSON.parse(readFileSync(`src/systems/saves/old/${name}.txt`, 'utf8'));
  const known = [...savedForms].filter(([key]) => sections[key] !== undefined);
  const unread: Unread[] = [];
  const read = known.map(([key, { schema }]) => [key, readSaved(schema, sections[key], unread)]);
  return { sections, unread, read: Object.fromEntries(read) };
}

it.each(['harbourTown', 'atTheHelm', 'firstDungeon', 'fullHold', 'firstErrand'])(
  'the old save %s is read completely',
  (name) => {
    expect(reads(name).unread).toEqual([]);
  },
);

it.each(['fullHold', 'firstErrand'])('the old save %s is written back unchanged', (name) => {
  const { sections, read } = reads(name);
  // Explored maps have a new format, and sections may have gained fields.
  const { maps: _, ...written } = JSON.parse(JSON.stringify(read));
  expect({ ...sections, ...written }).toMatchObject(sections);
});

it('every section has a name, for the message that it could not be read', () => {
  // These three have their own readers.
  const keys = ['character', 'quest', 'scenes', ...savedForms.keys()];
  expect(keys.filter((key) => !hasText(`menu.save.part.${key}`))).toEqual([]);
});

interface Walked {
  readonly type: string;
  readonly requirement?: unknown;
  readonly entries?: Readonly<Record<string, Walked>>;
  readonly item?: Walked;
  readonly items?: readonly Walked[];
  readonly value?: Walked;
  readonly wrapped?: Walked;
  readonly default?: unknown;
  readonly options?: readonly (Walked | string)[];
  readonly pipe?: readonly Walked[];
}

const sum = (sizes: readonly number[]) => sizes.reduce((all, size) => all + size, 0);

/** Lists without a limit, or with one that is never reached, have a few entries. */
const limitOf = ({ pipe = [] }: Walked): number =>
  pipe.reduce<number | null>((found, step) => {
    if (/^max_(length|entries)$/.test(step.type) && step.requirement !== Number.MAX_SAFE_INTEGER)
      return step.requirement as number;
    return found ?? (step.pipe ? limitOf(step) : null);
  }, null) ?? 20;

/** Optional fields that only a handful of all items have. */
const RARE = ['letter'];

/**
 * Size in bytes of the JSON if all top-level lists are full of ordinary entries. Lists inside them count as a
 * tenth full, deeper ones as two entries, and optional fields as present in a tenth of the cases.
 */
function fullSize(schema: Walked, depth = 0): number {
  const { type, entries, item, items, value, wrapped, options } = schema;
  const most = limitOf(schema);
  const filled = depth === 0 ? most : Math.min(most, depth === 1 ? Math.ceil(most / 10) : 2);
  const isSeldom = ({ wrapped: inner, type: kind, default: first }: Walked) =>
    inner !== undefined && kind !== 'nullable' && first === undefined;
  const fieldSize = ([name, field]: readonly [string, Walked]) =>
    (name.length + 4 + fullSize(field, depth)) * (RARE.includes(name) ? 0 : isSeldom(field) ? 0.1 : 1);
  if (wrapped) return fullSize(wrapped, depth);
  if (entries) return 2 + sum(Object.entries(entries).map(fieldSize));
  if (item) return 2 + filled * (1 + fullSize(item, depth + 1));
  if (value) return 2 + filled * (16 + fullSize(value, depth + 1));
  if (items) return 2 + sum(items.map((part) => 1 + fullSize(part, depth)));
  if (options)
    return Math.max(...options.map((one) => (typeof one === 'string' ? 12 : fullSize(one, depth))));
  return type === 'string' ? 2 + Math.max(Math.min(most, 20), most / 10) : 8;
}

it('the fullest save that the limits allow stays below 6 MiB', () => {
  const sizes = [...savedForms].map(
    ([key, { schema }]) => [key, fullSize(schema as unknown as Walked)] as const,
  );
  sizes.push(['character', fullSize(savedEntity as v.GenericSchema as unknown as Walked)]);
  // For quests and scenes, which have their own readers.
  const others = 500_000;
  expect(sum(sizes.map(([, size]) => size)) + others).toBeLessThan(6 * 2 ** 20);
});
