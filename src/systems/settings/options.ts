/**
 * Every option of the game: where it is kept, its default and its range.
 * Its label and note are the texts `options.<section>.<key>.name` and `.note`.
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
    }
  /** Each value's label is the text `options.<section>.<key>.<value>`. */
  | { readonly kind: 'choice'; readonly initial: string; readonly values: readonly string[] };

const onOff = (initial: boolean) => ({ kind: 'switch', initial }) as const;
const volume = (initial: number) =>
  ({ kind: 'slider', initial, min: 0, max: 1, step: 0.05, unit: 'percent' }) as const;
const choice = <const Values extends readonly string[]>(initial: Values[number], values: Values) =>
  ({ kind: 'choice', initial, values }) as const;

export const OPTIONS = {
  Video: {
    VSync: onOff(true),
    FieldOfView: { kind: 'slider', initial: 70, min: 50, max: 100, step: 1, unit: 'degrees' },
    /** The classic look: palette, low resolution, hard pixels. */
    RetroPicture: onOff(false),
    RenderScale: { kind: 'slider', initial: 1, min: 0.5, max: 1, step: 0.05, unit: 'percent' },
    /** In map pixels around the player's own. */
    LandViewDistance: { kind: 'slider', initial: 4, min: 1, max: 6, step: 1, unit: 'number' },
    /** Shadows, and lamps that glow. */
    EnhancedLighting: onOff(true),
    Grass: choice('full', ['off', 'quarter', 'half', 'full']),
    /** The small sway of the view with each step. */
    HeadBob: onOff(true),
  },
  Audio: {
    SoundVolume: volume(0.8),
    MusicVolume: volume(0.6),
    /** Grunts and cries in a fight. */
    CombatVoices: onOff(true),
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
    TorchLight: onOff(true),
    WeaponGlow: onOff(true),
    SmallerDungeons: onOff(false),
    BowsInLeftHand: onOff(false),
    NearDeathWarning: onOff(true),
    /** Stains stay where blood fell. */
    Blood: onOff(true),
    TownWatch: onOff(true),
    LootRarity: onOff(true),
    QuestHerald: onOff(true),
    QuestMarks: onOff(true),
    QuestTracker: onOff(true),
  },
  World: {
    HorseCare: choice('boons', ['off', 'boons', 'hard']),
    WagonUpkeep: choice('boons', ['off', 'boons', 'hard']),
  },
  Touch: {
    Analog: onOff(true),
    Look: { kind: 'slider', initial: 1, min: 0.2, max: 3, step: 0.1, unit: 'number' },
    Stick: choice('float', ['fixed', 'float']),
    Haptics: onOff(true),
    Fullscreen: onOff(false),
  },
} as const satisfies Record<string, Record<string, OptionSpec>>;

export type Section = keyof typeof OPTIONS;
export type OptionKey<S extends Section> = keyof (typeof OPTIONS)[S] & string;

type Value<Spec> = Spec extends { kind: 'switch' }
  ? boolean
  : Spec extends { kind: 'slider' }
    ? number
    : Spec extends { kind: 'choice'; values: readonly (infer Word)[] }
      ? Word
      : never;

export type OptionValue<S extends Section, K extends OptionKey<S>> = Value<(typeof OPTIONS)[S][K]>;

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
  const [min = 0, max = 1, step = 1] = cells.map(Number);
  return { kind: 'slider', initial: Number(initial), min, max, step, unit: 'number' };
}
