/**
 * Keys of all effects. The data tables can only use these, and `npm run check` makes sure that the code reads
 * each of them: otherwise an item could be sold that does nothing.
 */

/** Effects of spells and potions. Each has a row in effects.csv. */
export const EFFECT_KEYS = [
  'heal',
  'regenerate',
  'cure',
  'fortify',
  'resist',
  'freeAction',
  'damage',
  'continuousDamage',
  'drainAttribute',
  'transferAttribute',
  'leech',
  'banish',
  'paralyze',
  'light',
  'invisibility',
  'chameleon',
  'shadow',
  'charm',
  'pacify',
  'shield',
  'waterBreathing',
  'waterWalking',
  'slowfall',
  'jumping',
  'climbing',
  'levitate',
  'silence',
  'open',
  'lock',
  'soulTrap',
  'spellAbsorption',
  'spellReflection',
  'spellResistance',
  'recall',
  'dispel',
  'tongues',
  'shapechange',
] as const;
export type EffectKey = (typeof EFFECT_KEYS)[number];

/** Other effects of worn items: values and flags in enchantments.csv. */
export const WORN_KEYS = [
  'ExtraSpellPoints',
  'Featherweight',
  'Strengthens',
  'Sharp',
  'Heals',
  'ReturnsHarm',
  'Mends',
  'HuntersPeace',
  'HoldsSouls',
  'Teaches',
  'Heavy',
  'Draining',
  'Brittle',
  'Focus',
  'Conduit',
] as const;

/** Effects that no spell can cause: skill bonuses, diseases, infections, and needs without a penalty. */
const CONDITION_KEYS = ['fortifySkill', 'disease', 'infection', 'need'] as const;

export const EFFECT_KINDS = [...EFFECT_KEYS, ...WORN_KEYS, ...CONDITION_KEYS] as const;
export type EffectKind = (typeof EFFECT_KINDS)[number];
