/**
 * Random bodies of messages and requests, made from their schemas: a new row is tried without being added to a list. Only a
 * new kind of reader needs an example in `EXAMPLES`.
 */

import type * as v from 'valibot';
import { recordOf } from '../../src/core/loose';
import { pick, type RandomSource } from '../../src/core/random';
import { readStrict } from '../../src/core/schema';
import { makeByName } from '../../src/rules/items/makeItem';
import { spellOf } from '../../src/rules/magic/spells';
import { FIRST_ARMS } from '../../src/rules/online/guilds/heraldry';
import { testCharacter } from '../../src/rules/testCharacter';
import { LOOK } from '../../tools/drive/onlinePlayer';

const ITEM = makeByName('Dagger');
/** What functions read that a schema cannot describe. */
const EXAMPLES: readonly unknown[] = [
  ...['someone', 'another-one', 'land.1', 'dungeon.7', 'house.5.2', 'gambit:1:2', '12.3'],
  ...[ITEM, makeByName('Arrow'), spellOf(64), spellOf(14), LOOK, FIRST_ARMS],
  { items: [ITEM], gold: 3 },
  { s: 'point', c: [1, 2, 3], p: 'land.1' },
  { x: 1, y: 2, z: 3, a: 0, mv: 1 },
  { templateIndex: 1, group: 'Weapons', equipSlot: 1 },
  { format: 1, info: { stamp: 'a', level: 2 }, sections: { character: testCharacter({ gold: 50 }) } },
];
const NUMBERS = [0, 1, 2, 3, 7, 50, 0.5, 1000, -1, 1_000_000];
const TEXTS = [
  '',
  'a',
  'Ann',
  'Some words',
  'long enough',
  'ashford',
  ...EXAMPLES.filter((one) => typeof one === 'string'),
];
const TRIES = 200;

/** The parts of valibot's schemas that are used here. */
interface Walked extends v.GenericSchema {
  readonly entries?: Readonly<Record<string, Walked>>;
  readonly item?: Walked;
  readonly wrapped?: Walked;
  readonly options?: readonly unknown[];
  readonly literal?: unknown;
}

export class Samples {
  /** `examples` are tried as well, such as the ids of players who are there. */
  constructor(
    private readonly random: RandomSource,
    private readonly examples: readonly unknown[] = [],
    /** Whether lists have entries and optional fields are there. Otherwise chance decides. */
    private readonly isFull = false,
  ) {}

  /** A value that the schema accepts, as a client would send it. */
  valid(schema: v.GenericSchema): unknown {
    for (let tries = TRIES; tries > 0; tries--) {
      const value = this.#draw(schema as Walked);
      if (readStrict(schema, value) !== undefined) return value;
    }
    // Chance may miss the only one that fits.
    const known = EXAMPLES.find((value) => readStrict(schema, value) !== undefined);
    if (known !== undefined) return known;
    throw new Error(`No example in service/testing/samples.ts fits: ${JSON.stringify(schema).slice(0, 300)}`);
  }

  #has(): boolean {
    return this.isFull || this.random() < 0.7;
  }

  #draw(schema: Walked): unknown {
    const { random } = this;
    const { type, entries, item, wrapped, options, literal } = schema;
    if (entries) {
      const fields = Object.entries(entries).map(([name, field]) => [name, this.#field(field)] as const);
      return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
    }
    if (item)
      return Array.from({ length: this.isFull ? 1 : Math.floor(random() * 4) }, () => this.valid(item));
    if (wrapped) return this.#has() ? this.valid(wrapped) : type === 'nullable' ? null : undefined;
    if (type === 'literal') return literal;
    if (type === 'picklist') return pick(random, options ?? []);
    if (options) return this.valid(pick(random, options) as Walked);
    if (type === 'number') return pick(random, NUMBERS);
    if (type === 'boolean') return random() < 0.5;
    const own = this.examples.length > 0 && random() < 0.5 ? this.examples : EXAMPLES;
    return type === 'string' ? pick(random, random() < 0.5 ? TEXTS : own) : pick(random, own);
  }

  #field(schema: Walked): unknown {
    const { type, wrapped } = schema;
    const isOptional = type === 'optional' || type === 'exact_optional';
    return isOptional && wrapped ? (this.#has() ? this.valid(wrapped) : undefined) : this.valid(schema);
  }
}

/** JSON that breaks code which expects text, writes it again or stores it. */
export const HOSTILE = {
  number: '1e300',
  list: '[true]',
  toString: '{"toString":1}',
  nested: '['.repeat(60_000) + ']'.repeat(60_000),
  null: '"\\u0000"',
} as const;

/** The value with each of its parts in turn replaced by `@`. */
export function* spoilt(value: unknown): Generator<unknown> {
  yield '@';
  if (typeof value !== 'object' || value === null) return;
  for (const [name, part] of Object.entries(value))
    for (const worse of spoilt(part))
      yield Array.isArray(value) ? value.with(Number(name), worse) : { ...value, [name]: worse };
}

/** A random part of the value replaced by `@`. */
export function spoil(value: unknown, random: RandomSource): unknown {
  const parts = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  if (parts.length === 0 || random() < 0.2) return '@';
  const [name, part] = pick(random, parts);
  const worse = spoil(part, random);
  return Array.isArray(value) ? value.with(Number(name), worse) : { ...recordOf(value), [name]: worse };
}
