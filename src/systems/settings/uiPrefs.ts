/** Preferences of the interface: how the game shows itself, whatever is played. */

import type { Json } from '../../core/saveSection';
import { UI_PREFS_KEY } from '../../core/shell';
import { pageStorage } from '../pageStorage';
import { RecordStore } from './recordStore';

const DEFAULTS = {
  /** The interface: page elements over the picture, or the windows of the data folder's own art. */
  skin: 'enhanced' as 'enhanced' | 'classic',
  /** The ink of headings. */
  uiColour: 'ember' as 'ember' | 'forest' | 'sea' | 'plum',
  /** A share of the usual size. */
  textSize: 1,
  /** A face of the computer's, for all but headings; none means the game's own. */
  font: '' as string,
  cursor: 'system' as 'system' | 'gauntlet',
  /** How much is left stands on the three bars in figures. */
  barNumbers: false,
  hudScale: 1,
  motion: 'system' as 'system' | 'full' | 'reduced',
  fpsCounter: false,
  crosshair: true,
  calmHud: false,
  /** While it is off, the pieces of the HUD can be moved in play. */
  hudLocked: true,
  /** How far each moved piece of the HUD lies from its usual place. */
  hudPlaces: {} as Record<string, readonly number[]>,
  splitBars: false,
  /** A card beside the pointer tells of the thing under it. */
  itemHover: true,
  quickSlots: 'hotbar' as 'hotbar' | 'diamond' | 'off',
  foeBar: 'bar' as 'bar' | 'blade',
  skipStartVideo: false,
  techniqueMotion: 1,
  nightCrickets: true,
  distantHowl: true,
  tarnSheathing: true,
  /** One's own arms in the round, in place of painted hands. */
  tarnArms: true,
  /** None means English. */
  language: '' as string,
  languageOffered: false,
  /** What the map of the land hides, and how one likes to travel. */
  travel: {} as Record<string, boolean>,
  /** Titles of texture mods in the order in which they load, and of those that are switched off. */
  corvmodOrder: [] as string[],
  corvmodsOff: [] as string[],
  /** Pixels along the longer side of the player's own pictures; 0 for all that they have. */
  textureDetail: 256,
  /** Features that All off turned off. */
  featuresRestore: [] as string[],
  /** Features that the last sync with the shared world turned the other way. */
  realmUndo: [] as string[],
};

export type UiPrefs = typeof DEFAULTS;
export const prefKeys = Object.keys(DEFAULTS) as readonly (keyof UiPrefs)[];

const store = new RecordStore(pageStorage, UI_PREFS_KEY);

export function getPref<K extends keyof UiPrefs>(key: K): UiPrefs[K] {
  const value = store.get([key]);
  return (typeof value === typeof DEFAULTS[key] ? value : DEFAULTS[key]) as UiPrefs[K];
}

export function setPref<K extends keyof UiPrefs>(key: K, value: UiPrefs[K]): void {
  store.set([key], value as Json);
}

export function resetPrefs(keys: readonly (keyof UiPrefs)[]): void {
  for (const key of keys) store.set([key], undefined);
}

export const changedPrefs = (keys: readonly (keyof UiPrefs)[]): number =>
  keys.filter((key) => getPref(key) !== DEFAULTS[key]).length;

export const onPrefChanged = (changed: () => void): (() => void) => store.changed.on(changed);

/** Calls back with the preference now and after every change; answers the function that stops it. */
export function watchPref<K extends keyof UiPrefs>(key: K, use: (value: UiPrefs[K]) => void): () => void {
  use(getPref(key));
  return store.changed.on(([changed]) => {
    if (changed === key) use(getPref(key));
  });
}

export const enhancedSkinOn = (): boolean => getPref('skin') === 'enhanced';
