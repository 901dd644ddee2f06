/** The keys that features bring along. They lie with the mods' settings, beside those of the game's own actions. */

import type { Action, KeyCode } from '../input/actions';
import { FEATURE_TILES, tileState } from './featureTiles';
import { modCatalogue, readModSetting, writeModSetting } from './modSettings';

/** No key: what a key setting holds before the player gives it one. */
export const NO_KEY = '-';

export interface FeatureKey {
  readonly mod: string;
  readonly setting: string;
}

/** The mod whose keys are heard only at a helm, where no other is. */
const HELM = 'comeSailAway';
/** A road is followed only while nothing is looked at that could be taken. */
const NEVER_TOGETHER: Readonly<Record<string, Action>> = { 'RoadsIntegration.FollowPathsKey': 'takeAll' };

/** Whether one press could mean both the feature's key and the action. */
export const meetsAction = ({ mod, setting }: FeatureKey, action: Action): boolean =>
  mod !== HELM && NEVER_TOGETHER[setting] !== action;

export const meetsFeature = (one: FeatureKey, other: FeatureKey): boolean =>
  (one.mod === HELM) === (other.mod === HELM) && (one.mod !== other.mod || one.setting !== other.setting);

/** Whose keys they are, in the words of the Features page. */
export const featureName = ({ mod }: FeatureKey): string =>
  FEATURE_TILES.find(({ control }) => control.vendor === mod)?.title ?? mod;

export const featureKeys = (): readonly FeatureKey[] =>
  Object.values(modCatalogue).flatMap(({ id, keys }) =>
    Object.entries(keys).flatMap(([setting, { kind }]) => (kind === 'key' ? [{ mod: id, setting }] : [])),
  );

/** The keys of features that are on and hear this one. */
export const featuresWith = (code: KeyCode): readonly FeatureKey[] =>
  featureKeys().filter(
    ({ mod, setting }) =>
      readModSetting<string>(mod, setting, NO_KEY) === code &&
      FEATURE_TILES.some((tile) => tile.control.vendor === mod && tileState(tile)),
  );

/** The keys with which features come. */
export function resetFeatureKeys(): void {
  for (const { mod, setting } of featureKeys()) writeModSetting(mod, setting, undefined);
}

export function freeFeatureKeys(keys: readonly FeatureKey[]): void {
  for (const { mod, setting } of keys) writeModSetting(mod, setting, NO_KEY);
}
