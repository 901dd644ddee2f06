/** Hands for a ship: each brings mates, and a ship that lacks them is slow to answer. */

import { clamp } from '../../core/maths/scalar';
import type { Hull } from './hulls';

/** Sailors who come aboard with one hand. */
export const CREW_A_HAND = 6;
/** Share of her speed that a ship makes when only the player works her. */
const ALONE = 0.45;
/** Share of those aboard a boarded ship who must be down before the others yield. */
export const crewYieldShare = 0.6;
/** Gold that a sailor earns in a day. */
const WAGE = 3;

export interface CrewAsk {
  /** Sailors aboard, and those that she has room for. */
  readonly crew: number;
  readonly maxCrew: number;
  /** Hands that were taken so far. */
  readonly hands: number;
}

export type CrewAnswer =
  | { readonly ok: true; readonly full: false; readonly crew: number; readonly raise: number }
  /** She takes no crew at all, has all that she has room for, or no place for a whole hand more. */
  | { readonly ok: false; readonly full: boolean; readonly why: 'noCrew' | 'full' | 'noPlace' };

export const handsAmong = (crew: number): number => Math.floor(crew / CREW_A_HAND);

/** What comes of one more hand. */
export function takeAnotherHand({ crew, maxCrew, hands }: CrewAsk): CrewAnswer {
  if (maxCrew <= 0) return { ok: false, full: false, why: 'noCrew' };
  if (hands >= handsAmong(maxCrew)) return { ok: false, full: true, why: 'full' };
  const wanted = Math.min(maxCrew, Math.max(crew, (hands + 1) * CREW_A_HAND));
  if (handsAmong(wanted) !== hands + 1) return { ok: false, full: false, why: 'noPlace' };
  return { ok: true, full: false, crew: wanted, raise: wanted - crew };
}

/** Share of the sailors whom she needs that are aboard. */
export const manned = ({ needs }: Hull, crew: number): number =>
  needs === 0 ? 1 : clamp(crew / needs, 0, 1);

export const crewFactor = (hull: Hull, crew: number): number => ALONE + (1 - ALONE) * manned(hull, crew);

export const wagesFor = (crew: number, days: number): number => crew * WAGE * days;
