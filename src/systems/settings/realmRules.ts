/** What the shared world decides for everybody. At home it is the player's choice, which can be made to match. */

import { FEATURE_TILES, type FeatureTile, setTile, tileState } from './featureTiles';
import { getPref, setPref } from './uiPrefs';

export interface RealmRule {
  /** The feature's tile. */
  readonly id: string;
  readonly on: boolean;
  /** The text that says why. */
  readonly why: string;
}

export const REALM_RULES: readonly RealmRule[] = [
  { id: 'mod-worldofcorvelline', on: true, why: 'menu.rarezi.groundNote' },
  { id: 'smallerDungeons', on: false, why: 'menu.rarezi.groundNote' },
  { id: 'mod-worldeventsraidingparties', on: true, why: 'menu.rarezi.worldEventNote' },
];

export const realmRuleOf = ({ id }: FeatureTile): RealmRule | undefined =>
  REALM_RULES.find((rule) => rule.id === id);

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
