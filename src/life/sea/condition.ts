/** Damage, fire, morale and repairs of a ship. */

import { clamp } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import type { Hull } from './hulls';
import type { Temper } from './ships';

export interface Condition {
  /** Remaining strength of the hull in points. */
  hull: number;
  /** Undamaged fraction of the sails. */
  sails: number;
  /** From 0 (no fire) to 1 (everything burns). */
  fire: number;
  /** From 0 to 100. */
  morale: number;
}

export type DamageState = 'sound' | 'battered' | 'crippled' | 'wrecked';
export type Shot = 'round' | 'chain';

/** Values for the status display. */
export interface ShipStatus {
  readonly hull: number;
  readonly maxHull: number;
  readonly sail: number;
  readonly maxSail: number;
  readonly crew: number;
  readonly maxCrew: number;
  readonly wrecked: boolean;
  readonly fire: boolean;
  /** Number of items in the hold. */
  readonly stores: number;
  readonly inFight: boolean;
  readonly morale: number | null;
  readonly barrels: number;
  /** The most urgent repair. */
  readonly wants: 'buckets' | 'planks' | 'canvas' | null;
}

const NORMAL_MORALE = 60;

export const asBuilt = ({ strength }: Hull): Condition => ({
  hull: strength,
  sails: 1,
  fire: 0,
  morale: NORMAL_MORALE,
});

export const hullShare = ({ strength }: Hull, { hull }: Condition): number => hull / strength;

export function damageState(hull: Hull, condition: Condition): DamageState {
  const share = hullShare(hull, condition);
  if (share <= 0) return 'wrecked';
  return share > 0.66 ? 'sound' : share > 0.33 ? 'battered' : 'crippled';
}

/** Fire first, then leaks, then sails. */
export function wantsOf(hull: Hull, condition: Condition): ShipStatus['wants'] {
  if (condition.fire > 0) return 'buckets';
  if (hullShare(hull, condition) < MENDS.hullUpTo) return 'planks';
  return condition.sails < 0.9 ? 'canvas' : null;
}

/** Damage by one ball: hull points, fraction of the sails, and chances to kill a sailor and to start a fire. */
const HARM = {
  round: { hull: [11, 19], sails: 0.015, crew: 0.3, fire: 0.07 },
  chain: { hull: [2, 4], sails: 0.11, crew: 0.2, fire: 0 },
} as const satisfies Record<Shot, object>;
/** Morale lost by a hit, and by the death of a sailor. */
const [HIT_MORALE_LOSS, DEATH_MORALE_LOSS] = [1.2, 3];

/** Applies the hit of one ball. Returns the number of killed sailors. */
export function applyHit(condition: Condition, crew: number, shot: Shot, random: RandomSource): number {
  const harm = HARM[shot];
  const [least, most] = harm.hull;
  condition.hull = Math.max(0, condition.hull - (least + (most - least) * random()));
  condition.sails = Math.max(0, condition.sails - harm.sails * (0.5 + random()));
  if (random() < harm.fire) condition.fire = Math.max(condition.fire, 0.15);
  const killed = crew > 0 && random() < harm.crew ? 1 : 0;
  condition.morale = clamp(condition.morale - HIT_MORALE_LOSS - killed * DEATH_MORALE_LOSS, 0, 100);
  return killed;
}

/** Fire per second: growth, amount that a full crew extinguishes, and fraction of the hull that burns. */
const BURNS = { grows: 0.03, doused: 0.075, eats: 0.012 } as const;
/** Repairs at sea: seconds for all sails and for the hull, and the fraction up to which the hull can be repaired. */
const MENDS = { sails: 150, hull: 420, hullUpTo: 0.55 } as const;

/**
 * Advances fire, morale and repairs. `hands` is the available fraction of the needed crew, from 0 to 1. Returns the
 * number of planks used, with a fraction.
 */
export function advanceCondition(
  condition: Condition,
  hull: Hull,
  hands: number,
  repairs: boolean,
  seconds: number,
): number {
  if (condition.fire > 0) {
    // The player alone does half the work of a full crew.
    const doused = BURNS.doused * Math.max(0.5, hands);
    condition.fire = clamp(condition.fire + (BURNS.grows - doused) * seconds, 0, 1);
    condition.hull = Math.max(0, condition.hull - BURNS.eats * condition.fire * hull.strength * seconds);
    condition.sails = Math.max(0, condition.sails - 0.02 * condition.fire * seconds);
    return 0;
  }
  const spirits = NORMAL_MORALE - condition.morale;
  condition.morale += clamp(spirits, -0.02 * seconds, 0.05 * seconds);
  if (!repairs || condition.hull <= 0) return 0;
  const sails = Math.min(1 - condition.sails, (hands * seconds) / MENDS.sails);
  const goal = hull.strength * MENDS.hullUpTo;
  const stopped = Math.min(
    Math.max(0, goal - condition.hull),
    (hands * seconds * hull.strength) / MENDS.hull,
  );
  condition.sails += sails;
  condition.hull += stopped;
  return sails * 6 + stopped / 25;
}

/** Fraction of the speed that remains with the damage to sails and hull. */
export const speedLeft = (hull: Hull, condition: Condition): number =>
  (0.2 + 0.8 * condition.sails) * (0.6 + 0.4 * Math.min(1, hullShare(hull, condition) * 2));

/** Roll in radians and additional draught in metres of a leaking ship. */
export function listOf(hull: Hull, condition: Condition): { readonly roll: number; readonly sunk: number } {
  const leaks = 1 - Math.min(1, hullShare(hull, condition) * 1.8);
  return { roll: leaks * 0.16, sunk: leaks * Math.min(0.5, hull.draught * 0.25) };
}

/** Remaining fraction of the hull at which a crew surrenders. */
const STRIKES_AT = { bold: 0.18, wary: 0.34, steady: 0.48 } as const;

/** Whether a ship surrenders. With few sailors or low morale it does so earlier. */
export function strikesColours(hull: Hull, condition: Condition, crew: number, temper: Temper): boolean {
  const manned = hull.crew === 0 ? 1 : crew / hull.crew;
  const resolve = Math.min(hullShare(hull, condition), manned * 1.3, 0.1 + condition.morale / 60);
  return resolve <= STRIKES_AT[temper];
}

/** Branches of the text `naval.yard.grogDrunk`. */
export function spiritsOf({ morale }: Condition): 'roaring' | 'high' | 'steady' | 'low' | 'other' {
  if (morale >= 85) return 'roaring';
  return morale >= 70 ? 'high' : morale >= 45 ? 'steady' : morale >= 25 ? 'low' : 'other';
}
