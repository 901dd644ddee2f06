/** Preferences of the interface. What changes the game itself is an option in options.ts. */

import type { Json } from '../../core/saveSection';
import { UI_PREFS_KEY } from '../../core/shell';
import { pageStorage } from '../pageStorage';
import { choice, fitted, type OptionSpec, onOff, type SpecValue } from './options';
import { RecordStore } from './recordStore';

/** Section of the settings window, and of its Restore button. */
export const PREF_GROUPS = ['look', 'hud', 'sound', 'night', 'picture'] as const;
export type PrefGroup = (typeof PREF_GROUPS)[number];

/** The settings window creates its row; `optionWords` has its texts. */
const shown = <const Spec extends OptionSpec>(group: PrefGroup, spec: Spec) => ({
  group,
  spec,
  initial: spec.initial as SpecValue<Spec>,
});
/** Has its own component in the settings window. */
const own = <Value>(group: PrefGroup, initial: Value) => ({ group, spec: null, initial });
/** Changed outside of the settings window. */
const elsewhere = <Value>(initial: Value) => ({ group: null, spec: null, initial });

const scale = (min: number, max: number) =>
  ({ kind: 'slider', initial: 1, min, max, step: 0.05, unit: 'percent' }) as const;

const PREFS = {
  /** Windows made of page elements, or of the data folder's images. */
  skin: shown('look', choice('enhanced', ['enhanced', 'classic'])),
  /** Windows with another look than `skin`: see windowLooks.ts. */
  windowLooks: own('look', {} as Readonly<Record<string, 'enhanced' | 'classic'>>),
  /** Colour of headings. */
  uiColour: shown('look', choice('ember', ['ember', 'forest', 'sea', 'plum'])),
  textSize: shown('look', scale(0.8, 1.4)),
  /** An installed font for everything but headings; empty for the game's own. */
  font: own('look', '' as string),
  cursor: shown('look', choice('system', ['system', 'gauntlet'])),
  motion: shown('look', choice('system', ['system', 'full', 'reduced'])),
  skipStartVideo: shown('look', onOff(false)),

  hudScale: shown('hud', scale(0.7, 1.6)),
  crosshair: shown('hud', onOff(true)),
  fpsCounter: shown('hud', onOff(false)),
  foeBar: shown('hud', choice('bar', ['bar', 'blade'])),
  /** Colours of the icons for active effects. */
  effectIcons: shown('hud', choice('lamp', ['lamp', 'sky', 'chalk', 'off'])),
  /** If off, elements of the HUD can be moved during play. */
  hudLocked: shown('hud', onOff(true)),
  /** Offset of each moved HUD element from its default position. */
  hudPlaces: own('hud', {} as Record<string, readonly number[]>),
  splitBars: shown('hud', onOff(false)),
  /** Shows a card for the item under the pointer while the inventory shows combat figures instead of details. */
  itemHover: shown('hud', onOff(true)),
  quickSlots: shown('hud', choice('hotbar', ['hotbar', 'diamond', 'off'])),
  /** Shows the values of the three bars as numbers. */
  barNumbers: shown('hud', onOff(false)),

  /** Name of the MIDI device that plays the songs; empty for the game's own instruments. */
  midiOutput: own('sound', '' as string),
  nightCrickets: shown('night', onOff(true)),
  distantHowl: shown('night', onOff(true)),

  /** Strength of the movement of hands and view in fights. */
  techniqueMotion: own('picture', 1),
  /** 3D arms instead of painted hands. */
  tarnArms: own('picture', true),

  calmHud: elsewhere(false),
  tarnSheathing: elsewhere(true),
  /** Empty for English. */
  language: elsewhere('' as string),
  languageOffered: elsewhere(false),
  /** Filters of the world map, and travel settings. */
  travel: elsewhere({} as Record<string, boolean>),
  /** Titles of texture mods in load order, and of disabled ones. */
  corvmodOrder: elsewhere([] as string[]),
  corvmodsOff: elsewhere([] as string[]),
  /** Maximum side length of the player's own images in pixels; 0 for no limit. */
  textureDetail: elsewhere(256),
  /** Values of the features that "All off" disabled. */
  featuresRestore: elsewhere({} as Readonly<Record<string, Json>>),
  /** Settings that the last sync with the shared world changed: section, key, and the player's own value. */
  realmUndo: elsewhere([] as readonly Json[]),
};

export type UiPrefs = { [Key in keyof typeof PREFS]: (typeof PREFS)[Key]['initial'] };
export const prefKeys = Object.keys(PREFS) as readonly (keyof UiPrefs)[];

export const prefsIn = (groups: readonly PrefGroup[]): readonly (keyof UiPrefs)[] =>
  prefKeys.filter((key) => groups.some((group) => group === PREFS[key].group));

/** Null for a preference with its own component. */
export const prefSpec = (key: keyof UiPrefs): OptionSpec | null => PREFS[key].spec;

const store = new RecordStore(pageStorage, UI_PREFS_KEY);

export function getPref<K extends keyof UiPrefs>(key: K): UiPrefs[K] {
  const value = store.get([key]);
  const { initial, spec } = PREFS[key];
  return (spec ? fitted(spec, value) : typeof value === typeof initial ? value : initial) as UiPrefs[K];
}

export function setPref<K extends keyof UiPrefs>(key: K, value: UiPrefs[K]): void {
  store.set([key], value as Json);
}

export function resetPrefs(keys: readonly (keyof UiPrefs)[]): void {
  for (const key of keys) store.set([key], undefined);
}

export const changedPrefs = (keys: readonly (keyof UiPrefs)[]): number =>
  keys.filter((key) => JSON.stringify(getPref(key)) !== JSON.stringify(PREFS[key].initial)).length;

export const onPrefChanged = (changed: () => void): (() => void) => store.changed.on(changed);

/** Calls back with the preference now and after every change. Returns the unsubscribe function. */
export function watchPref<K extends keyof UiPrefs>(key: K, use: (value: UiPrefs[K]) => void): () => void {
  use(getPref(key));
  return store.changed.on(([changed]) => {
    if (changed === key) use(getPref(key));
  });
}

export const enhancedSkinOn = (): boolean => getPref('skin') === 'enhanced';
