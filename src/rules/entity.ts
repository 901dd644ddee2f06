/** The rule state of whoever lives and fights: the player, companions and foes alike. Plain data, saved as it is. */

import type { Membership, StandingTimers } from './guilds/membership';
import type { ItemRecord } from './items/item';
import type { LegalStanding, Revenant, SurvivalRecord, Upkeep } from './lifeRecords';
import type { EffectKind } from './magic/effectKeys';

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

export const SKILLS = [
  'ShortBlade',
  'LongBlade',
  'Axe',
  'BluntWeapon',
  'Archery',
  'HandToHand',
  'CriticalStrike',
  'Backstabbing',
  'Dodging',
  'Destruction',
  'Restoration',
  'Illusion',
  'Alteration',
  'Thaumaturgy',
  'Mysticism',
  'Lockpicking',
  'Pickpocket',
  'Stealth',
  'Climbing',
  'Jumping',
  'Running',
  'Swimming',
  'Medical',
  'Mercantile',
  'Streetwise',
  'Etiquette',
  'Orcish',
  'Harpy',
  'Giantish',
  'Dragonish',
  'Nymph',
  'Daedric',
  'Spriggan',
  'Centaurian',
  'Impish',
] as const;
/** A skill's place in the list is its number in data files. */
export type Skill = (typeof SKILLS)[number];

/** How a class takes an effect such as fire or paralysis. */
export type Tolerance = 'normal' | 'Resistant' | 'Immune' | 'LowTolerance' | 'CriticalWeakness';
export const TOLERATED = ['Fire', 'Frost', 'Shock', 'Poison', 'Magic', 'Paralysis', 'Disease'] as const;
export type Tolerated = (typeof TOLERATED)[number];

/** A class: one of the game's own, or one the player put together. A foe's career is made from its row. */
export interface Career {
  readonly name: string;
  readonly attributes: Attributes;
  readonly primarySkills: readonly Skill[];
  readonly majorSkills: readonly Skill[];
  readonly minorSkills: readonly Skill[];
  /** Most hit points that a level brings, before endurance. */
  readonly hitPointsPerLevel: number;
  /** Abilities and the spell point multiplier in one number: see `careerBits`. */
  readonly abilityFlagsAndSpellPointsBitfield?: number;
  /** Bonus and penalty against kinds of foes in one number: see `careerBits`. */
  readonly attackModifierFlags?: number;
  readonly tolerances: Readonly<Partial<Record<Tolerated, Tolerance>>>;
  /** Weapon skills the class is an expert in. */
  readonly expertIn: readonly Skill[];
  /** What the class will not wear or wield: armour and weapon material names, shield names, weapon skills. */
  readonly forbids: readonly string[];
}

/** Something that works on an entity for a time: from a spell, a potion, a worn thing, an illness, a blessing. */
export interface ActiveEffect {
  kind: EffectKind;
  /** What it came from, so that taking off a ring or curing an illness ends just its own effects. */
  source: string;
  /** What the player reads for it. */
  name: string;
  magnitude: number;
  /** Game minutes left; null for as long as the source lasts. */
  minutesLeft: number | null;
  /** The attribute it works on. */
  stat?: Attribute;
  /** The element or illness it works on, where the kind alone does not say. */
  target?: string;
  /** An illness' signed changes. */
  statMods?: Partial<Attributes>;
  /** Who laid it, unless it was the player. */
  by?: string;
  /** An incubating illness shows and does nothing until this game minute. */
  since?: number;
  ended?: boolean;
}

export interface Equipment {
  /** The worn item by slot number. */
  readonly slots: (ItemRecord | null)[];
}

export type LevelingSystem = 'classic' | 'ulmenreach';

export const SOCIAL_GROUPS = ['commoners', 'merchants', 'scholars', 'nobility', 'underworld'] as const;
export type SocialGroup = (typeof SOCIAL_GROUPS)[number];

/** What a boon does to the price of spells. */
export type SpellPower =
  | { readonly kind: 'conduit'; readonly less: number }
  | { readonly kind: 'mastery'; readonly less: number; readonly low: number }
  | { readonly kind: 'school'; readonly less: number; readonly school: Skill };

/** Stacks that an elementalist gathers by changing elements; they lapse by time alone. */
export interface Conflux {
  conflux: number;
  /** Time until which the stacks count. */
  confluxUntil: number;
  element: number;
  castAt: number;
}

/** What somebody has for the work on rare things. */
export interface Forge {
  /** Of things that were taken apart. */
  essence: number;
  /** Lines that were lifted off pieces, by their ids. */
  patterns: string[];
  /** The set of which the smoke has shown the next piece. */
  kin?: string;
}

export interface RacialOverride {
  readonly kind: 'vampire' | 'werewolf' | 'wereboar';
  /** Shape changed at this moment. */
  transformed?: boolean;
  immuneParalysis?: boolean;
  ended?: boolean;
  /** Game minute at which it took hold. */
  since?: number;
  /** Game minute of the last blood or kill. */
  fedAt: number;
  /** Game minute of the last change of shape. */
  changedAt?: number;
  /** The faction whose blood a vampire has. */
  clan?: number;
}

export interface Entity {
  readonly isPlayer: boolean;
  name: string;
  gender: 'male' | 'female';
  /** Key of the race; empty for creatures. */
  race: string;
  career: Career;
  /** Number of the class, or of the foe. -1 for a class of the player's own. */
  careerIndex: number;
  /** Favourite foes of this one alone, in place of its class's. */
  attackModifierFlags?: number;
  /** "Human" marks people among the foes. */
  affinity?: string;
  level: number;
  /** How far a foe stands above its kind: see `foes/captains`. */
  rank?: number;
  /** How tall a foe stands beside its kind. */
  stature?: number;
  /** Share of its kind's strength, for a foe that is young or mighty; absent means 1. */
  grown?: number;
  /** What the entity is born and trained with. Read `attributeOf` and `skillOf` for what it has now. */
  attributes: Attributes;
  skills: Record<Skill, number>;
  /** Uses of each skill since it last rose. */
  skillUses: Partial<Record<Skill, number>>;
  /** Skills that have risen and have not been announced yet. */
  risen?: Skill[];
  /** Which way of levelling the character was made with; absent means "classic". */
  levelingSystem?: LevelingSystem;
  /** Points towards the next level, of the second system. */
  levelProgress?: number;
  levelRollUp?: number;
  /** Points that attributes have gained from the last level, of the second system. */
  levelRaised?: Partial<Attributes>;
  /** A level-up waits for the player. */
  readyToLevelUp?: boolean;
  /** Sum of the skills that count towards a level, now and as if at level 1. */
  currentLevelUpSkillSum?: number;
  startingLevelUpSkillSum?: number;
  /** Which of the race's faces. */
  face?: number;
  backStory?: string[];
  /** What the social groups think, from -100 to 100. */
  reputation?: Partial<Record<SocialGroup, number>>;
  /** What factions remember, by their number; see `reputationWith`. */
  factionReputation?: Readonly<Record<number, number>>;
  health: number;
  maxHealth: number;
  fatigue: number;
  maxFatigue: number;
  magicka: number;
  maxMagicka: number;
  activeEffects: ActiveEffect[];
  /** Key of the chosen specialisation; the choice is final. */
  specialisation?: string;
  conflux?: Conflux;
  masterSkills?: { on: boolean; mastered: Skill[] };
  racialOverride?: RacialOverride;
  racialOverridePending?: RacialOverride['kind'];
  /** Game minute at which a blood infection breaks out; 0 for none. */
  timeToBecomeVampireOrWerebeast: number;
  spells: SpellRecord[];
  items: ItemRecord[];
  wagonItems?: ItemRecord[];
  equip: Equipment;
  gold: number;
  /** What burns in the hand or at the belt, by its template, or was put out with something left of it. */
  light?: { kind: number; minutesLeft: number; burning: boolean } | undefined;
  forge?: Forge;
  /** Foes who remember the player. */
  revenants?: Revenant[];
  survival?: SurvivalRecord;
  standing?: StandingTimers;
  /** What the law of each region holds against one, by the region's number. */
  legal?: Readonly<Record<number, LegalStanding>>;
  /** The horse's and the wagon's condition. */
  upkeep?: Upkeep;
  guilds?: Membership[];
  /** Totals of what worn enchanted things give, by power; the effects themselves stand in the list above. */
  _enchantMods?: Record<string, number>;
}

/** Whom a spell reaches: its caster, somebody within arm's length, what it flies at, everybody around the caster. */
export const RANGE = { self: 1, touch: 2, target: 3, around: 4 } as const;

export interface SpellRecord {
  name: string;
  /** 0 fire, 1 cold, 2 poison, 3 shock, 4 magic. */
  element: number;
  /** One of `RANGE`. */
  rangeType: number;
  icon: number;
  effects: SpellEffect[];
  tag?: string;
  custom?: boolean;
  minimumCastingCost?: boolean;
}

/**
 * One effect of a spell. Each figure is a base, and a plus for every so many levels of the caster:
 * duration 3 + 1 per 2 levels is durationBase 3, durationPlus 1, durationPer 2.
 */
export interface SpellEffect {
  type: number;
  subType?: number;
  /** Game minutes. */
  durationBase?: number;
  durationPlus?: number;
  durationPer?: number;
  /** Percent. */
  chanceBase?: number;
  chancePlus?: number;
  chancePer?: number;
  magnitudeMin?: number;
  magnitudeMax?: number;
  magnitudePlusMin?: number;
  magnitudePlusMax?: number;
  magnitudePer?: number;
}
