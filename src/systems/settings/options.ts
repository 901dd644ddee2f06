/**
 * Options that change the game, with defaults and ranges. Preferences of the interface are in uiPrefs.ts.
 *
 * `Audio.Captions` has the texts `options.audio.captions.name` and `.note`, unless `OWN_WORDS` in
 * ui/settings/optionWords has others. The settings window shows all sections, except for options with a tile in
 * featureTiles.ts.
 */

import type { Json } from '../../core/saveSection';
import { oneOf, text } from '../../core/table';

export type OptionSpec =
  | { readonly kind: 'switch'; readonly initial: boolean }
  | {
      readonly kind: 'slider';
      readonly initial: number;
      readonly min: number;
      readonly max: number;
      readonly step: number;
      /** How the value is shown: a fraction as per cent, a plain number, or degrees. */
      readonly unit: 'percent' | 'number' | 'degrees';
      /** Format of a mod's value, and the value below which it counts as off. */
      readonly format?: string;
      readonly offBelow?: number;
    }
  /** Each value has the text `options.<section>.<key>.<value>`. */
  | { readonly kind: 'choice'; readonly initial: string; readonly values: readonly string[] };

/** Replaces an invalid value by the default, and clamps numbers to their range. */
export function fitted(spec: OptionSpec, value: Json | undefined): Json {
  if (spec.kind === 'switch') return typeof value === 'boolean' ? value : spec.initial;
  if (spec.kind === 'choice') {
    return typeof value === 'string' && spec.values.includes(value) ? value : spec.initial;
  }
  if (typeof value !== 'number' || !Number.isFinite(value)) return spec.initial;
  return Math.min(spec.max, Math.max(spec.min, value));
}

export const onOff = (initial: boolean) => ({ kind: 'switch', initial }) as const;
const part = (initial: number) =>
  ({ kind: 'slider', initial, min: 0, max: 1, step: 0.05, unit: 'percent' }) as const;
export const choice = <const Values extends readonly string[]>(initial: Values[number], values: Values) =>
  ({ kind: 'choice', initial, values }) as const;

/** Possible actions of the touch buttons at the lower right. */
export const TOUCH_ACTIONS = ['swingWeapon', 'jump', 'readyWeapon', 'castSpell', 'crouch'] as const;

/** Which houses have colours on a town's map: all, only those with a service, or none. */
export const TOWN_VIEWS = ['all', 'services', 'plan'] as const;
export type TownView = (typeof TOWN_VIEWS)[number];
export const MAP_COLOURS = [
  'green',
  'blue',
  'purple',
  'red',
  'orange',
  'brown',
  'teal',
  'pink',
  'grey',
  'black',
] as const;
export type MapColour = (typeof MAP_COLOURS)[number];

export const OPTIONS = {
  Video: {
    VSync: onOff(true),
    Brightness: { kind: 'slider', initial: 1, min: 0.6, max: 1.6, step: 0.05, unit: 'percent' },
    FieldOfView: { kind: 'slider', initial: 70, min: 50, max: 100, step: 1, unit: 'degrees' },
    /** The classic look: palette colours, low resolution, no filtering. */
    RetroPicture: onOff(false),
    RenderScale: { kind: 'slider', initial: 1, min: 0.5, max: 1, step: 0.05, unit: 'percent' },
    /** Distance in map pixels around the player's own. */
    LandViewDistance: { kind: 'slider', initial: 4, min: 1, max: 6, step: 1, unit: 'number' },
    /** Shadows and glowing lamps. */
    EnhancedLighting: onOff(true),
    /** Shadows of the sun move in steps instead of continuously. */
    SteadyShadows: onOff(false),
    /** No flickering flames, and weaker lightning and glare. */
    CalmerEye: onOff(false),
    /** Sun, moons, stars and clouds; off: a plain sky. */
    EnhancedEnvironments: onOff(true),
    /** Invisible characters appear as a shimmer. */
    EnhancedCombatVisuals: onOff(true),
    /** Invisible and other concealed enemies are drawn clearly. */
    ShowConcealed: onOff(false),
    /** Other players are 2D figures instead of 3D bodies. */
    BillboardLook: onOff(false),
    Grass: choice('full', ['off', 'quarter', 'half', 'full']),
    GrassStyle: choice('meadow', ['meadow', 'pixel', 'smooth']),
    /** Sharpness of the ground in the distance. */
    GroundSharpness: choice('default', ['off', 'default', 'max']),
    /** The weapon in hand is lit like its surroundings. */
    FirstPersonLighting: onOff(true),
    BloodAmount: part(0.5),
    BloodMarks: { kind: 'slider', initial: 60, min: 0, max: 200, step: 10, unit: 'number' },
    /** Blows with excess damage spray further. */
    BloodOverkill: onOff(true),
    BloodOnLens: onOff(true),
    /** Swaying plants, and optionally visible streaks of wind. */
    Wind: choice('sway', ['off', 'sway', 'wisps']),
    CloudQuality: choice('default', ['low', 'default', 'high']),
    /** Simple water has no reflections. */
    WaterQuality: choice('full', ['simple', 'full']),
    /** Waves, foam and ripples; off: the classic flat water. */
    EnhancedWater: onOff(true),
    /** Head movement while walking. */
    HeadBob: onOff(true),
  },
  Audio: {
    MasterVolume: part(1),
    SoundVolume: part(0.8),
    /** People, animals and the player's own voice. */
    VoiceVolume: part(1),
    /** Ambient sounds: wind, water, birds, crowds. */
    SurroundingsVolume: part(1),
    MusicVolume: part(0.6),
    /** Mute while the window has no focus. */
    SilentInBackground: onOff(false),
    /** Shows texts for sounds. */
    Captions: onOff(false),
    /** Voices in fights. */
    CombatVoices: onOff(true),
    /** Additional sounds: wind by strength, climbing, tools, coins. */
    EnhancedSounds: onOff(true),
  },
  Controls: {
    LookSensitivity: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    PadLookSensitivity: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    InvertLook: onOff(false),
    /** On: a click attacks. Off: mouse movement with the button pressed chooses the attack. */
    ClickToAttack: onOff(true),
  },
  Gameplay: {
    EnhancedClimbing: onOff(true),
    EnhancedAi: onOff(true),
    EnemyInfighting: onOff(true),
    /** Holding the attack button raises a shield. */
    ShieldBlock: onOff(true),
    TorchLight: onOff(true),
    WeaponGlow: onOff(true),
    SmallerDungeons: onOff(false),
    BowsInLeftHand: onOff(false),
    NearDeathWarning: onOff(true),
    /** Blood stains on the ground. */
    Blood: onOff(true),
    TownWatch: onOff(true),
    /** Foes that have killed a companion come back for the player. */
    Revenants: onOff(true),
    LootRarity: onOff(true),
    QuickLoot: onOff(false),
    QuestHerald: onOff(true),
    QuestMarks: onOff(true),
    QuestTracker: onOff(true),
    /** Gathering and crafting succeed without a minigame, but with ordinary results. */
    GentleHands: onOff(false),
    /**
     * On: gathered goods must be carried to a town. Off: they go to the Stores immediately, which every station can
     * use.
     */
    CarryGoods: onOff(true),
  },
  World: {
    /** Guilds let the player choose a job instead of assigning one. */
    ChooseGuildJobs: onOff(false),
    /** Trees grow in forests instead of evenly. */
    RealForests: onOff(true),
    /** Storms and showers move across the land; off: one weather for each climate. */
    WeatherEvents: onOff(true),
    /** Bands in wilderness camps, and packs of animals. */
    WildernessCamps: onOff(true),
    /** Wall textures of dungeons. The last two values also change dungeons of the main story. */
    DungeonWallStyle: choice('classic', ['classic', 'climate', 'random', 'climateOnly', 'randomOnly']),
    /** Dungeons can have any foe that fits them and the player's level. */
    VariedDungeonMonsters: onOff(false),
    /** Off: no quests with adult content. */
    AdultQuests: onOff(true),
    /** Players can build in the wild. */
    OwnPlaces: onOff(false),
    HorseCare: choice('boons', ['off', 'boons', 'hard']),
    WagonUpkeep: choice('boons', ['off', 'boons', 'hard']),
    /** Whether the horse's stamina is always shown beside the player's. */
    SaddlePanel: choice('saddleAuto', ['saddleAlways', 'saddleAuto']),
  },
  Naval: {
    /** Fights between ships. */
    NavalCombat: onOff(true),
    /** How boats react to the helm. */
    Handling: choice('classic', ['classic', 'responsive']),
    /** Number of ships at sea. */
    Ships: choice('some', ['few', 'some', 'many']),
    /** Raises the camera above the rail while aiming. */
    AimCamera: onOff(true),
    /** The crew repairs sails and leaks automatically. */
    AutoRepair: onOff(true),
    /** Pirates can board the player's ship. */
    Boarders: onOff(true),
    /** Defeated boarders leave loot. */
    RaidPrize: onOff(true),
  },
  Interface: {
    /** Off: the classic maps, with any skin. */
    EnhancedMap: onOff(true),
    /** All explored floors at their heights instead of one at a time. */
    DungeonMap3d: onOff(true),
  },
  /** The map of a town. */
  Map: {
    View: choice('all', TOWN_VIEWS),
    Tavern: choice('green', MAP_COLOURS),
    Temple: choice('blue', MAP_COLOURS),
    Guild: choice('purple', MAP_COLOURS),
    Palace: choice('red', MAP_COLOURS),
    Shop: choice('orange', MAP_COLOURS),
    House: choice('brown', MAP_COLOURS),
  },
  Pad: {
    /** How to run with a gamepad: by fully tilting the stick, or by holding or pressing a button. */
    StickRun: choice('auto', ['auto', 'hold', 'toggle']),
    /** While the wheel's button is held, directions and face buttons use the quick slots. */
    Crossbar: onOff(false),
  },
  /** Other players. */
  Peers: {
    /** Which other players are drawn. */
    Range: choice('everyone', ['everyone', 'nearest50', 'nearest20', 'metres150']),
    /** How far away decorations in their yards are drawn. */
    Yards: choice('town', ['off', 'metres60', 'town']),
    /** Above their heads. */
    Names: onOff(true),
    /** Shows the player on the maps of others in the region. */
    Show: onOff(false),
    /** On: moving figures. Off: their inventory figure. */
    Sprite: onOff(true),
    /** The player sleeps when a party member beside them does. */
    Rest: onOff(true),
    Footsteps: onOff(true),
    Attack: onOff(true),
    /** Accept helpful spells from players outside the party. */
    Spells: onOff(true),
  },
  Chat: {
    /** Lines have the colour of their channel. */
    Colours: onOff(true),
    /** Channels that are joined automatically. */
    Trade: onOff(false),
    Lfg: onOff(false),
    /** Players who use the same language. */
    Language: onOff(false),
    /** Plays a sound when a message contains the player's name. */
    Ping: onOff(true),
  },
  Touch: {
    Analog: onOff(true),
    Look: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    Stick: choice('float', ['fixed', 'float']),
    Haptics: onOff(true),
    Fullscreen: onOff(false),
    /** Rotating the device rotates the view. */
    Gyro: onOff(false),
    GyroSensitivity: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    CornerButton: choice('swingWeapon', TOUCH_ACTIONS),
    SecondButton: choice('jump', TOUCH_ACTIONS),
    ThirdButton: choice('readyWeapon', TOUCH_ACTIONS),
  },
} as const satisfies Record<string, Record<string, OptionSpec>>;

export type Section = keyof typeof OPTIONS;
export type OptionKey<S extends Section> = keyof (typeof OPTIONS)[S] & string;

export type SpecValue<Spec> = Spec extends { kind: 'switch' }
  ? boolean
  : Spec extends { kind: 'slider' }
    ? number
    : Spec extends { kind: 'choice'; values: readonly (infer Word)[] }
      ? Word
      : never;

export type OptionValue<S extends Section, K extends OptionKey<S>> = SpecValue<(typeof OPTIONS)[S][K]>;

/** Columns of option tables. */
export const SPEC_COLUMNS = {
  kind: oneOf(['switch', 'number', 'choice', 'key']),
  initial: text,
  range: text,
};

/** A key's code, or a dash for none. Only mods have such settings. */
export type KeySpec = { readonly kind: 'key'; readonly initial: string };

export function specFrom(row: {
  readonly kind: 'switch' | 'number' | 'choice' | 'key';
  readonly initial: string;
  readonly range: string;
}): OptionSpec | KeySpec {
  const { kind, initial } = row;
  const cells = row.range.split(' ');
  if (kind === 'switch') return { kind, initial: initial === 'true' };
  if (kind === 'choice') return { kind, initial, values: cells };
  if (kind === 'key') return { kind, initial };
  const [min = 0, max = 1, step = 1] = cells.slice(0, 3).map(Number);
  const [format, offBelow] = cells.slice(3);
  const reads = { ...(format && { format }), ...(offBelow && { offBelow: Number(offBelow) }) };
  return { kind: 'slider', initial: Number(initial), min, max, step, unit: 'number', ...reads };
}
