/**
 * Rules that all players of the shared world have in common: settings that affect fights, progress and exploration have
 * the values below. The player's own settings return in single-player games.
 */

import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import { SEA_DEPTH } from '../../land/water/seaBed';

interface Rule {
  readonly value: Json;
  /** Key of the text that explains it. */
  readonly why: string;
}

const because = (why: string, rules: Readonly<Record<string, Json>>): readonly (readonly [string, Rule])[] =>
  Object.entries(rules).map(([name, value]) => [name, { value, why: `menu.rarezi.${why}` }]);

/** By mod id or option section, then the setting's key. */
const RULES: ReadonlyMap<string, Rule> = new Map([
  ...because('groundNote', {
    'nimbrelPuddleNoMore.Enabled': true,
    'nimbrelPuddleNoMore.General.WaterDepth': SEA_DEPTH,
    'oceanHoles.Enabled': true,
    'roadsBrackwood.Enabled': true,
    'roadsBrackwood.RiversAndStreams': true,
    'roadsBrackwood.SmoothRoads': true,
    'worldOfCorvelline.Enabled': true,
    'World.RealForests': true,
    'Gameplay.SmallerDungeons': false,
  }),
  ...because('lockNote', {
    'Naval.NavalCombat': true,
    'World.WeatherEvents': true,
    'World.WildernessCamps': true,
    'immersive-travel.Enabled': true,
  }),
  ...because('sharedNote', { 'World.VariedDungeonMonsters': false }),
  ...because('worldEventNote', { 'worldEventsRaidingParties.Enabled': true }),
  ...because('rulesetNote', {
    'Gameplay.EnhancedAi': true,
    'Gameplay.EnhancedClimbing': true,
    'Gameplay.EnemyInfighting': true,
    'Gameplay.LootRarity': true,
    'Gameplay.TownWatch': true,
    'meanerMonsters.Enabled': false,
    'pcaao.Enabled': false,
    'roleplayRealism.Enabled': false,
    'roleplayRealismItems.Enabled': false,
    'unleveledLoot.Enabled': false,
  }),
]);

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
  for (const name of RULES.keys()) {
    const end = name.indexOf('.');
    rulesChanged.emit([name.slice(0, end), name.slice(end + 1)]);
  }
}
