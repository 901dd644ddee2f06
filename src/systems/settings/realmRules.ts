/**
 * Features that the shared world decides for all players. In single-player games the player can adopt the same rules.
 */

import { FEATURE_TILES, type FeatureTile, setTile, tileState } from './featureTiles';
import { ruleFor } from './sharedRules';
import { getPref, setPref } from './uiPrefs';

export interface RealmRule {
  readonly on: boolean;
  /** Key of the text that explains it. */
  readonly why: string;
}

export function realmRuleOf({ control: { vendor, key } }: FeatureTile): RealmRule | undefined {
  const rule = ruleFor(vendor, key);
  return rule && { on: rule.value === true, why: rule.why };
}

/** Features whose single-player setting differs from the shared world's. */
export const differingFeatures = (): readonly FeatureTile[] =>
  FEATURE_TILES.filter((tile) => {
    const rule = realmRuleOf(tile);
    return rule && rule.on !== tileState(tile);
  });

/** Adopts the shared world's rules for single-player games, and stores what changed. */
export function syncWithRealm(): void {
  const changed = differingFeatures();
  if (changed.length === 0) return;
  setPref(
    'realmUndo',
    changed.map(({ id }) => id),
  );
  for (const tile of changed) setTile(tile, realmRuleOf(tile)!.on);
}

export const syncedLast = (): readonly string[] => getPref('realmUndo');

/** Reverts what the last `syncWithRealm` changed. */
export function undoSync(): void {
  const changed = syncedLast();
  for (const tile of FEATURE_TILES) if (changed.includes(tile.id)) setTile(tile, !realmRuleOf(tile)?.on);
  setPref('realmUndo', []);
}
