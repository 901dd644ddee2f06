/** A save is a record of sections. Each feature registers one, and is the only one to know its content. */

import * as v from 'valibot';
import { beginningOf, type Clock, momentsIn, putBack, readSaved, type Unread } from './schema';

export type Json = null | boolean | number | string | readonly Json[] | { readonly [key: string]: Json };

/**
 * Paths of the times in a section, such as `effects.*.since`, where `*` means every entry of a list or record. They are
 * moved when a save goes to a world with another clock. A section without times says `{}`.
 */
export type TimePaths = { readonly [clock in Clock]?: readonly string[] };

export interface SaveSection {
  /** Section name in the save. Never change it after a release. */
  readonly key: string;
  readonly moments: TimePaths;
  /** Without this section a save cannot be loaded. */
  readonly isRequired?: true;
  write(): Json;
  /**
   * Loads what any build wrote; undefined if the save has no such section. On entry `unread` holds what earlier loads
   * could not read; on return, what is still unreadable. The save keeps it. Throw if nothing can be read.
   */
  load(raw: Json | undefined, unread?: Unread[]): void;
  /** Called after all sections of a save are loaded, for work that needs other sections. */
  loaded?(): void;
}

/** Key, schema and time paths of a section: gives `write` and `load` their types. */
export interface SavedForm<T> {
  readonly key: string;
  readonly schema: v.GenericSchema<unknown, T>;
  readonly moments: TimePaths;
}

const forms = new Map<string, SavedForm<unknown>>();

/** The forms of all loaded modules, for tests that check every section. */
export const savedForms: ReadonlyMap<string, SavedForm<unknown>> = forms;

/**
 * Defines a section by the fields of a record, or by a schema if it is a list, a book or a single value. Every field
 * must have a default or be a list or a book, so that a new game can begin without the section.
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

/** Replaces the content of a map with loaded entries. */
export function refill<Key, Entry>(map: Map<Key, Entry>, entries: Iterable<readonly [Key, Entry]>): void {
  map.clear();
  for (const [key, entry] of entries) map.set(key, entry);
}

/** The entries of a book whose keys are numbers. */
export const numbered = <Entry>(entries: Readonly<Record<string, Entry>>): [number, Entry][] =>
  Object.entries(entries).map(([key, entry]) => [Number(key), entry]);

/** Readonly version of T: what may be written where the schema reads `T`. */
export type Written<T> = T extends object ? { readonly [field in keyof T]: Written<T[field]> } : T;

/** Builds a section from its form. `load` gets every field with its type, even from an old or damaged save. */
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
