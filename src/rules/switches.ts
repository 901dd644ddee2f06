/** Which optional rules are on. Whoever reads the settings writes it, at the start and after every change. */

/** The modules of the second set of combat rules: see `combat/overhaul`. */
export const COMBAT_MODULES = [
  /** Armour takes from the damage of a blow instead of from its chance to land. */
  'armorHitFormulaRedone',
  /** Worn down weapons and armour do less. */
  'conditionBasedEffectiveness',
  'criticalStrikesIncreaseDamage',
  /** Things wear by how and by what they are struck. */
  'equipmentDamageEnhanced',
  /** The powers of enchanted things fade as they wear. */
  'fadingEnchantedItems',
  /** Ten points of strength, not five, are a point of damage. */
  'fixedStrengthDamageModifier',
  /** A weapon too soft for its foe still does some harm. */
  'softMaterialRequirements',
] as const;
export type CombatModule = (typeof COMBAT_MODULES)[number];

export const NEEDS_RULES = ['off', 'boons', 'casual', 'hard'] as const;
export type NeedsRule = (typeof NEEDS_RULES)[number];

export const switches = {
  /** Weapons, armour and jewellery may be magic, rare or legendary. */
  lootRarity: true,
  /** How well the player is known in the shared world; 0 for whoever plays alone. */
  renown: 0,
  /** One lies down on a bed by reaching for it. */
  sleepsInBeds: true,
  /** Whoever serves wears what others do not, and whoever lives in a house is at home there. */
  variedKeepers: true,
  peopleAtHome: true,
  /** Bandages heal; else nobody makes any. */
  bandaging: true,
  /** Alchemists have more than what potions are made of. */
  alchemistPotions: true,
  /** Speed, strength and weight decide how fast a swing is. */
  swingSpeed: true,
  /** One's light goes out by itself where there is day enough. */
  sparesLight: true,
  /** One climbs with a weapon in hand, too. */
  climbsArmed: true,
  /** What comes of hunger, thirst, sleep and weather. */
  needs: 'boons' as NeedsRule,
  /** Whoever is born with gills never drowns. */
  gills: true,
  /** The dark is lit by what one carries, and that burns down. */
  torches: true,
  /** A bow is held in the left hand alone, beside a weapon in the right. */
  bowsLeft: false,
  /** What the second way of growing gives: points for each level, and on the bar for each skill that rises. */
  growth: {
    points: 12,
    /** So many attributes rise at one level. */
    attributes: 3,
    luckCost: 4,
    /** Luck may rise by more than one point at a level. */
    manyLuck: false,
    impact: { primary: 10, major: 10, minor: 5, misc: 2 },
  },
  /** Modules of the second set of combat rules; none are the classic rules. */
  combat: new Set() as ReadonlySet<CombatModule>,
};
