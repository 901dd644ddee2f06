/**
 * Options that change the game: default and range of each. What changes only the interface is a preference in uiPrefs.ts.
 *
 * `Audio.Captions` has the texts `options.audio.captions.name` and `.note`, unless `OWN_WORDS` in ui/settings/optionWords
 * names others. The settings window shows each section, except for what has a tile in featureTiles.ts.
 */

import { oneOf, text } from '../../core/table';

export type OptionSpec =
  | { readonly kind: 'switch'; readonly initial: boolean }
  | {
      readonly kind: 'slider';
      readonly initial: number;
      readonly min: number;
      readonly max: number;
      readonly step: number;
      /** How the value reads: a share of 1 as per cent, a plain number, degrees, or map squares. */
      readonly unit: 'percent' | 'number' | 'degrees';
      /** How a mod's value reads, and below what it does nothing. */
      readonly format?: string;
      readonly offBelow?: number;
    }
  /** Each value has a text as well: `options.<section>.<key>.<value>`. */
  | { readonly kind: 'choice'; readonly initial: string; readonly values: readonly string[] };

export const onOff = (initial: boolean) => ({ kind: 'switch', initial }) as const;
const part = (initial: number) =>
  ({ kind: 'slider', initial, min: 0, max: 1, step: 0.05, unit: 'percent' }) as const;
export const choice = <const Values extends readonly string[]>(initial: Values[number], values: Values) =>
  ({ kind: 'choice', initial, values }) as const;

/** What the buttons at the lower right of a touched screen can do. */
const TOUCH_ACTIONS = ['swingWeapon', 'jump', 'readyWeapon', 'castSpell', 'crouch'] as const;

export const OPTIONS = {
  Video: {
    VSync: onOff(true),
    Brightness: { kind: 'slider', initial: 1, min: 0.6, max: 1.6, step: 0.05, unit: 'percent' },
    FieldOfView: { kind: 'slider', initial: 70, min: 50, max: 100, step: 1, unit: 'degrees' },
    /** The classic look: palette, low resolution, hard pixels. */
    RetroPicture: onOff(false),
    RenderScale: { kind: 'slider', initial: 1, min: 0.5, max: 1, step: 0.05, unit: 'percent' },
    /** In map pixels around the player's own. */
    LandViewDistance: { kind: 'slider', initial: 4, min: 1, max: 6, step: 1, unit: 'number' },
    /** Shadows, and lamps that glow. */
    EnhancedLighting: onOff(true),
    /** Shadows of the sun move on in steps, and stand still in between. */
    SteadyShadows: onOff(false),
    /** Flames do not flicker, lightning and glare are mild. */
    CalmerEye: onOff(false),
    /** Sun, moons, stars and clouds; else the sky is but a colour. */
    EnhancedEnvironments: onOff(true),
    /** Whom magic hides is seen as a shimmer. */
    EnhancedCombatVisuals: onOff(true),
    /** Players are seen as painted figures, and not in the round. */
    BillboardLook: onOff(false),
    Grass: choice('full', ['off', 'quarter', 'half', 'full']),
    GrassStyle: choice('meadow', ['meadow', 'pixel', 'smooth']),
    /** How clear the ground stays towards the horizon. */
    GroundSharpness: choice('default', ['off', 'default', 'max']),
    /** The weapon in hand takes the light of the place. */
    FirstPersonLighting: onOff(true),
    BloodAmount: part(0.5),
    BloodMarks: { kind: 'slider', initial: 60, min: 0, max: 200, step: 10, unit: 'number' },
    /** A blow that more than kills sprays further. */
    BloodOverkill: onOff(true),
    BloodOnLens: onOff(true),
    /** Trees and plants sway, and streaks may show the wind itself. */
    Wind: choice('sway', ['off', 'sway', 'wisps']),
    CloudQuality: choice('default', ['low', 'default', 'high']),
    /** Simple water mirrors nothing. */
    WaterQuality: choice('full', ['simple', 'full']),
    /** Waves, foam and ripples; else the flat water of the old game. */
    EnhancedWater: onOff(true),
    /** The small sway of the view with each step. */
    HeadBob: onOff(true),
  },
  Audio: {
    MasterVolume: part(1),
    SoundVolume: part(0.8),
    /** People, beasts and the player's own cries. */
    VoiceVolume: part(1),
    /** Wind, water, birds, the murmur of towns. */
    SurroundingsVolume: part(1),
    MusicVolume: part(0.6),
    /** Nothing sounds while another program has the keys. */
    SilentInBackground: onOff(false),
    /** Tells in words what one would hear. */
    Captions: onOff(false),
    /** Grunts and cries in a fight. */
    CombatVoices: onOff(true),
    /** Wind by its strength, hands on a wall, tools at work, coins. */
    EnhancedSounds: onOff(true),
  },
  Controls: {
    LookSensitivity: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    PadLookSensitivity: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    InvertLook: onOff(false),
    /** A press of the button strikes; else one draws the stroke with the mouse while it is down. */
    ClickToAttack: onOff(true),
  },
  Gameplay: {
    EnhancedClimbing: onOff(true),
    EnhancedAi: onOff(true),
    EnemyInfighting: onOff(true),
    /** A shield is raised while the button that strikes is held. */
    ShieldBlock: onOff(true),
    TorchLight: onOff(true),
    WeaponGlow: onOff(true),
    SmallerDungeons: onOff(false),
    BowsInLeftHand: onOff(false),
    NearDeathWarning: onOff(true),
    /** Stains stay where blood fell. */
    Blood: onOff(true),
    TownWatch: onOff(true),
    LootRarity: onOff(true),
    QuickLoot: onOff(false),
    QuestHerald: onOff(true),
    QuestMarks: onOff(true),
    QuestTracker: onOff(true),
    /** Work of the hands ends well without a trial of them. */
    GentleHands: onOff(false),
    /** What one gathers has to be carried to a town; else the Stores have it at once, and every station reaches them. */
    CarryGoods: onOff(true),
  },
  World: {
    /** Guilds name the jobs that they have, instead of giving one. */
    ChooseGuildJobs: onOff(false),
    /** Trees stand in forests with open land between them. */
    RealForests: onOff(true),
    /** Storms and showers drift over the land; else a whole climate has one weather. */
    WeatherEvents: onOff(true),
    /** Bands hold the camps of the wild, and packs roam it. */
    WildernessCamps: onOff(true),
    /** What dungeons are walled with; the last two change the places of the great story, too. */
    DungeonWallStyle: choice('classic', ['classic', 'climate', 'random', 'climateOnly', 'randomOnly']),
    /** Anybody who can live in a dungeon is met there, if about as strong as the player. */
    VariedDungeonMonsters: onOff(false),
    /** Off: nobody offers quests that are not for children. */
    AdultQuests: onOff(true),
    /** Whoever wants to builds in the open, and finds it there again. */
    OwnPlaces: onOff(false),
    HorseCare: choice('boons', ['off', 'boons', 'hard']),
    WagonUpkeep: choice('boons', ['off', 'boons', 'hard']),
    /** The horse's breath beside the rider's own. */
    SaddlePanel: choice('saddleAuto', ['saddleAlways', 'saddleAuto']),
  },
  Naval: {
    /** Ships fight, and can be fought with. */
    NavalCombat: onOff(true),
    /** How a helm answers. */
    Handling: choice('classic', ['classic', 'responsive']),
    /** How many ships one meets. */
    Ships: choice('some', ['few', 'some', 'many']),
    /** The view rises over the rail while one aims. */
    AimCamera: onOff(true),
    /** Sailors see to sails and leaks without being told. */
    AutoRepair: onOff(true),
    /** Pirates come aboard. */
    Boarders: onOff(true),
    /** Whoever is beaten on one's own deck leaves something behind. */
    RaidPrize: onOff(true),
  },
  Interface: {
    /** Off: the maps of the old game, whatever the other windows look like. */
    EnhancedMap: onOff(true),
    /** Every explored floor at its height, instead of one at a time. */
    DungeonMap3d: onOff(true),
  },
  Pad: {
    /** With the stick pushed to its rim, or with the button for running: held or pressed. */
    StickRun: choice('auto', ['auto', 'hold', 'toggle']),
    /** Held, the button of the wheel turns arrows and face buttons into quick slots. */
    Crossbar: onOff(false),
  },
  /** Other players. */
  Peers: {
    /** Who of them is drawn. */
    Range: choice('everyone', ['everyone', 'nearest50', 'nearest20', 'metres150']),
    /** Over their heads. */
    Names: onOff(true),
    /** The others of the region see on their map where one is. */
    Show: onOff(false),
    /** They move and turn; off, each is their paperdoll. */
    Sprite: onOff(true),
    /** One sleeps when somebody of the party does beside one. */
    Rest: onOff(true),
    Footsteps: onOff(true),
    Attack: onOff(true),
    /** Spells that help may come from whoever is no member of the party, too. */
    Spells: onOff(true),
  },
  Chat: {
    /** Lines have the colour of their channel. */
    Colours: onOff(true),
    /** Channels that one is in from the start. */
    Trade: onOff(false),
    Lfg: onOff(false),
    /** Those who have the game in the same language. */
    Language: onOff(false),
    /** It chimes when somebody names one. */
    Ping: onOff(true),
  },
  Touch: {
    Analog: onOff(true),
    Look: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    Stick: choice('float', ['fixed', 'float']),
    Haptics: onOff(true),
    Fullscreen: onOff(false),
    /** Turning the device turns the view. */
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

/** The columns in which a table of options says what each may hold. */
export const SPEC_COLUMNS = {
  kind: oneOf(['switch', 'number', 'choice', 'key']),
  initial: text,
  range: text,
};

/** A key's code, or a dash for none, where a mod has keys of its own. */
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
