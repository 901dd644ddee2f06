/** Immunity and resistance to paralysis, diseases and magic. */

import type { RandomSource } from '../../core/random';
import { attributeOf, isAffected, totalOf } from '../character/attributes';
import { isBornAgainst } from '../character/races';
import { magicResist } from '../combat/characterValues';
import type { Entity, Tolerance, Tolerated } from '../entity';
import type { Element } from './effects';

/**
 * Decides whether a character is immune to paralysis or disease, and how much of a hostile effect
 * gets through. The immunity checks ask the class, then temporary or racial states, and leave
 * birth to bornImmune. damageFactor instead multiplies the shares of class, race and a random
 * save.
 */
const isWeak = (tolerance: Tolerance) => tolerance === 'LowTolerance' || tolerance === 'CriticalWeakness';

/**
 * Birth protects only the player here, and a weakness of the class cancels it.
 */
function bornImmune(character: Entity, what: Tolerated, tolerance: Tolerance): boolean {
  if (!character.isPlayer || isWeak(tolerance)) return false;
  return isBornAgainst(character, what);
}

export function isParalysisImmune(character: Entity): boolean {
  const tolerance = character.career.tolerances.Paralysis ?? 'normal';
  const override = character.racialOverride;
  if (tolerance === 'Immune' || isAffected(character, 'freeAction')) return true;
  // The override must grant this immunity itself; for disease, any override that has not ended is
  // enough, even one still pending.
  if (override?.immuneParalysis && !override.ended) return true;
  return bornImmune(character, 'Paralysis', tolerance);
}

export function isDiseaseImmune(character: Entity | null | undefined): boolean {
  if (!character) return false;
  const tolerance = character.career.tolerances.Disease ?? 'normal';
  const override = character.racialOverride;
  if (tolerance === 'Immune' || (override && !override.ended) || character.racialOverridePending) return true;
  return bornImmune(character, 'Disease', tolerance);
}

const TOLERANCE_OF: Readonly<Record<Element, Tolerated>> = {
  fire: 'Fire',
  cold: 'Frost',
  poison: 'Poison',
  shock: 'Shock',
  magic: 'Magic',
};

const TOLERANCE_FACTORS: Readonly<Record<Tolerance, number>> = {
  normal: 1,
  Resistant: 0.5,
  Immune: 0,
  LowTolerance: 1.25,
  CriticalWeakness: 1.5,
};
/** Factor on what an element, an illness or paralysis does to a character of this class. */
export const toleranceFactor = ({ career }: Entity, what: Tolerated): number =>
  TOLERANCE_FACTORS[career.tolerances[what] ?? 'normal'];
/** Damage factor if the race resists the element. */
const RACE_FACTOR = 0.7;

/** Factor on a hostile effect: 0 for immune targets, 1 for normal ones, more for weak ones. */
export function damageFactor(target: Entity, element: Element, random: RandomSource): number {
  const what = TOLERANCE_OF[element];
  const share = toleranceFactor(target, what);
  // Returns before the roll, so an immune target uses up no random number.
  if (share === 0) return 0;
  const race = isBornAgainst(target, what) ? RACE_FACTOR : 1;
  const chance = magicResist(attributeOf(target, 'willpower')) + totalOf(target, 'resist', element);
  // A chance of 0 never saves, not even on a roll of 0. Resistant class, resisting race and a save
  // give 0.5 * 0.7 * 0.5 = 0.175.
  const saved = random() * 100 < chance ? 0.5 : 1;
  return share * race * saved;
}
