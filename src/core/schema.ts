/**
 * Schemas: one description of a value gives its type, validation, limits and times.
 *
 * - `readStrict` is for untrusted data: one wrong field rejects the whole value.
 * - `readSaved` is for the player's own saves and cuts nothing: limits are ignored, a wrong field gets its default, a
 *   wrong entry is left out. What was left out is returned in `unread`, so that the save can keep it.
 *
 * All of valibot can be used. A schema inside a union or under a `v.check` is read as a whole or not at all.
 */

import * as v from 'valibot';
import { plainText } from './loose';

export type Schema<T = unknown> = v.GenericSchema<unknown, T> | v.GenericSchema<T>;
export type Value<S extends v.GenericSchema> = v.InferOutput<S>;

/** An integer with a meaning, such as an index or a kind: out of range it is invalid in saves, too. */
export const whole = (least: number, most: number) =>
  v.pipe(
    v.number(),
    v.check((value) => Number.isSafeInteger(value) && value >= least && value <= most),
  );

/** A number with a meaning, such as an angle or a fraction: out of range it is invalid in saves, too. */
export const within = (least: number, most: number) =>
  v.pipe(
    v.number(),
    v.check((value) => value >= least && value <= most),
  );

/** A quantity. `most` limits untrusted data only: a save keeps any amount. */
export const amount = (most: number) => v.pipe(v.number(), v.finite(), v.minValue(0), v.maxValue(most));

/** A quantity of countable things. Saves may hold a fraction, because a rule once forgot to round. */
export const count = (most: number) => v.pipe(v.number(), v.safeInteger(), v.minValue(0), v.maxValue(most));

export const text = (longest: number) => v.pipe(v.string(), v.maxLength(longest));

/** One line of text for the screen: hidden and direction-changing characters are replaced. */
export const line = (longest: number) =>
  v.pipe(
    v.string(),
    v.maxLength(longest),
    v.transform((value) => plainText(value, longest)),
  );

/** False if absent. */
export const flag = () => v.optional(v.boolean(), false);

/** A field of older saves that is no longer used. */
export const retired = v.optional(v.unknown());

export const list = <const S extends v.GenericSchema>(entry: S, most: number) =>
  v.pipe(v.array(entry), v.maxLength(most));

/** Entries by name; `isName` rejects invalid names. Note that JavaScript sorts names that are integers first. */
export const book = <const S extends v.GenericSchema>(
  entry: S,
  most: number,
  isName: (name: string) => boolean = () => true,
) => v.pipe(v.record(v.pipe(v.string(), v.check(isName)), entry), v.maxEntries(most));

/** A record with these optional entries only. */
export const partly = <const Name extends string, const S extends v.GenericSchema>(
  names: readonly Name[],
  entry: S,
) =>
  v.object(
    Object.fromEntries(names.map((name) => [name, v.exactOptional(entry)])) as {
      readonly [name in Name]: v.ExactOptionalSchema<S, undefined>;
    },
  );

/** A nested record. If it is missing, each of its fields gets its default. */
export const part = <const Fields extends v.ObjectEntries>(fields: Fields) => {
  const schema = v.object(fields);
  type Begun = v.InferInput<typeof schema>;
  return v.optional(schema, (): Begun => readSaved(schema, {}, []) as Begun);
};

/** Schema from a function that returns null for invalid data. */
export const readBy = <T>(read: (raw: unknown) => T | null) =>
  v.pipe(
    // Data to be written already has the right type; `read` validates what arrives.
    v.custom<T>(() => true),
    v.rawTransform<T, T>(({ dataset, addIssue, NEVER }) => {
      const value = read(dataset.value);
      if (value !== null) return value;
      addIssue();
      return NEVER;
    }),
  );

/** The player's own time, or the time that all players share. */
export type Clock = 'minutes' | 'days' | 'worldMinutes' | 'worldDays';

/** A time on a clock. It is moved when a save goes to a world whose clock shows another time. */
export const moment = (clock: Clock) => v.pipe(v.number(), v.finite(), v.metadata({ clock }));

/** Changes a saved value before it is read, for instance to add what an older version did not write. */
export const prepared = <const S extends v.GenericSchema>(schema: S, prepare: (raw: unknown) => unknown) =>
  v.pipe(schema, v.metadata({ prepare }));

/** The value to read if nothing was saved: lists and books start empty, a record gets the defaults of its fields. */
export function beginningOf(schema: v.GenericSchema): unknown {
  const { item, value, entries } = schema as Walked;
  if (item) return [];
  return value || entries ? {} : undefined;
}

/** Undefined if the value, or any part of it, does not match the schema. */
export function readStrict<const S extends v.GenericSchema>(schema: S, raw: unknown): Value<S> | undefined {
  const read = v.safeParse(schema, raw, { abortEarly: true });
  return read.success ? read.output : undefined;
}

/** A part of a save that could not be read, with its path. */
export interface Unread {
  readonly at: readonly string[];
  readonly raw: unknown;
  /** The schema has no such field: it belongs to another build. */
  readonly isUnknown?: true;
}

/** Undefined if the value as a whole cannot be read. Adds what was left out to `unread`. */
export function readSaved<const S extends v.GenericSchema>(
  schema: S,
  raw: unknown,
  unread: Unread[],
): Value<S> | undefined {
  return readPart(schema as Walked, raw, [], unread) as Value<S> | undefined;
}

/** The parts of valibot's schemas that this module uses. */
interface Walked extends v.GenericSchema {
  readonly entries?: Readonly<Record<string, Walked>>;
  readonly item?: Walked;
  readonly items?: readonly Walked[];
  readonly key?: Walked;
  readonly value?: Walked;
  readonly wrapped?: Walked;
  readonly options?: readonly Walked[];
  readonly pipe?: readonly (Step | Walked)[];
}

interface Step {
  readonly type: string;
  readonly metadata?: Notes;
}

interface Notes {
  readonly clock?: Clock;
  readonly prepare?: (raw: unknown) => unknown;
}

/** The steps of a pipe after its own check, with those of nested pipes. */
function stepsOf({ pipe = [] }: Walked): readonly Step[] {
  const [first, ...steps] = pipe;
  return first ? [...stepsOf(first as Walked), ...steps] : [];
}

const notesOf = (schema: Walked): Notes =>
  Object.assign({}, ...stepsOf(schema).map(({ metadata }) => metadata ?? {}));

const LIMITS = ['max_length', 'max_entries', 'max_value', 'safe_integer'];

/** Whether its parts can be read one by one: only limits and metadata follow in the pipe. */
const hasParts = (schema: Walked): boolean =>
  stepsOf(schema).every(({ type }) => LIMITS.includes(type) || type === 'metadata');

const isObject = (raw: unknown): raw is Readonly<Record<string, unknown>> =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw);

function readPart(schema: Walked, stored: unknown, at: readonly string[], unread: Unread[]): unknown {
  const raw = notesOf(schema).prepare?.(stored) ?? stored;
  const { wrapped, options, entries, item, value, type } = schema;
  if (wrapped) {
    if (raw === null && (type === 'nullable' || type === 'nullish')) return null;
    const read = raw === undefined ? undefined : readPart(wrapped, raw, at, unread);
    if (read !== undefined) return read;
    if (raw !== undefined && raw !== null) unread.push({ at, raw });
    return v.getDefault(schema) ?? (type === 'nullable' ? null : undefined);
  }
  if (!hasParts(schema)) return readWhole(schema, raw);
  if (options && (type === 'union' || type === 'variant'))
    return readEither(schema, options, raw, at, unread);
  if (entries) return isObject(raw) ? readFields(schema, entries, raw, at, unread) : undefined;
  if (item && type === 'array') {
    if (!Array.isArray(raw)) return undefined;
    return raw.flatMap((entry: unknown, index) => readEntry(item, entry, [...at, String(index)], unread));
  }
  if (value && type === 'record') {
    if (!isObject(raw)) return undefined;
    const isName = (name: string) => !schema.key || v.safeParse(schema.key, name).success;
    const read = Object.entries(raw).flatMap(([name, entry]) => {
      const good = isName(name) ? readEntry(value, entry, [...at, name], unread) : [];
      if (!isName(name)) unread.push({ at: [...at, name], raw: entry });
      return good.map((one) => [name, one] as const);
    });
    return Object.fromEntries(read);
  }
  return readWhole(schema, raw);
}

function readWhole(schema: Walked, raw: unknown): unknown {
  const read = v.safeParse(schema, raw);
  if (read.success) return read.output;
  return read.issues.every(({ type }) => LIMITS.includes(type)) ? raw : undefined;
}

function readEither(
  schema: Walked,
  options: readonly Walked[],
  raw: unknown,
  at: readonly string[],
  unread: Unread[],
): unknown {
  const whole = v.safeParse(schema, raw);
  if (whole.success) return whole.output;
  for (const option of options) {
    const before = unread.length;
    const read = readPart(option, raw, at, unread);
    if (read !== undefined) return read;
    unread.length = before;
  }
  return undefined;
}

/** A list with the entry, or an empty list if it cannot be read. */
function readEntry(schema: Walked, raw: unknown, at: readonly string[], unread: Unread[]): unknown[] {
  const before = unread.length;
  const read = readPart(schema, raw, at, unread);
  if (read !== undefined) return [read];
  unread.splice(before, Infinity, { at, raw });
  return [];
}

function readFields(
  schema: Walked,
  entries: Readonly<Record<string, Walked>>,
  raw: Readonly<Record<string, unknown>>,
  at: readonly string[],
  unread: Unread[],
): unknown {
  const read: Record<string, unknown> = {};
  for (const [name, field] of Object.entries(entries)) {
    const stored = Object.hasOwn(raw, name) ? raw[name] : undefined;
    const path = [...at, name];
    let value = readPart(field, stored, path, unread);
    if (value === undefined && !field.wrapped) {
      // A record is invalid if a field without a default is missing.
      if (!field.item && !field.value) return undefined;
      if (stored !== undefined) unread.push({ at: path, raw: stored });
      value = beginningOf(field);
    }
    if (value !== undefined) read[name] = value;
  }
  for (const [name, value] of Object.entries(raw)) {
    if (Object.hasOwn(entries, name)) continue;
    if (schema.type === 'loose_object') read[name] = value;
    else unread.push({ at: [...at, name], raw: value, isUnknown: true });
  }
  return read;
}

/**
 * Puts what an earlier load could not read back into a copy of the saved value, to try again. Entries are added to the
 * end of their list. `unread` keeps parts whose parent is gone, or whose path goes through a list entry, as the order
 * of the list may have changed.
 */
export function putBack(saved: unknown, unread: Unread[]): unknown {
  if (unread.length === 0) return saved;
  let raw: unknown = structuredClone(saved);
  const isPut = ({ at, raw: part }: Unread): boolean => {
    // The whole section, if the save has none now.
    if (at.length === 0 && (raw === null || raw === undefined)) {
      raw = part;
      return true;
    }
    let parent = raw;
    for (const name of at.slice(0, -1)) {
      parent = isObject(parent) && Object.hasOwn(parent, name) ? parent[name] : undefined;
    }
    const name = at.at(-1);
    if (Array.isArray(parent)) parent.push(part);
    else if (isObject(parent) && name !== undefined && !Object.hasOwn(parent, name)) {
      // Assignment would set the prototype for "__proto__".
      Object.defineProperty(parent, name, {
        value: part,
        enumerable: true,
        writable: true,
        configurable: true,
      });
    } else return false;
    return true;
  };
  unread.push(...unread.splice(0).filter((part) => !isPut(part)));
  return raw;
}

/** Paths of all times in the value, such as `effects.*.since`, where `*` means every entry. */
export function momentsIn(schema: v.GenericSchema, path = ''): readonly (readonly [Clock, string])[] {
  const { wrapped, options = [], entries = {}, item, items = [], value } = schema as Walked;
  const { clock } = notesOf(schema as Walked);
  const under = (name: string) => (path ? `${path}.${name}` : name);
  const found = [
    ...(clock ? [[clock, path] as const] : []),
    ...(wrapped ? momentsIn(wrapped, path) : []),
    ...options.filter((option) => isObject(option)).flatMap((option) => momentsIn(option, path)),
    ...Object.entries(entries).flatMap(([name, field]) => momentsIn(field, under(name))),
    ...(item ? momentsIn(item, under('*')) : []),
    ...items.flatMap((part, place) => momentsIn(part, under(String(place)))),
    ...(value ? momentsIn(value, under('*')) : []),
  ];
  return found.filter(
    ([kind, at], index) => found.findIndex((one) => one[0] === kind && one[1] === at) === index,
  );
}
