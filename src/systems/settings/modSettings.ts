/** The list of mods with their settings, and the player's values. */

import settingTable from '../../../data/tables/modSettings.csv?raw';
import modTable from '../../../data/tables/mods.csv?raw';
import { isRecord } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { oneOf, readTable, text } from '../../core/table';
import { hasText, t } from '../../text/textManager';
import { pageStorage } from '../pageStorage';
import { type KeySpec, type OptionSpec, SPEC_COLUMNS, specFrom } from './options';
import { RecordStore } from './recordStore';
import { rulesChanged, sharedRule } from './sharedRules';

export const FEATURE_GROUPS = [
  'character',
  'combat',
  'interface',
  'loot',
  'sight',
  'sound',
  'world',
] as const;
export type FeatureGroup = (typeof FEATURE_GROUPS)[number];

export type ModSettingSpec = (OptionSpec | KeySpec) & {
  /** In the current language, whenever it is read. */
  readonly description: string;
};

export interface ModEntry {
  readonly id: string;
  readonly title: string;
  readonly group: FeatureGroup;
  readonly keys: Readonly<Record<string, ModSettingSpec>>;
}

export type ModSettings = Readonly<Record<string, Json>>;

/** The setting that enables the mod. Most mods are off by default. */
const SWITCH = {
  on: { kind: 'switch', initial: true },
  off: { kind: 'switch', initial: false },
} as const satisfies Record<string, OptionSpec>;

function described(mod: string, setting: string, spec: OptionSpec | KeySpec): ModSettingSpec {
  return Object.freeze({
    ...spec,
    get description() {
      const key = `mods.${mod}.${setting}.description`;
      return hasText(key) ? t(key) : '';
    },
  });
}

const settingRows = readTable('modSettings', settingTable, {
  mod: text,
  setting: text,
  ...SPEC_COLUMNS,
});

/** Every mod by its id. */
export const modCatalogue: Readonly<Record<string, ModEntry>> = Object.freeze(
  Object.fromEntries(
    readTable('mods', modTable, {
      id: text,
      group: oneOf(FEATURE_GROUPS),
      starts: oneOf(['on', 'off']),
      title: text,
    }).map(({ id, group, starts, title }) => {
      const own = settingRows
        .filter(({ mod }) => mod === id)
        .map((row) => [row.setting, described(id, row.setting, specFrom(row))]);
      const keys = Object.freeze(
        Object.fromEntries([['Enabled', described(id, 'Enabled', SWITCH[starts])], ...own]),
      );
      return [id, Object.freeze({ id, title, group, keys })];
    }),
  ),
);

/** Values by mod id and full name of the setting. */
const store = new RecordStore(pageStorage, 'corvel.mods.v1');
rulesChanged.on((path) => store.changed.emit(path, store.get(path)));

const entryOf = (mod: string) => (Object.hasOwn(modCatalogue, mod) ? modCatalogue[mod] : undefined);

/** Cache of values by mod and setting, as each frame reads dozens. */
const found = new Map<string, Map<string, Json | undefined>>();
store.changed.on(() => found.clear());

/** The player's value of a setting, or the default of the list, or `fallback`. */
export function readModSetting<Value extends Json>(mod: string, setting: string, fallback: Value): Value {
  let known = found.get(mod);
  if (!known) {
    known = new Map();
    found.set(mod, known);
  }
  if (!known.has(setting)) {
    const stored = sharedRule(mod, setting) ?? store.get([mod, setting]);
    known.set(setting, stored ?? entryOf(mod)?.keys[setting]?.initial);
  }
  const value = known.get(setting) ?? fallback;
  return (typeof value === typeof fallback ? value : fallback) as Value;
}

export const modEnabled = (mod: string): boolean => readModSetting<boolean>(mod, 'Enabled', false);

/** Whether a mod and one of its switches are on. */
export const isModSwitchOn = (mod: string, setting: string): boolean =>
  modEnabled(mod) && readModSetting<boolean>(mod, setting, true);

export function writeModSetting(mod: string, setting: string, value: Json | undefined): void {
  store.set([mod, setting], value);
}

/** Resets all mods to their defaults. */
export function resetMods(): void {
  for (const mod of Object.keys(modCatalogue)) store.set([mod], undefined);
}

/** Calls back after every change of the mod's settings. Returns the unsubscribe function. */
export const watchMod = (mod: string, changed: () => void): (() => void) =>
  store.changed.on(([which]) => {
    if (which === mod) changed();
  });

/** All settings of a mod by their full names. */
export function modSettingsOf(mod: string): ModSettings {
  const keys = entryOf(mod)?.keys ?? {};
  return Object.freeze(
    Object.fromEntries(
      Object.entries(keys).map(([setting, { initial }]) => [setting, store.get([mod, setting]) ?? initial]),
    ),
  );
}

/** Converts nested sections to full names. Unknown names are dropped. */
export function flattenModSettings(mod: string, sections: unknown): ModSettings {
  const keys = entryOf(mod)?.keys;
  const flat: Record<string, Json> = {};
  if (keys && isRecord(sections)) {
    for (const [section, values] of Object.entries(sections)) {
      if (!isRecord(values)) continue;
      for (const [key, value] of Object.entries(values)) {
        const name = `${section}.${key}`;
        if (Object.hasOwn(keys, name)) flat[name] = coerce(keys[name]!, normalise(value as Json));
      }
    }
  }
  return Object.freeze(flat);
}

function normalise(value: Json): Json {
  const word = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return word === 'true' || word === 'false' ? word === 'true' : value;
}

/** Converts numbers in text form, and clamps them to the setting's range. */
function coerce(spec: ModSettingSpec, value: Json): Json {
  if (spec.kind !== 'slider' || typeof value === 'boolean') return value;
  const number = Number(value);
  return Number.isFinite(number) ? Math.min(spec.max, Math.max(spec.min, number)) : spec.initial;
}
