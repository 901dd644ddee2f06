/** The values of the game's options, by section and key. `OPTIONS` defines them. */

import type { Json } from '../../core/saveSection';
import { SETTINGS_KEY } from '../../core/shell';
import { pageStorage } from '../pageStorage';
import { fitted, OPTIONS, type OptionKey, type OptionSpec, type OptionValue, type Section } from './options';
import { RecordStore } from './recordStore';
import { rulesChanged, sharedRule } from './sharedRules';

const store = new RecordStore(pageStorage, SETTINGS_KEY);

/** Cache, as the world reads some options in every frame. */
const values = new Map<string, Map<string, Json>>();
store.changed.on(([section, key]) => values.get(section!)?.delete(key!));
rulesChanged.on((path) => store.changed.emit(path, store.get(path)));

/** The player's value of an option, or its default. */
export const readSetting = <S extends Section, K extends OptionKey<S>>(section: S, key: K) =>
  readOption(section, key) as OptionValue<S, K>;

export function writeSetting<S extends Section, K extends OptionKey<S>>(
  section: S,
  key: K,
  value: OptionValue<S, K>,
): void {
  writeOption(section, key, value as Json);
}

/** Calls back with the option's value now and after every change. Returns the unsubscribe function. */
export const watchSetting = <S extends Section, K extends OptionKey<S>>(
  section: S,
  key: K,
  use: (value: OptionValue<S, K>) => void,
): (() => void) => watchOption(section, key, (value) => use(value as OptionValue<S, K>));

// --- Untyped access, for code that works with the names in tables

export function readOption(section: string, key: string): Json {
  const shared = sharedRule(section, key);
  if (shared !== undefined) return shared;
  let known = values.get(section);
  if (!known) {
    known = new Map();
    values.set(section, known);
  }
  let value = known.get(key);
  if (value === undefined) {
    value = fitted(specOf(section, key), store.get([section, key]));
    known.set(key, value);
  }
  return value;
}

export const writeOption = (section: string, key: string, value: Json): void =>
  store.set([section, key], value);

export function watchOption(section: string, key: string, use: (value: Json) => void): () => void {
  use(readOption(section, key));
  return store.changed.on(([changedSection, changedKey]) => {
    if (changedSection === section && changedKey === key) use(readOption(section, key));
  });
}

const SPECS: ReadonlyMap<string, OptionSpec> = new Map(
  Object.entries<Record<string, OptionSpec>>(OPTIONS).flatMap(([section, options]) =>
    Object.entries(options).map(([key, spec]) => [`${section}.${key}`, spec] as const),
  ),
);

export function specOf(section: string, key: string): OptionSpec {
  const spec = SPECS.get(`${section}.${key}`);
  if (!spec) throw new Error(`[settings] there is no option ${section}.${key}`);
  return spec;
}

export const onSettingChanged = (changed: (path: readonly string[]) => void): (() => void) =>
  store.changed.on(changed);

/** Stored values of options that this version does not have. They stay in the file. */
export const unreadOptions = () => store.pairs().filter(([section, key]) => !SPECS.has(`${section}.${key}`));

/** Whether the player's value differs from the default. */
export const isChanged = (section: string, key: string): boolean =>
  readOption(section, key) !== specOf(section, key).initial;

export const resetOption = (section: string, key: string): void => store.set([section, key], undefined);

/** Resets every option to its default. */
export function resetAllSettings(): void {
  for (const name of SPECS.keys()) store.set(name.split('.'), undefined);
}
