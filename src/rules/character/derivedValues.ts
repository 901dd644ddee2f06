/** What attributes bring, as text: shown while the player spends points on them. */

import {
  damageModifier,
  healingRateModifier,
  hitPointsModifier,
  magicResist,
  maxEncumbrance,
  spellPointsFor,
  toHitModifier,
} from '../combat/characterValues';
import type { Attributes, Career } from '../entity';
import { DEFAULT_ABILITY_BITS, spellPointMultiplier } from './careerBits';

/**
 * Ready to show as text. Only strength, intelligence, willpower, agility and endurance feed these
 * values, so points on the other attributes change nothing here.
 */
export interface DerivedValues {
  readonly damage: string;
  readonly encumbrance: string;
  readonly spellPoints: string;
  readonly magicResist: string;
  readonly toHit: string;
  readonly hitPoints: string;
  readonly healingRate: string;
}

/**
 * 3 becomes +3, while 0 and -2 stay 0 and -2, since a negative number brings its own sign.
 */
const signed = (value: number): string => (value > 0 ? `+${value}` : String(value));

export function derivedValues(
  stats: Attributes,
  career: Pick<Career, 'abilityFlagsAndSpellPointsBitfield'> | null,
): DerivedValues {
  // Without a class the default bits supply the spell point multiplier; the class affects no other
  // value here.
  const bits = career?.abilityFlagsAndSpellPointsBitfield ?? DEFAULT_ABILITY_BITS;
  return {
    damage: signed(damageModifier(stats.strength)),
    encumbrance: String(maxEncumbrance(stats.strength)),
    spellPoints: String(spellPointsFor(stats.intelligence, spellPointMultiplier(bits))),
    magicResist: String(magicResist(stats.willpower)),
    toHit: signed(toHitModifier(stats.agility)),
    hitPoints: signed(hitPointsModifier(stats.endurance)),
    healingRate: signed(healingRateModifier(stats.endurance)),
  };
}
