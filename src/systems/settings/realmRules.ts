/** What the shared world decides for everybody. At home it is the player's choice, which can be made to match. */

import { FEATURE_TILES, type FeatureTile, setTile, tileState } from './featureTiles';
import { ruleFor } from './sharedRules';
import { getPref, setPref } from './uiPrefs';

export interface RealmRule {
  readonly on: boolean;
  /** The text that says why. */
  readonly why: string;
}

export function realmRuleOf({ control: { vendor, key } }: FeatureTile): RealmRule | undefined {
  const rule = ruleFor(vendor, key);
  return rule && { on: rule.value === true, why: rule.why };
}

/** The features that are otherwise at home. */
export const outOfStep = (): readonly FeatureTile[] =>
  FEATURE_TILES.filter((tile) => {
    const rule = realmRuleOf(tile);
    return rule && rule.on !== tileState(tile);
  });

/** Plays at home by the same rules, and remembers what was otherwise. */
export function syncWithRealm(): void {
  const changed = outOfStep();
  if (changed.length === 0) return;
  setPref(
    'realmUndo',
    changed.map(({ id }) => id),
  );
  for (const tile of changed) setTile(tile, realmRuleOf(tile)!.on);
}

export const syncedLast = (): readonly string[] => getPref('realmUndo');

/** Puts back what the last sync changed. */
export function undoSync(): void {
  const changed = syncedLast();
  for (const tile of FEATURE_TILES) if (changed.includes(tile.id)) setTile(tile, !realmRuleOf(tile)?.on);
  setPref('realmUndo', []);
}
