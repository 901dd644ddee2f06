/** The tiles of the Features page: optional changes to the classic game, and mods. */

import type { Json } from '../../core/saveSection';
import { hasText, t } from '../../text/textManager';
import { type FeatureGroup, modCatalogue, readModSetting, writeModSetting } from './modSettings';
import type { OptionKey, Section } from './options';
import { readOption, writeOption } from './settings';
import { sharedRule } from './sharedRules';
import { getPref, setPref, type UiPrefs } from './uiPrefs';

export const FEATURE_KINDS = ['classic', 'enhanced', 'mod'] as const;
export type FeatureKind = (typeof FEATURE_KINDS)[number];

export interface FeatureTile {
  readonly id: string;
  readonly group: FeatureGroup;
  readonly title: string;
  readonly note: string;
  /** When a change takes effect. */
  readonly effect: string;
  readonly kinds: readonly FeatureKind[];
  readonly control: {
    readonly store: 'settings' | 'prefs' | 'mods';
    /** Section of the option, or id of the mod. */
    readonly vendor: string;
    readonly key: string;
  };
}

const EFFECTS = ['atOnce', 'gameLoads', 'nextDungeon', 'nextMap', 'worldLoads'] as const;
type Effect = (typeof EFFECTS)[number];

function tile(
  id: string,
  group: FeatureGroup,
  kind: FeatureKind,
  control: FeatureTile['control'],
  effect: Effect | 'own' = 'atOnce',
): FeatureTile {
  return Object.freeze({
    id,
    group,
    kinds: Object.freeze([kind]),
    control: Object.freeze(control),
    get title() {
      return t(`features.${id}.title`);
    },
    get note() {
      return t(`features.${id}.note`);
    },
    get effect() {
      return t(effect === 'own' ? `features.${id}.effect` : `features.effect.${effect}`);
    },
  });
}

const option = <S extends Section>(vendor: S, key: OptionKey<S>) =>
  ({ store: 'settings', vendor, key }) as const;
const pref = (key: keyof UiPrefs, vendor = '') => ({ store: 'prefs', vendor, key }) as const;

/** All tiles in the order in which they are shown. */
export const FEATURE_TILES: readonly FeatureTile[] = Object.freeze([
  modFeatureTile('immersive-travel', () => t('features.mod.immersiveTravel.effect'), 'world'),
  modFeatureTile('comeSailAway', () => t('features.effect.atOnce'), 'world'),
  tile('navalCombat', 'world', 'enhanced', option('Naval', 'NavalCombat'), 'own'),
  modFeatureTile('travelOptions', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('roadsBrackwood', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('horseCartAndCargo', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('immersiveFootsteps', () => t('features.effect.atOnce'), 'sound'),
  modFeatureTile('betterAmbience', () => t('features.effect.atOnce'), 'sound'),
  modFeatureTile('dynamicSkies', () => t('features.effect.atOnce'), 'sight'),
  modFeatureTile('ambientText', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('veroRudedShips', () => t('features.effect.worldLoads'), 'world'),
  modFeatureTile('nimbrelPuddleNoMore', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('oceanHoles', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('worldOfCorvelline', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('seasonsNimbrelBay', () => t('features.effect.atOnce'), 'sight'),
  modFeatureTile('windmillsTolliver', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('beautifulTowns', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('aquaticSprites', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('worldEventsRaidingParties', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('kingsGambit', () => t('features.effect.atOnce'), 'world'),
  modFeatureTile('climatesCalories', () => t('features.effect.atOnce'), 'character'),
  modFeatureTile(
    'ulmenreachRemasterLeveling',
    () => t('features.mod.ulmenreachRemasterLeveling.effect'),
    'character',
  ),
  tile('enhancedClimbing', 'character', 'enhanced', option('Gameplay', 'EnhancedClimbing')),
  modFeatureTile('foraging', () => t('features.mod.foraging.effect'), 'character'),
  tile('enhancedAi', 'combat', 'enhanced', option('Gameplay', 'EnhancedAi')),
  tile('enemyInfighting', 'combat', 'classic', option('Gameplay', 'EnemyInfighting')),
  tile('shieldBlock', 'combat', 'enhanced', option('Gameplay', 'ShieldBlock')),
  tile('bowsLeftHand', 'combat', 'classic', option('Gameplay', 'BowsInLeftHand'), 'own'),
  modFeatureTile('weaponWidget', () => t('features.effect.atOnce'), 'sight'),
  modFeatureTile('shieldWidget', () => t('features.effect.atOnce'), 'sight'),
  modFeatureTile('handheldTorches', () => t('features.effect.atOnce'), 'sight'),
  modFeatureTile('meanerMonsters', () => t('features.mod.meanerMonsters.effect'), 'combat'),
  modFeatureTile('unleveledLoot', () => t('features.mod.unleveledLoot.effect'), 'loot'),
  tile('weaponGlow', 'sight', 'enhanced', option('Gameplay', 'WeaponGlow')),
  tile('gentleHands', 'world', 'enhanced', option('Gameplay', 'GentleHands')),
  tile('carryGoods', 'world', 'enhanced', option('Gameplay', 'CarryGoods')),
  tile('torchesFromItems', 'sight', 'classic', option('Gameplay', 'TorchLight')),
  modFeatureTile('pcaao', () => t('features.effect.atOnce'), 'combat'),
  tile('townWatch', 'combat', 'enhanced', option('Gameplay', 'TownWatch')),
  tile('revenants', 'combat', 'enhanced', option('Gameplay', 'Revenants')),
  tile('lootRarity', 'loot', 'enhanced', option('Gameplay', 'LootRarity'), 'own'),
  modFeatureTile('roleplayRealism', () => t('features.effect.worldLoads'), 'world'),
  modFeatureTile('roleplayRealismItems', () => t('features.effect.worldLoads'), 'loot'),
  tile('quickLoot', 'loot', 'enhanced', option('Gameplay', 'QuickLoot')),
  tile('enhancedLighting', 'sight', 'enhanced', option('Video', 'EnhancedLighting')),
  tile('enhancedEnvironments', 'sight', 'enhanced', option('Video', 'EnhancedEnvironments')),
  tile('enhancedWater', 'sight', 'enhanced', option('Video', 'EnhancedWater')),
  tile('enhancedCombatVisuals', 'sight', 'enhanced', option('Video', 'EnhancedCombatVisuals')),
  tile('blood', 'sight', 'enhanced', option('Gameplay', 'Blood')),
  tile('enhancedSounds', 'sound', 'enhanced', option('Audio', 'EnhancedSounds')),
  tile('combatVoices', 'sound', 'classic', option('Audio', 'CombatVoices')),
  tile('realForests', 'world', 'enhanced', option('World', 'RealForests')),
  tile('weatherEvents', 'world', 'enhanced', option('World', 'WeatherEvents')),
  tile('wildernessCamps', 'world', 'enhanced', option('World', 'WildernessCamps')),
  tile('ownPlaces', 'world', 'enhanced', option('World', 'OwnPlaces')),
  tile('variedDungeonMonsters', 'world', 'classic', option('World', 'VariedDungeonMonsters'), 'nextDungeon'),
  tile('smallerDungeons', 'world', 'enhanced', option('Gameplay', 'SmallerDungeons'), 'own'),
  tile('questHerald', 'interface', 'enhanced', option('Gameplay', 'QuestHerald')),
  tile('questMarks', 'interface', 'enhanced', option('Gameplay', 'QuestMarks')),
  tile('questTracker', 'interface', 'enhanced', option('Gameplay', 'QuestTracker')),
  tile('enhancedMap', 'interface', 'enhanced', option('Interface', 'EnhancedMap'), 'nextMap'),
  tile('dungeonMap3d', 'interface', 'enhanced', option('Interface', 'DungeonMap3d')),
  tile('chooseGuildJobs', 'world', 'classic', option('World', 'ChooseGuildJobs'), 'own'),
  tile('adultQuests', 'world', 'classic', option('World', 'AdultQuests')),
  modFeatureTile('eyeOfTheBeholder', () => t('features.mod.eyeOfTheBeholder.effect'), 'sight'),
  tile('tarnBillboardLook', 'sight', 'enhanced', option('Video', 'BillboardLook')),
  modFeatureTile(
    'weaponSheathing',
    () => t('features.mod.weaponSheathing.effect'),
    'sight',
    pref('tarnSheathing', 'weaponSheathing'),
  ),
  modFeatureTile('worldTooltips', () => t('features.effect.atOnce'), 'interface'),
  tile('nearDeathWarning', 'interface', 'classic', option('Gameplay', 'NearDeathWarning')),
  tile('calmHud', 'interface', 'enhanced', pref('calmHud')),
]);

/** The tile of a mod. Add it to FEATURE_TILES. */
export function modFeatureTile(
  vendor: string,
  effect: () => string,
  group: FeatureGroup,
  control: FeatureTile['control'] = { store: 'mods', vendor, key: 'Enabled' },
): FeatureTile {
  const entry = modCatalogue[vendor];
  // Text keys have no hyphens.
  const texts = `features.mod.${vendor.replace(/-(\w)/g, (_, letter) => letter.toUpperCase())}`;
  if (!entry) throw new Error(`[settings] there is no mod ${vendor}`);
  return Object.freeze({
    id: `mod-${vendor.toLowerCase()}`,
    group,
    kinds: Object.freeze(['mod'] as const),
    control: Object.freeze(control),
    get title() {
      return hasText(`${texts}.name`) ? t(`${texts}.name`) : entry.title;
    },
    get note() {
      return hasText(`${texts}.note`) ? t(`${texts}.note`) : entry.keys['Enabled']!.description;
    },
    get effect() {
      return effect();
    },
  });
}

/** The settings that enable a mod's modules. */
export const modModuleKeys = (vendor: string): readonly string[] =>
  Object.keys(modCatalogue[vendor]?.keys ?? {}).filter((key) => key.startsWith('Modules.'));

export function tileState({ control: { store, vendor, key } }: FeatureTile): boolean {
  if (store === 'mods') return readModSetting(vendor, key, false);
  if (store === 'prefs') return getPref(key as keyof UiPrefs) === true;
  return readOption(vendor, key) === true;
}

/** Whether the shared world decides it for all players, and does so now. */
export const isShared = ({ control: { vendor, key } }: FeatureTile): boolean =>
  sharedRule(vendor, key) !== undefined;

export function setTile({ control: { store, vendor, key } }: FeatureTile, on: boolean): void {
  if (store === 'mods') writeModSetting(vendor, key, on);
  else if (store === 'prefs') setPref(key as 'calmHud', on);
  else writeOption(vendor, key, on);
}

/** Features that "All off" has disabled, for "Restore". */
export const FEATURES_RESTORE_PREF = 'featuresRestore';

/** Ids of the features that "All off" would disable. */
export const allOffPlan = (tiles: readonly FeatureTile[] = FEATURE_TILES): readonly string[] =>
  tiles.filter((tile) => tileState(tile) && !isShared(tile)).map(({ id }) => id);

const stored = (): readonly Json[] => getPref(FEATURES_RESTORE_PREF);

/** Disables all features. Repeated calls add to the stored list, so that "Restore" finds all of them. */
export function featuresAllOff(tiles: readonly FeatureTile[] = FEATURE_TILES): void {
  const plan = allOffPlan(tiles);
  if (plan.length > 0) setPref(FEATURES_RESTORE_PREF, [...new Set([...stored(), ...plan])] as string[]);
  for (const one of tiles) if (!isShared(one)) setTile(one, false);
}

export const canRestore = (): boolean => stored().length > 0;

export function featuresRestore(tiles: readonly FeatureTile[] = FEATURE_TILES): void {
  const plan = stored();
  for (const one of tiles) if (plan.includes(one.id)) setTile(one, true);
  setPref(FEATURES_RESTORE_PREF, []);
}
