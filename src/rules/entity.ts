/** The rule state of whoever lives and fights: the player, companions and foes alike. */

import type { ItemRecord } from './items/item';

export const ATTRIBUTES = [
  'strength',
  'intelligence',
  'willpower',
  'agility',
  'endurance',
  'personality',
  'speed',
  'luck',
] as const;
export type Attribute = (typeof ATTRIBUTES)[number];
export type Attributes = Record<Attribute, number>;

/** How a class or race takes an effect such as fire or paralysis. */
export type Tolerance = 'normal' | 'Resistant' | 'Immune' | 'LowTolerance' | 'CriticalWeakness';

/** Something that works on an entity for a time: from a spell, a potion, a worn thing, an illness, a blessing. */
export interface ActiveEffect {
  kind: string;
  /** What it came from, so that taking off a ring or curing an illness ends just its own effects. */
  source: string;
  magnitude: number;
  /** Game minutes left; Infinity for as long as the source lasts. */
  minutesLeft: number;
  /** What it works on, where the kind alone does not say: an attribute, a skill, an element. */
  target?: string;
  ended?: boolean;
}

export interface Equipment {
  /** The worn item by slot number, 0 to 26. */
  readonly slots: (ItemRecord | null)[];
}

export interface Entity {
  readonly isPlayer: boolean;
  name: string;
  gender: 'male' | 'female';
  level: number;
  attributes: Attributes;
  skills: Record<string, number>;
  health: number;
  maxHealth: number;
  fatigue: number;
  maxFatigue: number;
  magicka: number;
  maxMagicka: number;
  /** Number of the class, or of the creature for foes. */
  careerIndex: number;
  race: string;
  activeEffects: ActiveEffect[];
  spells: SpellRecord[];
  items: ItemRecord[];
  equip: Equipment;
  gold: number;
}

export interface SpellRecord {
  name: string;
  /** 0 fire, 1 cold, 2 poison, 3 shock, 4 magic. */
  element: number;
  /** 1 the caster, 2 touch, 3 a target at range, 4 an area around the caster. */
  rangeType: number;
  icon: number;
  effects: SpellEffect[];
}

export interface SpellEffect {
  type: number;
  /** Chance, duration and magnitude as the effect's own record says. */
  [field: string]: number;
}
