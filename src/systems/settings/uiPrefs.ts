/**
 * Preferences of the interface: how the game shows itself, whatever is played. What changes the game is an option in
 * options.ts.
 */

import type { Json } from '../../core/saveSection';
import { UI_PREFS_KEY } from '../../core/shell';
import { pageStorage } from '../pageStorage';
import { choice, type OptionSpec, onOff, type SpecValue } from './options';
import { RecordStore } from './recordStore';

/** Where the settings window shows a preference, and which Restore resets it. */
export type PrefGroup = 'look' | 'hud' | 'night' | 'picture';

/** The settings window makes its row; `optionWords` says which texts it has. */
const shown = <const Spec extends OptionSpec>(group: PrefGroup, spec: Spec) => ({
  group,
  spec,
  initial: spec.initial as SpecValue<Spec>,
});
/** Has a component of its own in the settings window. */
const own = <Value>(group: PrefGroup, initial: Value) => ({ group, spec: null, initial });
/** Set elsewhere. */
const elsewhere = <Value>(initial: Value) => ({ group: null, spec: null, initial });

const scale = (min: number, max: number) =>
  ({ kind: 'slider', initial: 1, min, max, step: 0.05, unit: 'percent' }) as const;

const PREFS = {
  /** Page elements over the picture, or the windows of the data folder's own art. */
  skin: shown('look', choice('enhanced', ['enhanced', 'classic'])),
  /** The ink of headings. */
  uiColour: shown('look', choice('ember', ['ember', 'forest', 'sea', 'plum'])),
  textSize: shown('look', scale(0.8, 1.4)),
  /** A face of the computer's, for all but headings; empty for the game's own. */
  font: own('look', '' as string),
  cursor: shown('look', choice('system', ['system', 'gauntlet'])),
  motion: shown('look', choice('system', ['system', 'full', 'reduced'])),
  skipStartVideo: shown('look', onOff(false)),

  hudScale: shown('hud', scale(0.7, 1.6)),
  crosshair: shown('hud', onOff(true)),
  fpsCounter: shown('hud', onOff(false)),
  foeBar: shown('hud', choice('bar', ['bar', 'blade'])),
  /** While it is off, the pieces of the HUD can be moved in play. */
  hudLocked: shown('hud', onOff(true)),
  /** How far each moved piece of the HUD lies from its usual place. */
  hudPlaces: own('hud', {} as Record<string, readonly number[]>),
  splitBars: shown('hud', onOff(false)),
  /** A card beside the pointer describes the thing under it. */
  itemHover: shown('hud', onOff(true)),
  quickSlots: shown('hud', choice('hotbar', ['hotbar', 'diamond', 'off'])),
  /** The three bars show their values as numbers. */
  barNumbers: shown('hud', onOff(false)),

  nightCrickets: shown('night', onOff(true)),
  distantHowl: shown('night', onOff(true)),

  /** How much the hands and the view give way to blows. */
  techniqueMotion: own('picture', 1),
  /** The player's own arms in the round, instead of painted hands. */
  tarnArms: own('picture', true),

  calmHud: elsewhere(false),
  tarnSheathing: elsewhere(true),
  /** Empty for English. */
  language: elsewhere('' as string),
  languageOffered: elsewhere(false),
  /** What the map of the land hides, and how the player likes to travel. */
  travel: elsewhere({} as Record<string, boolean>),
  /** Titles of texture mods in the order in which they load, and of those that are switched off. */
  corvmodOrder: elsewhere([] as string[]),
  corvmodsOff: elsewhere([] as string[]),
  /** Pixels along the longer side of the player's own pictures; 0 for all that they have. */
  textureDetail: elsewhere(256),
  /** Features that All off turned off. */
  featuresRestore: elsewhere([] as string[]),
  /** Features that the last sync with the shared world turned the other way. */
  realmUndo: elsewhere([] as string[]),
};

export type UiPrefs = { [Key in keyof typeof PREFS]: (typeof PREFS)[Key]['initial'] };
export const prefKeys = Object.keys(PREFS) as readonly (keyof UiPrefs)[];

export const prefsIn = (groups: readonly PrefGroup[]): readonly (keyof UiPrefs)[] =>
  prefKeys.filter((key) => groups.some((group) => group === PREFS[key].group));

/** Null for a preference whose row is a component of its own. */
export const prefSpec = (key: keyof UiPrefs): OptionSpec | null => PREFS[key].spec;

const store = new RecordStore(pageStorage, UI_PREFS_KEY);

export function getPref<K extends keyof UiPrefs>(key: K): UiPrefs[K] {
  const value = store.get([key]);
  const { initial } = PREFS[key];
  return (typeof value === typeof initial ? value : initial) as UiPrefs[K];
}

export function setPref<K extends keyof UiPrefs>(key: K, value: UiPrefs[K]): void {
  store.set([key], value as Json);
}

export function resetPrefs(keys: readonly (keyof UiPrefs)[]): void {
  for (const key of keys) store.set([key], undefined);
}

export const changedPrefs = (keys: readonly (keyof UiPrefs)[]): number =>
  keys.filter((key) => getPref(key) !== PREFS[key].initial).length;

export const onPrefChanged = (changed: () => void): (() => void) => store.changed.on(changed);

/** Calls back with the preference now and after every change. Returns the unsubscribe function. */
export function watchPref<K extends keyof UiPrefs>(key: K, use: (value: UiPrefs[K]) => void): () => void {
  use(getPref(key));
  return store.changed.on(([changed]) => {
    if (changed === key) use(getPref(key));
  });
}

export const enhancedSkinOn = (): boolean => getPref('skin') === 'enhanced';
