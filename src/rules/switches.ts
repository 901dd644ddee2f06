/** Which optional rules are on. Written from the settings, at the start and after every change. */

/** Modules of the second set of combat rules: see `combat/overhaul`. */
export const COMBAT_MODULES = [
  /** Armour reduces the damage of a blow instead of the chance to hit. */
  'armorHitFormulaRedone',
  /** Worn-down weapons and armour are less effective. */
  'conditionBasedEffectiveness',
  'criticalStrikesIncreaseDamage',
  /** Wear depends on the weapon and on the armour that it hits. */
  'equipmentDamageEnhanced',
  /** Enchantments weaken as the item wears. */
  'fadingEnchantedItems',
  /** 10 points of strength instead of 5 give a point of damage. */
  'fixedStrengthDamageModifier',
  /** A weapon of too soft a material still does some damage. */
  'softMaterialRequirements',
] as const;
export type CombatModule = (typeof COMBAT_MODULES)[number];

export const NEEDS_RULES = ['off', 'boons', 'casual', 'hard'] as const;
export type NeedsRule = (typeof NEEDS_RULES)[number];

export const switches = {
  /** Weapons, armour and jewellery may be magic, rare or legendary. */
  lootRarity: true,
  /** The player's renown in the shared world; 0 when playing alone. */
  renown: 0,
  /** Using a bed lies down on it. */
  sleepsInBeds: true,
  /** Shopkeepers have clothes of their own. */
  variedKeepers: true,
  /** Residents are at home in their houses. */
  peopleAtHome: true,
  /** Bandages heal. If off, they are neither sold, found nor given. */
  bandaging: true,
  /** Digging with a spade finds something, so general stores always have one. */
  spades: false,
  /** Alchemists sell potions, not only ingredients. */
  alchemistPotions: true,
  /** Swing speed depends on speed, strength and the weapon's weight. */
  swingSpeed: true,
  /** The player's light goes out automatically in daylight. */
  sparesLight: true,
  /** Climbing is possible with a weapon in hand. */
  climbsArmed: true,
  /** Effects of hunger, thirst, sleep and weather. */
  needs: 'boons' as NeedsRule,
  /** A worn wagon sells for less. */
  wornWagonsCheaper: false,
  /** Argonians never drown. */
  gills: true,
  /** Dark places need a carried light, which burns down. */
  torches: true,
  /** Bows go into the left hand only, so that the right can hold another weapon. */
  bowsLeft: false,
  /** The second levelling system: points for each level, and progress for each skill that rises. */
  growth: {
    points: 12,
    /** How many attributes may rise at one level. */
    attributes: 3,
    luckCost: 4,
    /** Luck may rise by more than one point per level. */
    manyLuck: false,
    impact: { primary: 10, major: 10, minor: 5, misc: 2 },
  },
  /** Active modules of the second set of combat rules; empty for the classic rules. */
  combat: new Set() as ReadonlySet<CombatModule>,
};
