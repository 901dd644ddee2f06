/** A save is a record of sections. Each feature registers one and alone knows what is in it. */

import * as v from 'valibot';
import { beginningOf, type Clock, momentsIn, putBack, readSaved, type Unread } from './schema';

export type Json = null | boolean | number | string | readonly Json[] | { readonly [key: string]: Json };

/**
 * Where a section keeps moments, to move them when a save goes to another clock: paths such as `effects.*.since`, in
 * which a star stands for every entry of a list or a record. A section without any says `{}`.
 */
export type Moments = { readonly [clock in Clock]?: readonly string[] };

export interface SaveSection {
  /** The section's name in the save; never changes once released. */
  readonly key: string;
  readonly moments: Moments;
  /** There is no game without it: if it cannot be loaded, neither can the save. */
  readonly isRequired?: true;
  write(): Json;
  /**
   * Takes what any build wrote, or undefined for a save without this section. `unread` holds what earlier loadings could
   * not read, and afterwards what still cannot be read: the save keeps it. An error means that nothing could be read.
   */
  load(raw: Json | undefined, unread?: Unread[]): void;
  /** Called once all sections of a save are loaded, for what needs another one. */
  loaded?(): void;
}

/** The form of a section: what the feature writes and loads has its type. */
export interface SavedForm<T> {
  readonly key: string;
  readonly schema: v.GenericSchema<unknown, T>;
  readonly moments: Moments;
}

const forms = new Map<string, SavedForm<unknown>>();

/** All forms of the modules that are loaded, for tests that go over every section. */
export const savedForms: ReadonlyMap<string, SavedForm<unknown>> = forms;

/**
 * The form of a section: the fields of a record, or a schema if it is a list, a book or a single value. Every field needs a
 * default, or be a list or a book, so that a game can begin without the section.
 */
export function savedForm<const Fields extends v.ObjectEntries>(
  key: string,
  fields: Fields,
): SavedForm<v.InferOutput<v.ObjectSchema<Fields, undefined>>>;
export function savedForm<const S extends v.GenericSchema>(
  key: string,
  schema: S,
): SavedForm<v.InferOutput<S>>;
export function savedForm(key: string, form: v.ObjectEntries | v.GenericSchema): SavedForm<unknown> {
  const schema = isSchema(form) ? form : v.object(form);
  if (readSaved(schema, beginningOf(schema), []) === undefined)
    throw new Error(`[save] a field of ${key} has no default value`);
  const moments: Record<string, string[]> = {};
  for (const [clock, path] of momentsIn(schema)) {
    moments[clock] ??= [];
    moments[clock].push(path);
  }
  const saved: SavedForm<unknown> = { key, schema: schema as v.GenericSchema<unknown>, moments };
  forms.set(key, saved);
  return saved;
}

const isSchema = (form: v.ObjectEntries | v.GenericSchema): form is v.GenericSchema =>
  form['kind'] === 'schema';

/** Takes what a section has loaded into a map that its owner keeps. */
export function refill<Key, Entry>(map: Map<Key, Entry>, entries: Iterable<readonly [Key, Entry]>): void {
  map.clear();
  for (const [key, entry] of entries) map.set(key, entry);
}

/** A book whose names are numbers. */
export const numbered = <Entry>(entries: Readonly<Record<string, Entry>>): [number, Entry][] =>
  Object.entries(entries).map(([key, entry]) => [Number(key), entry]);

/** What may be written where a schema reads `T`: nothing is changed by writing, so all of it may be readonly. */
export type Written<T> = T extends object ? { readonly [field in keyof T]: Written<T[field]> } : T;

/** A section by its form. `load` gets every field with its type, also from an old or a damaged save. */
export function section<T>(
  form: SavedForm<T>,
  feature: {
    readonly write: () => Written<T>;
    readonly load: (saved: T) => void;
    readonly loaded?: () => void;
  },
): SaveSection {
  return {
    key: form.key,
    moments: form.moments,
    write: () => feature.write() as Json,
    load(saved, unread = []) {
      const value = readSaved(form.schema, putBack(saved ?? beginningOf(form.schema), unread), unread);
      if (value === undefined) throw new Error(`[save] ${form.key} has another form`);
      feature.load(value);
    },
    loaded: () => feature.loaded?.(),
  };
}
