/** Adopts the shared world's rules for single-player games, and undoes that. */

import type { Json } from '../../core/saveSection';
import { readModSetting, writeModSetting } from './modSettings';
import { OPTIONS } from './options';
import { readOption, writeOption } from './settings';
import { ruleFor, sharedSettings } from './sharedRules';
import { getPref, setPref } from './uiPrefs';

function read(section: string, key: string): Json {
  const rule = ruleFor(section, key)!.value;
  return section in OPTIONS ? readOption(section, key) : readModSetting(section, key, rule);
}

const write = (section: string, key: string, value: Json): void =>
  section in OPTIONS ? writeOption(section, key, value) : writeModSetting(section, key, value);

/** Settings whose single-player value differs from the shared world's, with the player's own. */
function differing(): readonly (readonly [section: string, key: string, own: Json])[] {
  return sharedSettings().flatMap(([section, key]) => {
    const own = read(section, key);
    return own === ruleFor(section, key)!.value ? [] : [[section, key, own] as const];
  });
}

export const countDiffering = (): number => differing().length;

export function syncWithRealm(): void {
  const changed = differing();
  if (changed.length === 0) return;
  setPref('realmUndo', changed);
  for (const [section, key] of changed) write(section, key, ruleFor(section, key)!.value);
}

/** What the last sync changed. Earlier versions stored names of features, which cannot be undone. */
const changedLast = () =>
  getPref('realmUndo').flatMap((change) =>
    Array.isArray(change) ? [change as [section: string, key: string, own: Json]] : [],
  );
export const countChangedLast = (): number => changedLast().length;

/** Reverts what the last `syncWithRealm` changed. */
export function undoSync(): void {
  for (const [section, key, own] of changedLast()) write(section, key, own);
  setPref('realmUndo', []);
}
