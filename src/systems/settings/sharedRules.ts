/**
 * Rules that all players of the shared world have in common: the table of features and `modSettings.csv` give some
 * settings one value for everybody. The player's own settings return in single-player games.
 */

import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import { controlOf, FEATURE_NAMES, FEATURES } from './features';
import { MOD_SETTING_ROWS } from './modTable';

interface Rule {
  readonly value: Json;
  /** Key of the text that explains it. */
  readonly why: string;
}

/** By mod id or option section, then the setting's key. */
const RULES: ReadonlyMap<string, Rule> = new Map(
  FEATURE_NAMES.flatMap((name) => {
    const { online } = FEATURES[name];
    if (!online) return [];
    const why = `menu.rarezi.${online.why}Note`;
    const { vendor, key } = controlOf(name);
    return [
      ...(online.on === undefined ? [] : [[`${vendor}.${key}`, { value: online.on, why }] as const]),
      ...MOD_SETTING_ROWS.filter((row) => row.mod === name && row.online !== null).map(
        (row) => [`${name}.${row.setting}`, { value: row.online, why }] as const,
      ),
    ];
  }),
);

const partsOf = (name: string): readonly [section: string, key: string] => {
  const end = name.indexOf('.');
  return [name.slice(0, end), name.slice(end + 1)];
};

/** Everything that the shared world decides. */
export const sharedSettings = (): readonly (readonly [section: string, key: string])[] =>
  [...RULES.keys()].map(partsOf);

/** The shared world's rule, whether or not the player is in it. */
export const ruleFor = (section: string, key: string): Rule | undefined => RULES.get(`${section}.${key}`);

let together = false;
/** The active rules have changed; fires once for each path. */
export const rulesChanged = new Emitter<[path: readonly [string, string]]>();

/** Whether the player is in the shared world, or about to enter it. */
export const isTogether = (): boolean => together;

/** The value for all players; undefined if the player's own value counts. */
export const sharedRule = (section: string, key: string): Json | undefined =>
  together ? ruleFor(section, key)?.value : undefined;

export function playBySharedRules(on: boolean): void {
  if (together === on) return;
  together = on;
  for (const path of sharedSettings()) rulesChanged.emit(path);
}
