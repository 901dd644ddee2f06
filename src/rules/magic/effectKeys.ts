/**
 * The names of everything that can work on somebody. The tables give them their figures and may use no others;
 * `npm run check` proves that the game reads each of them, so that nothing is sold which does nothing.
 */

/** What spells and potions do: each has a row in effects.csv. */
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

/** What worn things do beyond spells, attributes and skills: the values and flags of enchantments.csv. */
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
export type WornKey = (typeof WORN_KEYS)[number];

/** What no spell lays: a skill raised by a gift, what is in one's blood, and a need that is felt and does nothing. */
export type ConditionKey = 'fortifySkill' | 'disease' | 'infection' | 'need';

export type EffectKind = EffectKey | WornKey | ConditionKey;
