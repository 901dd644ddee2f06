/** The rule state of a player, companion or foe. Plain data that is saved as it is. */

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
/** A skill's index in SKILLS is its number in data files. */
export type Skill = (typeof SKILLS)[number];

/** A value for each attribute, or for each skill. */
export const byName = <Name extends string>(
  names: readonly Name[],
  get: (name: Name) => number,
): Record<Name, number> => Object.fromEntries(names.map((name) => [name, get(name)])) as Record<Name, number>;

/** How strongly an effect such as fire or paralysis works on a class. */
export type Tolerance = 'normal' | 'Resistant' | 'Immune' | 'LowTolerance' | 'CriticalWeakness';
export const TOLERATED = ['Fire', 'Frost', 'Shock', 'Poison', 'Magic', 'Paralysis', 'Disease'] as const;
export type Tolerated = (typeof TOLERATED)[number];

/** A class of the game or of the player's own making. Foes get theirs from their table row. */
export interface Career {
  readonly name: string;
  readonly attributes: Attributes;
  readonly primarySkills: readonly Skill[];
  readonly majorSkills: readonly Skill[];
  readonly minorSkills: readonly Skill[];
  /** Maximum hit points gained per level, before endurance. */
  readonly hitPointsPerLevel: number;
  /** Bit field of abilities and the spell point multiplier: see `careerBits`. */
  readonly abilityFlagsAndSpellPointsBitfield?: number;
  /** Bit field of bonuses and penalties against kinds of foes: see `careerBits`. */
  readonly attackModifierFlags?: number;
  readonly tolerances: Readonly<Partial<Record<Tolerated, Tolerance>>>;
  readonly expertIn: readonly Skill[];
  /** What the class cannot wear or wield: names of armour and weapon materials, shields and weapon skills. */
  readonly forbids: readonly string[];
}

/** A temporary effect on an entity: from a spell, potion, worn item, disease or blessing. */
export interface ActiveEffect {
  kind: EffectKind;
  /** Its origin: taking off a ring or curing a disease ends only the effects from there. */
  source: string;
  /** Name shown to the player. */
  name: string;
  magnitude: number;
  /** Game minutes left; null while it lasts as long as its source. */
  minutesLeft: number | null;
  /** The attribute it changes. */
  stat?: Attribute;
  /** The element or disease it concerns, if `kind` does not say so. */
  target?: string;
  /** Signed attribute changes of a disease. */
  statMods?: Partial<Attributes>;
  /** Who cast it; absent if it was the player. */
  by?: string;
  /** Game minute at which a disease breaks out; absent afterwards. Until then it is hidden and has no effect. */
  since?: number;
  ended?: boolean;
}

export interface Equipment {
  /** Worn items by slot number. */
  readonly slots: (ItemRecord | null)[];
}

export type LevelingSystem = 'classic' | 'ulmenreach';

export const SOCIAL_GROUPS = ['commoners', 'merchants', 'scholars', 'nobility', 'underworld'] as const;
export type SocialGroup = (typeof SOCIAL_GROUPS)[number];

/** How a boon lowers spell costs. */
export type SpellPower =
  | { readonly kind: 'conduit'; readonly less: number }
  | { readonly kind: 'mastery'; readonly less: number; readonly low: number }
  | { readonly kind: 'school'; readonly less: number; readonly school: Skill };

/** Stacks that an elementalist gains by changing elements. Only time removes them: see `passTime`. */
export interface Conflux {
  conflux: number;
  /** Game minute at which the stacks expire. */
  confluxUntil: number;
  element: number;
}

/** A character's means for reforging rare items. */
export interface Forge {
  /** Gained by taking items apart. */
  essence: number;
  /** Ids of affixes that were extracted from items. */
  patterns: string[];
  /** The item set whose missing piece was foreseen: the next legendary find is of that set. */
  kin?: string;
}

export interface RacialOverride {
  readonly kind: 'vampire' | 'werewolf' | 'wereboar';
  /** In beast form now. */
  transformed?: boolean;
  immuneParalysis?: boolean;
  ended?: boolean;
  /** Game minute of the infection's outbreak. */
  since?: number;
  /** Game minute of the last feeding or kill. */
  fedAt: number;
  /** Game minute of the last change of shape. */
  changedAt?: number;
  /** The faction of a vampire's bloodline. */
  clan?: number;
}

export interface Entity {
  readonly isPlayer: boolean;
  /** Random number of a player's character, which may have the name and the past of an earlier one. */
  birthmark?: number;
  name: string;
  gender: 'male' | 'female';
  /** Race key; empty for creatures. */
  race: string;
  career: Career;
  /** Index of the class, or the foe's id. -1 for a custom class. */
  careerIndex: number;
  /** Overrides the bonuses and penalties of the class. */
  attackModifierFlags?: number;
  /** "Human" marks humans among the foes. */
  affinity?: string;
  level: number;
  /** How far a foe ranks above others of its kind: see `foes/captains`. */
  rank?: number;
  /** Body height as a factor of the usual height of its kind. */
  stature?: number;
  /** Strength of a young or mighty foe as a factor of its kind's; absent means 1. */
  grown?: number;
  /** Base values. Read `attributeOf` and `skillOf` for current values with all effects. */
  attributes: Attributes;
  skills: Record<Skill, number>;
  /** Uses of each skill since it last rose. */
  skillUses: Partial<Record<Skill, number>>;
  /** Skills that rose and were not announced yet. */
  risen?: Skill[];
  /** Absent means "classic". */
  levelingSystem?: LevelingSystem;
  /** Progress towards the next level, in the second levelling system. */
  levelProgress?: number;
  levelRollUp?: number;
  /** Attribute points spent at the last level-up, in the second levelling system. */
  levelRaised?: Partial<Attributes>;
  /** A level-up is waiting for the player. */
  readyToLevelUp?: boolean;
  /** Sum of the class's skills, now and (calculated) at level 1. */
  currentLevelUpSkillSum?: number;
  startingLevelUpSkillSum?: number;
  /** Index among the faces of the race and gender. */
  face?: number;
  backStory?: string[];
  /** Percent that the character's past takes off an attacker's chance to hit. */
  avoidsHit?: number;
  /** Reputation with social groups, from -100 to 100. */
  reputation?: Partial<Record<SocialGroup, number>>;
  /** Reputation with factions, by faction id; see `reputationWith`. */
  factionReputation?: Readonly<Record<number, number>>;
  health: number;
  maxHealth: number;
  fatigue: number;
  maxFatigue: number;
  magicka: number;
  maxMagicka: number;
  activeEffects: ActiveEffect[];
  /** Key of the chosen specialisation, which cannot be changed. */
  specialisation?: string;
  conflux?: Conflux;
  masterSkills?: { on: boolean; mastered: Skill[] };
  racialOverride?: RacialOverride;
  racialOverridePending?: RacialOverride['kind'];
  /** Game minute at which the infection breaks out; 0 for none. */
  timeToBecomeVampireOrWerebeast: number;
  spells: SpellRecord[];
  /** Name of the spell that was cast last. */
  lastSpell?: string;
  /** The left hand strikes. */
  leadsLeft?: boolean;
  /** The player's weapon is drawn. */
  isArmed?: boolean;
  items: ItemRecord[];
  wagonItems?: ItemRecord[];
  /** Left for repair. */
  atSmiths?: ItemRecord[];
  equip: Equipment;
  gold: number;
  /** The current light source by its template: burning, or put out with some time left. */
  light?: { kind: number; minutesLeft: number; burning: boolean; inPack?: true } | undefined;
  forge?: Forge;
  /** Foes that defeated an ally and will come back. */
  revenants?: Revenant[];
  survival?: SurvivalRecord;
  standing?: StandingTimers;
  /** Legal standing by region number. */
  legal?: Readonly<Record<number, LegalStanding>>;
  /** Condition of horse and wagon. */
  upkeep?: Upkeep;
  guilds?: Membership[];
  /** Sums of what worn enchanted items give, by power. The effects themselves are in `activeEffects`. */
  _enchantMods?: Record<string, number>;
}

/**
 * Whom a spell reaches: the caster, a target within arm's reach, a target at a distance, or everybody around.
 */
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
 * One effect of a spell. Each figure grows with the caster's level: a duration of 3 + 1 per 2 levels is
 * durationBase 3, durationPlus 1, durationPer 2.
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
