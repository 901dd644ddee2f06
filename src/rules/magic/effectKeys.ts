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

/** What no spell lays: a skill raised by a gift, what is in one's blood, and a need that is felt and does nothing. */
const CONDITION_KEYS = ['fortifySkill', 'disease', 'infection', 'need'] as const;

export const EFFECT_KINDS = [...EFFECT_KEYS, ...WORN_KEYS, ...CONDITION_KEYS] as const;
export type EffectKind = (typeof EFFECT_KINDS)[number];
