/** The list of mods with their settings, and the player's values. */

import { Emitter } from '../../core/emitter';
import { isRecord } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { hasText, t } from '../../text/textManager';
import { pageStorage } from '../pageStorage';
import { controlOf, FEATURE_NAMES, FEATURES, type FeatureControl, type FeatureName } from './features';
import { MOD_SETTING_ROWS, type ModSettingRow } from './modTable';
import { fitted, type KeySpec, type OptionSpec } from './options';
import { RecordStore } from './recordStore';
import { onSettingChanged, readOption, resetOption, unreadOptions, writeOption } from './settings';
import { rulesChanged, sharedRule } from './sharedRules';
import { getPref, onPrefChanged, resetPrefs, setPref, type UiPrefs } from './uiPrefs';

export type ModSettingSpec = (OptionSpec | KeySpec) & {
  /** In the current language, whenever it is read. */
  readonly description: string;
  /** Heading of its part of the page: the text `mods.part.<part>`. Null for none. */
  readonly part: string | null;
  /** A switch of the same mod that must be on, or `!name` for a feature that replaces the setting. */
  readonly needs: string | null;
};

export interface ModEntry {
  readonly id: FeatureName;
  readonly title: string;
  readonly keys: Readonly<Record<string, ModSettingSpec>>;
}

export type ModSettings = Readonly<Record<string, Json>>;

function described(
  mod: string,
  setting: string,
  { spec, part, needs }: Pick<ModSettingRow, 'needs' | 'part' | 'spec'>,
): ModSettingSpec {
  return Object.freeze({
    ...spec,
    part,
    needs,
    get description() {
      const key = `mods.${mod}.${setting}.description`;
      return hasText(key) ? t(key) : '';
    },
  });
}

/** Every mod by its id. */
export const modCatalogue: Readonly<Record<string, ModEntry>> = Object.freeze(
  Object.fromEntries(
    FEATURE_NAMES.flatMap((id) => {
      const { mod } = FEATURES[id];
      if (!mod) return [];
      const own = MOD_SETTING_ROWS.filter((row) => row.mod === id).map((row) => [
        row.setting,
        described(id, row.setting, row),
      ]);
      const spec = { kind: 'switch', initial: mod.starts } as const;
      const enabled = described(id, 'Enabled', { spec, part: null, needs: null });
      const keys = Object.freeze(Object.fromEntries([['Enabled', enabled], ...own]));
      return [[id, Object.freeze({ id, title: mod.title, keys })]];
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
    const stored = store.get([mod, setting]);
    const spec = entryOf(mod)?.keys[setting];
    known.set(setting, sharedRule(mod, setting) ?? (spec ? validValue(spec, stored) : stored));
  }
  const value = known.get(setting) ?? fallback;
  return (typeof value === typeof fallback ? value : fallback) as Value;
}

/** Choices and numbers may be from another version, or from a settings file of the mod. */
const validValue = (spec: ModSettingSpec, stored: Json | undefined): Json =>
  spec.kind === 'choice' || spec.kind === 'slider' ? fitted(spec, stored) : (stored ?? spec.initial);

/** Everything stored that this version does not read. It stays in the player's files. */
export const unreadSettings = () => [
  ...unreadOptions(),
  ...store.pairs().filter(([mod, setting]) => !Object.hasOwn(entryOf(mod)?.keys ?? {}, setting)),
];

export function writeModSetting(mod: string, setting: string, value: Json | undefined): void {
  store.set([mod, setting], value);
}

/** A setting, option or preference has changed. */
export const anySettingChanged = new Emitter();
store.changed.on(() => anySettingChanged.emit());
onSettingChanged(() => anySettingChanged.emit());
onPrefChanged(() => anySettingChanged.emit());

// --- Features

export function readControl({ store: kind, vendor, key }: FeatureControl): Json {
  if (kind === 'mods') return readModSetting<boolean>(vendor, key, false);
  return kind === 'prefs' ? (getPref(key as keyof UiPrefs) as Json) : readOption(vendor, key);
}

export function writeControl({ store: kind, vendor, key }: FeatureControl, value: Json): void {
  if (kind === 'mods') writeModSetting(vendor, key, value);
  else if (kind === 'prefs') setPref(key as keyof UiPrefs, value as never);
  else writeOption(vendor, key, value);
}

/** Resets a feature's own value to its default. */
export function resetControl({ store: kind, vendor, key }: FeatureControl): void {
  if (kind === 'mods') writeModSetting(vendor, key, undefined);
  else if (kind === 'prefs') resetPrefs([key as keyof UiPrefs]);
  else resetOption(vendor, key);
}

/** Resets all settings of a mod except for its keys. Values without a row are kept. */
export function resetMod(mod: FeatureName): void {
  for (const [setting, { kind }] of Object.entries(entryOf(mod)?.keys ?? {}))
    if (kind !== 'key') writeModSetting(mod, setting, undefined);
}

/** Whether a feature is turned on. It may lack something that it needs. */
export function isTurnedOn(name: FeatureName): boolean {
  const value = readControl(controlOf(name));
  return value !== false && value !== (FEATURES[name].off ?? 'off');
}

export interface Obstacle {
  /** `missing`: the other feature would have to be on; `replacedBy`: off. */
  readonly kind: 'missing' | 'replacedBy';
  readonly name: FeatureName;
}

/** Why a feature has no effect although it is on; null if nothing prevents it. */
export function obstacleTo(name: FeatureName): Obstacle | null {
  const { needs, replacedBy } = FEATURES[name];
  const missing = needs?.find((other) => !isActive(other));
  if (missing) return { kind: 'missing', name: missing };
  const other = replacedBy?.find(isActive);
  return other ? { kind: 'replacedBy', name: other } : null;
}

/** Whether a feature is on, with everything that it needs. */
export const isActive = (name: FeatureName): boolean => isTurnedOn(name) && obstacleTo(name) === null;

/** Whether a setting of a mod has an effect, given the mod's other settings and other features. */
export function isSettingUsed(mod: FeatureName, setting: string): boolean {
  const needs = entryOf(mod)?.keys[setting]?.needs;
  if (!needs) return true;
  if (needs.startsWith('!')) return !isActive(needs.slice(1) as FeatureName);
  return readModSetting<boolean>(mod, needs, false) && isSettingUsed(mod, needs);
}

/** Whether a mod and one of its switches are on. */
export const isModSwitchOn = (mod: FeatureName, setting: string): boolean =>
  isActive(mod) && readModSetting<boolean>(mod, setting, true);

/** Calls back after every change of the mod's settings, and of features that it depends on. Returns the unsubscribe function. */
export function watchMod(mod: FeatureName, changed: () => void): () => void {
  const { needs = [], replacedBy = [] } = FEATURES[mod];
  const others = [...needs, ...replacedBy].map(controlOf);
  const changes = ([vendor, key]: readonly string[]) =>
    others.some((other) => other.vendor === vendor && other.key === key);
  const stops = [
    store.changed.on((path) => {
      if (path[0] === mod || changes(path)) changed();
    }),
    ...(others.length === 0 ? [] : [onSettingChanged((path) => changes(path) && changed())]),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** All settings of a mod by their full names. */
export const modSettingsOf = (mod: FeatureName): ModSettings =>
  Object.freeze(
    Object.fromEntries(
      Object.entries(entryOf(mod)?.keys ?? {}).map(([setting, { initial }]) => [
        setting,
        readModSetting<Json>(mod, setting, initial),
      ]),
    ),
  );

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

/**
 * Settings files of mods have sections. A player may have copied one into the stored settings: its values move to their
 * full names, and what no mod here knows stays.
 */
function readSections(): void {
  for (const [mod, section, values] of store.pairs()) {
    if (!isRecord(values)) continue;
    const known = flattenModSettings(mod, { [section]: values });
    if (Object.keys(known).length === 0) continue;
    for (const [setting, value] of Object.entries(known)) store.set([mod, setting], value);
    const others = Object.entries(values).filter(([key]) => !Object.hasOwn(known, `${section}.${key}`));
    store.set([mod, section], others.length > 0 ? (Object.fromEntries(others) as Json) : undefined);
  }
}

/** Converts numbers in text form, and clamps them to the setting's range. */
function coerce(spec: ModSettingSpec, value: Json): Json {
  if (spec.kind !== 'slider' || typeof value === 'boolean') return value;
  const number = Number(value);
  return Number.isFinite(number) ? Math.min(spec.max, Math.max(spec.min, number)) : spec.initial;
}

readSections();
