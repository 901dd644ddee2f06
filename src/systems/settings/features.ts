/**
 * All optional features, in the order of the Features page. Each row says where its value is stored, what it needs, what
 * has the same place in the game, and what the shared world decides. The Features page, "All off", the defaults, the
 * credits and the rules of the shared world read this table.
 *
 * A feature has the texts `features.<name>.title` and `.note`, a mod `features.mod.<name>.name` and `.note`.
 * Further settings of a mod are rows of `data/tables/modSettings.csv`.
 */

import type { Action } from '../input/actions';
import type { OptionKey, Section } from './options';
import type { UiPrefs } from './uiPrefs';

/** Tabs of the Features page. */
export const FEATURE_GROUPS = [
  'travel',
  'world',
  'character',
  'combat',
  'loot',
  'sight',
  'sound',
  'interface',
] as const;
/**
 * Derived from the list above, so a new tab is added there and nowhere else, and a row with an
 * unknown group doesn't compile. `settings` is deliberately not part of it: `Feature` adds it
 * separately, and `FEATURE_TILES` leaves out the rows that use it. Such rows still have a control
 * and a tile that `tileFor` finds, but "All off", "Restore" and the defaults pass over them, since
 * these go through `FEATURE_TILES`.
 */
export type FeatureGroup = (typeof FEATURE_GROUPS)[number];

/**
 * `as const` keeps the three literal strings; without it `FeatureKind` would widen to `string` and
 * any word would be accepted in a row.
 */
export const FEATURE_KINDS = ['classic', 'enhanced', 'mod'] as const;
export type FeatureKind = (typeof FEATURE_KINDS)[number];

/**
 * Builds the paths section by section and then joins them into one union, so a key is accepted
 * only behind its own section. A single template of all sections and all keys would also allow
 * pairs that don't exist, such as an audio key behind `Video`. A renamed option therefore shows up
 * as a compile error in each row that stores its value there or lists it under `options`.
 */
type OptionPath = { [S in Section]: `${S}.${OptionKey<S>}` }[Section];
/**
 * The word before the dot is what `findControl` looks at to tell a preference from an option. It
 * has to stay exactly `prefs`, and no section of the options may have that name, or its values
 * would be looked up among the preferences.
 */
type PrefPath = `prefs.${keyof UiPrefs}`;
/** Why all players of the shared world have the same: the text `menu.rarezi.<reason>Note`. */
type Reason = 'carriage' | 'ground' | 'lock' | 'ruleset' | 'shared' | 'travel' | 'worldEvent';

/**
 * One row of the table. A row needs `stored` or `mod`: with neither, `findControl` would still
 * place its value among the mods, under a mod id that is just the feature's name. With both,
 * `stored` wins, as in `weaponSheathing`, whose value is the preference `tarnSheathing` while
 * `mod` still gives its title and its kind of text keys. `Name` is the union of all row names,
 * which lets `needs` and `replacedBy` refer to other rows. The strings in `touches` are not
 * checked, so a misspelt one compiles and simply matches no other row.
 */
export interface Feature<Name extends string> {
  /** `settings`: shown in the settings window only. */
  readonly group: FeatureGroup | 'settings';
  /**
   * Passed on to the tile as its only kind, and nothing more depends on it there: the tile's id
   * and its text keys follow from whether `mod` is present. In this table the two go together,
   * each row of the kind `mod` having a `mod` entry and no other row having one. The types don't
   * enforce that, so keep it in mind when adding a row.
   */
  readonly kind: FeatureKind;
  /** Where its value is stored. A mod has a switch of its own, unless something else is named here. */
  readonly stored?: OptionPath | PrefPath;
  /** Name of the mod, and whether it is on by default. */
  readonly mod?: { readonly title: string; readonly starts: boolean };
  /** The value that counts as off, unless it is `false` or `off`. */
  readonly off?: string;
  /** Dependencies: this feature has no effect while one of them is off. */
  readonly needs?: readonly Name[];
  /** Features that replace this one while they are on. */
  readonly replacedBy?: readonly Name[];
  /** Parts of the game that it changes. Features that share one are tested together. */
  readonly touches: readonly string[];
  /** When a change takes effect, unless at once; `own` is the text `features.<name>.effect`. */
  readonly effect?: 'own' | 'nextDungeon' | 'nextMap' | 'worldLoads';
  /** Options that belong to it. */
  readonly options?: readonly OptionPath[];
  /** Actions whose keys it uses. */
  readonly actions?: readonly Action[];
  /**
   * What the shared world decides. Without `on` the switch stays each player's own. `own` are settings of a mod that do
   * so although the mod is off for all.
   */
  readonly online?: { readonly on?: boolean; readonly why: Reason; readonly own?: readonly string[] };
}

/** The compiler checks that features name only other features. */
const table = <Name extends string>(
  rows: Readonly<Record<Name, Feature<NoInfer<Name>>>>,
): Readonly<Record<Name, Feature<Name>>> => rows;

/**
 * The names are inferred from the keys of this object alone. `NoInfer` keeps `needs` and
 * `replacedBy` from contributing names, so `needs: ['enhancedWatr']` is an error instead of a new
 * name. The result has each row as a plain `Feature`, so code can read `off` or `options` from any
 * row, including those that leave them out. The order matters, because the tiles are made in it.
 * For a mod without `stored` the row name is also the id under which its settings are kept, so
 * renaming the row leaves the player's stored values behind under the old id.
 */
export const FEATURES = table({
  // --- Travel and the sea
  travelOptions: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Travel Options', starts: true },
    touches: ['journeys', 'landMap'],
    actions: ['travelMap'],
    online: { on: true, why: 'travel' },
  },
  'immersive-travel': {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Immersive Travel', starts: true },
    touches: ['journeys'],
    online: { on: true, why: 'carriage' },
  },
  horseCartAndCargo: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Horse Cart and Cargo', starts: true },
    touches: ['horse'],
    actions: ['transport'],
  },
  horseCare: {
    group: 'travel',
    kind: 'enhanced',
    stored: 'World.HorseCare',
    touches: ['horse'],
    options: ['World.SaddlePanel'],
  },
  wagonUpkeep: { group: 'travel', kind: 'enhanced', stored: 'World.WagonUpkeep', touches: ['horse'] },
  comeSailAway: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Come Sail Away', starts: true },
    touches: ['boats'],
  },
  navalCombat: {
    group: 'travel',
    kind: 'enhanced',
    stored: 'Naval.NavalCombat',
    needs: ['comeSailAway'],
    touches: ['boats'],
    effect: 'own',
    options: [
      'Naval.Handling',
      'Naval.Ships',
      'Naval.AimCamera',
      'Naval.AutoRepair',
      'Naval.Boarders',
      'Naval.RaidPrize',
    ],
    online: { on: true, why: 'lock' },
  },
  veroRudedShips: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Pirates at Sea', starts: false },
    touches: ['journeys'],
    effect: 'own',
  },
  nimbrelPuddleNoMore: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'Nimbrel Puddle No More', starts: true },
    touches: ['seabed'],
    online: { on: true, why: 'ground' },
  },
  oceanHoles: {
    group: 'travel',
    kind: 'mod',
    mod: { title: 'There’s a Hole in the Bottom of the Ocean', starts: true },
    needs: ['nimbrelPuddleNoMore'],
    touches: ['seabed'],
    online: { on: true, why: 'ground' },
  },

  // --- The world
  roadsBrackwood: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Basic Roads', starts: true },
    touches: ['land'],
    online: { on: true, why: 'ground' },
  },
  realForests: {
    group: 'world',
    kind: 'enhanced',
    stored: 'World.RealForests',
    touches: ['land'],
    online: { on: true, why: 'ground' },
  },
  worldOfCorvelline: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'World of Corvelline', starts: true },
    touches: ['land', 'wilds'],
    online: { on: true, why: 'ground' },
  },
  windmillsTolliver: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Windmills', starts: true },
    touches: ['land'],
  },
  beautifulTowns: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Beautiful Towns', starts: true },
    touches: ['land'],
  },
  seasonsNimbrelBay: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Seasons of the Nimbrel Bay', starts: false },
    touches: ['land'],
  },
  weatherEvents: {
    group: 'world',
    kind: 'enhanced',
    stored: 'World.WeatherEvents',
    touches: ['weather'],
    online: { on: true, why: 'lock' },
  },
  wildernessCamps: {
    group: 'world',
    kind: 'enhanced',
    stored: 'World.WildernessCamps',
    touches: ['wilds'],
    online: { on: true, why: 'lock' },
  },
  worldEventsRaidingParties: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Raiding Parties', starts: true },
    touches: ['towns'],
    online: { on: true, why: 'worldEvent' },
  },
  ownPlaces: {
    group: 'world',
    kind: 'enhanced',
    stored: 'World.OwnPlaces',
    touches: ['ownPlaces'],
    actions: ['ownPlaces'],
  },
  ambientText: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Ambient Text', starts: false },
    touches: ['lines'],
  },
  kingsGambit: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Dad Eriv’u Vididu', starts: true },
    touches: ['cards'],
  },
  roleplayRealism: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Roleplay & Realism', starts: false },
    touches: ['fights', 'horse', 'towns'],
    effect: 'worldLoads',
    online: { on: false, why: 'ruleset', own: ['variantNpcs'] },
  },
  chooseGuildJobs: {
    group: 'world',
    kind: 'classic',
    stored: 'World.ChooseGuildJobs',
    touches: ['quests'],
    effect: 'own',
  },
  adultQuests: { group: 'world', kind: 'classic', stored: 'World.AdultQuests', touches: ['quests'] },
  smallerDungeons: {
    group: 'world',
    kind: 'enhanced',
    stored: 'Gameplay.SmallerDungeons',
    touches: ['dungeons'],
    effect: 'own',
    online: { on: false, why: 'ground' },
  },
  dungeonWallStyle: {
    group: 'world',
    kind: 'classic',
    stored: 'World.DungeonWallStyle',
    off: 'classic',
    touches: ['dungeons'],
    effect: 'nextDungeon',
  },
  variedDungeonMonsters: {
    group: 'world',
    kind: 'classic',
    stored: 'World.VariedDungeonMonsters',
    touches: ['dungeons'],
    effect: 'nextDungeon',
    online: { on: false, why: 'shared' },
  },
  aquaticSprites: {
    group: 'world',
    kind: 'mod',
    mod: { title: 'Aquatic Sprites', starts: true },
    touches: ['dungeons'],
  },

  // --- The character
  climatesCalories: {
    group: 'character',
    kind: 'mod',
    mod: { title: 'Climates & Calories', starts: true },
    touches: ['needs'],
  },
  ulmenreachRemasterLeveling: {
    group: 'character',
    kind: 'mod',
    mod: { title: 'Ulmenreach leveling', starts: true },
    touches: ['levels'],
    effect: 'own',
    online: { why: 'ruleset' },
  },
  enhancedClimbing: {
    group: 'character',
    kind: 'enhanced',
    stored: 'Gameplay.EnhancedClimbing',
    touches: ['moves'],
    actions: ['jump'],
    online: { on: true, why: 'ruleset' },
  },
  foraging: {
    group: 'character',
    kind: 'mod',
    mod: { title: 'Foraging', starts: false },
    touches: ['work'],
    effect: 'own',
  },
  gentleHands: { group: 'character', kind: 'enhanced', stored: 'Gameplay.GentleHands', touches: ['work'] },
  carryGoods: { group: 'character', kind: 'enhanced', stored: 'Gameplay.CarryGoods', touches: ['work'] },
  torchesFromItems: {
    group: 'character',
    kind: 'classic',
    stored: 'Gameplay.TorchLight',
    touches: ['light', 'hands'],
    effect: 'own',
  },
  handheldTorches: {
    group: 'character',
    kind: 'mod',
    mod: { title: 'Handheld Torches', starts: false },
    needs: ['torchesFromItems'],
    touches: ['light', 'hands'],
  },

  // --- Combat
  enhancedAi: {
    group: 'combat',
    kind: 'enhanced',
    stored: 'Gameplay.EnhancedAi',
    touches: ['fights'],
    online: { on: true, why: 'ruleset' },
  },
  enemyInfighting: {
    group: 'combat',
    kind: 'classic',
    stored: 'Gameplay.EnemyInfighting',
    touches: ['fights'],
    online: { on: true, why: 'ruleset' },
  },
  meanerMonsters: {
    group: 'combat',
    kind: 'mod',
    mod: { title: 'Meaner Monsters', starts: false },
    touches: ['fights'],
    effect: 'own',
    online: { on: false, why: 'ruleset' },
  },
  pcaao: {
    group: 'combat',
    kind: 'mod',
    mod: { title: 'Physical Combat And Armor Overhaul', starts: false },
    touches: ['fights'],
    online: { on: false, why: 'ruleset' },
  },
  shieldBlock: {
    group: 'combat',
    kind: 'enhanced',
    stored: 'Gameplay.ShieldBlock',
    touches: ['fights'],
    actions: ['swingWeapon'],
  },
  bowsLeftHand: {
    group: 'combat',
    kind: 'classic',
    stored: 'Gameplay.BowsInLeftHand',
    touches: ['hands'],
    effect: 'own',
  },
  townWatch: {
    group: 'combat',
    kind: 'enhanced',
    stored: 'Gameplay.TownWatch',
    touches: ['towns'],
    online: { on: true, why: 'ruleset' },
  },
  revenants: { group: 'combat', kind: 'enhanced', stored: 'Gameplay.Revenants', touches: ['fights'] },

  // --- Loot and items
  quickLoot: {
    group: 'loot',
    kind: 'enhanced',
    stored: 'Gameplay.QuickLoot',
    touches: ['finds', 'wheel'],
    actions: ['takeAll'],
  },
  lootRarity: {
    group: 'loot',
    kind: 'enhanced',
    stored: 'Gameplay.LootRarity',
    touches: ['finds'],
    effect: 'own',
    online: { on: true, why: 'ruleset' },
  },
  unleveledLoot: {
    group: 'loot',
    kind: 'mod',
    mod: { title: 'Unleveled Loot', starts: false },
    touches: ['finds'],
    effect: 'own',
    online: { on: false, why: 'ruleset' },
  },
  roleplayRealismItems: {
    group: 'loot',
    kind: 'mod',
    mod: { title: 'Roleplay & Realism: Items', starts: false },
    touches: ['finds', 'fights'],
    effect: 'worldLoads',
    online: { on: false, why: 'ruleset' },
  },

  // --- Sight
  enhancedLighting: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Video.EnhancedLighting',
    touches: ['light'],
    options: ['Video.SteadyShadows', 'Video.CalmerEye'],
  },
  enhancedEnvironments: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Video.EnhancedEnvironments',
    touches: ['sky'],
  },
  dynamicSkies: {
    group: 'sight',
    kind: 'mod',
    mod: { title: 'Dynamic Skies', starts: false },
    needs: ['enhancedEnvironments'],
    touches: ['sky'],
  },
  enhancedWater: { group: 'sight', kind: 'enhanced', stored: 'Video.EnhancedWater', touches: ['water'] },
  grass: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Video.Grass',
    touches: ['plants'],
    options: ['Video.GrassStyle'],
  },
  wind: { group: 'sight', kind: 'enhanced', stored: 'Video.Wind', touches: ['plants'] },
  groundSharpness: { group: 'sight', kind: 'enhanced', stored: 'Video.GroundSharpness', touches: ['ground'] },
  weaponWidget: {
    group: 'sight',
    kind: 'mod',
    mod: { title: 'Weapon Widget', starts: false },
    touches: ['hands'],
  },
  shieldWidget: {
    group: 'sight',
    kind: 'mod',
    mod: { title: 'Shield Widget', starts: false },
    touches: ['hands'],
  },
  firstPersonLighting: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Video.FirstPersonLighting',
    touches: ['hands', 'light'],
  },
  weaponGlow: { group: 'sight', kind: 'enhanced', stored: 'Gameplay.WeaponGlow', touches: ['hands'] },
  eyeOfTheBeholder: {
    group: 'sight',
    kind: 'mod',
    mod: { title: 'Eye of the Beholder', starts: true },
    touches: ['body', 'wheel'],
    effect: 'own',
    actions: ['viewFarther', 'viewNearer'],
  },
  tarnBillboardLook: { group: 'sight', kind: 'enhanced', stored: 'Video.BillboardLook', touches: ['body'] },
  weaponSheathing: {
    group: 'sight',
    kind: 'mod',
    mod: { title: 'Weapon Sheathing', starts: true },
    stored: 'prefs.tarnSheathing',
    replacedBy: ['tarnBillboardLook'],
    touches: ['body'],
  },
  enhancedCombatVisuals: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Video.EnhancedCombatVisuals',
    touches: ['foes'],
    options: ['Video.ShowConcealed'],
  },
  blood: {
    group: 'sight',
    kind: 'enhanced',
    stored: 'Gameplay.Blood',
    touches: ['blood'],
    options: ['Video.BloodAmount', 'Video.BloodMarks', 'Video.BloodOverkill', 'Video.BloodOnLens'],
  },

  // --- Sound
  enhancedSounds: { group: 'sound', kind: 'enhanced', stored: 'Audio.EnhancedSounds', touches: ['sounds'] },
  combatVoices: { group: 'sound', kind: 'classic', stored: 'Audio.CombatVoices', touches: ['voices'] },
  immersiveFootsteps: {
    group: 'sound',
    kind: 'mod',
    mod: { title: 'Immersive Footsteps', starts: true },
    touches: ['steps'],
  },
  betterAmbience: {
    group: 'sound',
    kind: 'mod',
    mod: { title: 'Better Ambience', starts: false },
    touches: ['steps', 'sounds', 'dungeons'],
    effect: 'own',
  },

  // --- The interface
  questHerald: { group: 'interface', kind: 'enhanced', stored: 'Gameplay.QuestHerald', touches: ['hud'] },
  questMarks: { group: 'interface', kind: 'enhanced', stored: 'Gameplay.QuestMarks', touches: ['compass'] },
  questTracker: {
    group: 'interface',
    kind: 'enhanced',
    stored: 'Gameplay.QuestTracker',
    touches: ['hud'],
    actions: ['logBook'],
  },
  enhancedMap: {
    group: 'interface',
    kind: 'enhanced',
    stored: 'Interface.EnhancedMap',
    replacedBy: ['classicWindows'],
    touches: ['maps'],
    effect: 'nextMap',
    actions: ['travelMap', 'automap'],
  },
  dungeonMap3d: {
    group: 'interface',
    kind: 'enhanced',
    stored: 'Interface.DungeonMap3d',
    touches: ['maps'],
    effect: 'nextMap',
    actions: ['automap'],
  },
  quickSlots: { group: 'interface', kind: 'enhanced', stored: 'prefs.quickSlots', touches: ['hud'] },
  worldTooltips: {
    group: 'interface',
    kind: 'mod',
    mod: { title: 'World Tooltips', starts: true },
    touches: ['names'],
  },
  nearDeathWarning: {
    group: 'interface',
    kind: 'classic',
    stored: 'Gameplay.NearDeathWarning',
    touches: ['hud'],
  },
  calmHud: { group: 'interface', kind: 'enhanced', stored: 'prefs.calmHud', touches: ['hud'] },

  // --- In the settings window
  classicWindows: {
    group: 'settings',
    kind: 'classic',
    stored: 'prefs.skin',
    off: 'enhanced',
    touches: ['look'],
  },
  classicPicture: { group: 'settings', kind: 'classic', stored: 'Video.RetroPicture', touches: ['look'] },
  renderScale: {
    group: 'settings',
    kind: 'enhanced',
    stored: 'Video.RenderScale',
    replacedBy: ['classicPicture'],
    touches: ['look'],
  },
  cloudQuality: {
    group: 'settings',
    kind: 'enhanced',
    stored: 'Video.CloudQuality',
    needs: ['enhancedEnvironments'],
    touches: ['sky'],
  },
  waterQuality: {
    group: 'settings',
    kind: 'enhanced',
    stored: 'Video.WaterQuality',
    needs: ['enhancedWater'],
    touches: ['water'],
  },
});

/**
 * A union of the literal row names, because `table` returns a record over exactly those names. If
 * `FEATURES` were annotated with `Record<string, …>`, this would become `string`, and a wrong name
 * in `tileFor` or `controlOf` would no longer be noticed by the compiler. Names are used as
 * written, including the hyphen in `immersive-travel`; only the text keys are formed without it.
 */
export type FeatureName = keyof typeof FEATURES;
/**
 * `Object.keys` is typed as plain strings, hence the cast, which holds because the table has no
 * other keys than its rows. String keys come in the order in which they were written, and this
 * carries the order of the table over to the tiles. A name made only of digits would break that,
 * since such keys are listed first.
 */
export const FEATURE_NAMES = Object.keys(FEATURES) as readonly FeatureName[];

/**
 * The address of one value, in the form that `readControl`, `writeControl` and `resetControl`
 * take. Callers can treat a switch of a mod, an option and a preference alike, without knowing
 * which of them a feature has. It holds no value itself, so it stays valid however often the
 * setting changes.
 */
export interface FeatureControl {
  /**
   * Decides how the other two fields are to be read, as the same `vendor` and `key` mean something
   * different in each store.
   */
  readonly store: 'settings' | 'prefs' | 'mods';
  /** Section of the option, or id of the mod. */
  readonly vendor: string;
  /**
   * Name of the option or preference; for a mod's own switch it is `Enabled`. Together with
   * `vendor` it also forms the fallback text of a tile: `Gameplay` and `QuickLoot` give
   * `options.gameplay.quickLoot.name`.
   */
  readonly key: string;
}

/**
 * Works out the address from the row alone. `comeSailAway` has no `stored` and gives the store
 * `mods` with the key `Enabled`; `grass` has `Video.Grass` and gives `settings`, `Video`, `Grass`;
 * `quickSlots` has `prefs.quickSlots` and gives `prefs`, `prefs`, `quickSlots`. It reads neither
 * `kind` nor `mod`.
 */
function findControl(name: FeatureName): FeatureControl {
  const { stored } = FEATURES[name];
  // The feature's name serves as the mod's id here. The keys of features rely on that too: they
  // find the tile of a mod by comparing its id with `vendor`.
  if (!stored) return { store: 'mods', vendor: name, key: 'Enabled' };
  // The types guarantee a dot, so the empty defaults only satisfy the compiler, for which an
  // element of a split string may be undefined. Just the first two parts are used: a path with a
  // second dot would lose its end without any error.
  const [vendor = '', key = ''] = stored.split('.');
  // For a preference `vendor` is the word `prefs` itself, which names neither a section nor a mod.
  // Only `store` and `key` tell such features apart from the rest.
  return { store: vendor === 'prefs' ? 'prefs' : 'settings', vendor, key };
}

/**
 * Worked out once, when the module loads, which is enough because the table doesn't change while
 * the game runs. Each feature has an entry, and that is what allows the `!` in `controlOf`. The
 * order of the constants counts: `FEATURES` first, then the names, then this map. The tiles call
 * `controlOf` while their own module loads, so the map has to be complete by then; as this module
 * imports nothing but types, no circular import can get in the way. Callers all receive the same
 * object for a feature.
 */
const CONTROLS = new Map(FEATURE_NAMES.map((name) => [name, findControl(name)]));
/** Where a feature's value is stored. */
export const controlOf = (name: FeatureName): FeatureControl => CONTROLS.get(name)!;
