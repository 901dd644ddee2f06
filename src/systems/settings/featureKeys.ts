/** Keys of optional features. They are stored in the mods' settings, separate from the key bindings of actions. */

import type { Action, KeyCode } from '../input/actions';
import { FEATURE_TILES, tileState } from './featureTiles';
import { modCatalogue, readModSetting, writeModSetting } from './modSettings';

/** Value of a key setting without a key. */
export const NO_KEY = '-';

export interface FeatureKey {
  readonly mod: string;
  readonly setting: string;
}

/** Keys of this mod work only at the helm, where no other feature's keys do. */
const HELM = 'comeSailAway';
/** A road can be followed only while the player looks at nothing that can be taken. */
const NEVER_TOGETHER: Readonly<Record<string, Action>> = { 'RoadsIntegration.FollowPathsKey': 'takeAll' };

/** Whether the feature's key and the action could be used in the same situation. */
export const clashesWithAction = ({ mod, setting }: FeatureKey, action: Action): boolean =>
  mod !== HELM && NEVER_TOGETHER[setting] !== action;

export const clashesWithFeature = (one: FeatureKey, other: FeatureKey): boolean =>
  (one.mod === HELM) === (other.mod === HELM) && (one.mod !== other.mod || one.setting !== other.setting);

/** Name of the feature on the Features page. */
export const featureName = ({ mod }: FeatureKey): string =>
  FEATURE_TILES.find(({ control }) => control.vendor === mod)?.title ?? mod;

export const featureKeys = (): readonly FeatureKey[] =>
  Object.values(modCatalogue).flatMap(({ id, keys }) =>
    Object.entries(keys).flatMap(([setting, { kind }]) => (kind === 'key' ? [{ mod: id, setting }] : [])),
  );

const codeOf = ({ mod, setting }: FeatureKey): KeyCode => readModSetting<string>(mod, setting, NO_KEY);
const isActive = ({ mod }: FeatureKey): boolean =>
  FEATURE_TILES.some((tile) => tile.control.vendor === mod && tileState(tile));

/** Active features that use this key. */
export const featuresWith = (code: KeyCode): readonly FeatureKey[] =>
  featureKeys().filter((key) => codeOf(key) === code && isActive(key));

/** The keys and combinations of all active features. */
export const featureCodes = (): readonly KeyCode[] => featureKeys().filter(isActive).map(codeOf);

/** Resets the keys of all features. */
export function resetFeatureKeys(): void {
  for (const { mod, setting } of featureKeys()) writeModSetting(mod, setting, undefined);
}

export function freeFeatureKeys(keys: readonly FeatureKey[]): void {
  for (const { mod, setting } of keys) writeModSetting(mod, setting, NO_KEY);
}
