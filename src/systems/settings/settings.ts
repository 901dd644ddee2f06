/** The game's options, kept as section, then key; `OPTIONS` says what there is. */

import type { Json } from '../../core/saveSection';
import { SETTINGS_KEY } from '../../core/shell';
import { pageStorage } from '../pageStorage';
import { OPTIONS, type OptionKey, type OptionSpec, type OptionValue, type Section } from './options';
import { RecordStore } from './recordStore';

const store = new RecordStore(pageStorage, SETTINGS_KEY);

/** The option's value as the player set it, or its default. */
export function readSetting<S extends Section, K extends OptionKey<S>>(section: S, key: K): OptionValue<S, K>;
/** A stored value that the catalogue does not know, or nothing. */
export function readSetting(section: string, key: string): Json | undefined;
export function readSetting(section: string, key: string): Json | undefined {
  const spec = specOf(section, key);
  const stored = store.get([section, key]);
  return spec ? fitted(spec, stored) : stored;
}

export function writeSetting<S extends Section, K extends OptionKey<S>>(
  section: S,
  key: K,
  value: OptionValue<S, K>,
): void {
  store.set([section, key], value as Json);
}

/** Calls back with the option's value now and after every change; answers the function that stops it. */
export function watchSetting<S extends Section, K extends OptionKey<S>>(
  section: S,
  key: K,
  use: (value: OptionValue<S, K>) => void,
): () => void {
  use(readSetting(section, key));
  return store.changed.on(([changedSection, changedKey]) => {
    if (changedSection === section && changedKey === key) use(readSetting(section, key));
  });
}

export function resetSettings(section: Section): void {
  for (const key of Object.keys(OPTIONS[section])) store.set([section, key], undefined);
}

export function specOf(section: string, key: string): OptionSpec | undefined {
  const sections: Record<string, Record<string, OptionSpec>> = OPTIONS;
  return Object.hasOwn(sections, section) ? sections[section]![key] : undefined;
}

/** A value edited by hand or left by another build falls back on the default, or on the nearest end. */
function fitted(spec: OptionSpec, value: Json | undefined): Json {
  if (spec.kind === 'switch') return typeof value === 'boolean' ? value : spec.initial;
  if (spec.kind === 'choice') {
    return typeof value === 'string' && spec.values.includes(value) ? value : spec.initial;
  }
  if (typeof value !== 'number' || !Number.isFinite(value)) return spec.initial;
  return Math.min(spec.max, Math.max(spec.min, value));
}
