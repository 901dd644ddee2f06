/** The features as tiles with texts, and what changes many of them at once. */

import type { Json } from '../../core/saveSection';
import { hasText, t } from '../../text/textManager';
import {
  controlOf,
  FEATURE_NAMES,
  FEATURES,
  type FeatureControl,
  type FeatureGroup,
  type FeatureKind,
  type FeatureName,
} from './features';
import { isTurnedOn, readControl, resetControl, resetMod, writeControl } from './modSettings';
import { resetOption } from './settings';
import { sharedRule } from './sharedRules';
import { getPref, setPref } from './uiPrefs';

export interface FeatureTile {
  readonly id: string;
  readonly name: FeatureName;
  readonly group: FeatureGroup | 'settings';
  /** The texts are in the current language, whenever they are read. */
  readonly title: string;
  readonly note: string;
  /** When a change takes effect. */
  readonly effect: string;
  readonly kinds: readonly FeatureKind[];
  readonly control: FeatureControl;
}

const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1);

function tileOf(name: FeatureName): FeatureTile {
  const { group, kind, mod, effect = 'atOnce' } = FEATURES[name];
  // Text keys have no hyphens.
  const plain = name.replace(/-(\w)/g, (_, letter) => letter.toUpperCase());
  const texts = mod ? `features.mod.${plain}` : `features.${plain}`;
  const control = controlOf(name);
  const title = mod ? `${texts}.name` : `${texts}.title`;
  const option = `options.${lowerFirst(control.vendor)}.${lowerFirst(control.key)}`;
  return Object.freeze({
    id: mod ? `mod-${name.toLowerCase()}` : name,
    name,
    group,
    kinds: Object.freeze([kind]),
    control,
    get title() {
      return t(hasText(title) ? title : `${option}.name`);
    },
    get note() {
      const note = `${texts}.note`;
      return t(hasText(note) ? note : `${option}.note`);
    },
    get effect() {
      return t(effect === 'own' ? `${texts}.effect` : `features.effect.${effect}`);
    },
  });
}

const TILES = new Map(FEATURE_NAMES.map((name) => [name, tileOf(name)]));
export const tileFor = (name: FeatureName): FeatureTile => TILES.get(name)!;
/** The tiles of the Features page, in the order in which they are shown. */
export const FEATURE_TILES: readonly FeatureTile[] = [...TILES.values()].filter(
  ({ group }) => group !== 'settings',
);

export const tileState = ({ name }: FeatureTile): boolean => isTurnedOn(name);
export const setTile = ({ control }: FeatureTile, value: Json): void => writeControl(control, value);

/** Whether the shared world decides it for all players, and does so now. */
const isShared = ({ control: { vendor, key } }: FeatureTile): boolean =>
  sharedRule(vendor, key) !== undefined;

/** Values that "All off" has replaced, for "Restore". */
export const FEATURES_RESTORE_PREF = 'featuresRestore';

/** What "All off" would turn off, with the current values by the tiles' ids. */
export const allOffPlan = (): Readonly<Record<string, Json>> =>
  Object.fromEntries(
    FEATURE_TILES.filter((tile) => tileState(tile) && !isShared(tile)).map(({ id, control }) => [
      id,
      readControl(control),
    ]),
  );

/** Earlier versions stored a list of switches that had been on. */
function stored(): Readonly<Record<string, Json>> {
  const values: Json = getPref(FEATURES_RESTORE_PREF);
  return Array.isArray(values) ? Object.fromEntries(values.map((id) => [String(id), true])) : values;
}

/** Disables all features. Repeated calls add to the stored values, so that "Restore" finds all of them. */
export function featuresAllOff(): void {
  const plan = allOffPlan();
  setPref(FEATURES_RESTORE_PREF, { ...stored(), ...plan });
  for (const tile of FEATURE_TILES)
    if (tile.id in plan)
      setTile(tile, typeof plan[tile.id] === 'boolean' ? false : (FEATURES[tile.name].off ?? 'off'));
}

export const canRestore = (): boolean => Object.keys(stored()).length > 0;

export function featuresRestore(): void {
  const values = stored();
  for (const tile of FEATURE_TILES) if (tile.id in values) setTile(tile, values[tile.id]!);
  setPref(FEATURES_RESTORE_PREF, {});
}

/** Resets all features and their settings. Keys stay as the player has assigned them. */
export function featuresDefaults(): void {
  for (const { name, control } of FEATURE_TILES) {
    resetControl(control);
    resetMod(name);
    for (const path of FEATURES[name].options ?? []) {
      const [section = '', key = ''] = path.split('.');
      resetOption(section, key);
    }
  }
  setPref(FEATURES_RESTORE_PREF, {});
}
