/** Crew of a ship. Each hired hand brings CREW_PER_HAND sailors; with too few, the ship is slow. */

import { clamp } from '../../core/maths/scalar';
import type { Hull } from './hulls';

/** Number of sailors per hired hand. */
export const CREW_PER_HAND = 6;
/** Fraction of the speed if the player sails alone. */
const ALONE_SPEED = 0.45;
/** Fraction of a boarded ship's crew that must be defeated before the others surrender. */
export const crewYieldShare = 0.6;
/** Gold per sailor and day. */
const DAILY_WAGE = 3;

export interface CrewAsk {
  /** Sailors aboard, and maximum. */
  readonly crew: number;
  readonly maxCrew: number;
  /** Hands hired so far. */
  readonly hands: number;
}

export type CrewAnswer =
  | { readonly ok: true; readonly full: false; readonly crew: number; readonly raise: number }
  /** The ship has no crew at all, is full, or has no room for a complete group. */
  | { readonly ok: false; readonly full: boolean; readonly why: 'noCrew' | 'full' | 'noPlace' };

export const handsAmong = (crew: number): number => Math.floor(crew / CREW_PER_HAND);

/** Result of hiring one more hand. */
export function takeAnotherHand({ crew, maxCrew, hands }: CrewAsk): CrewAnswer {
  if (maxCrew <= 0) return { ok: false, full: false, why: 'noCrew' };
  if (hands >= handsAmong(maxCrew)) return { ok: false, full: true, why: 'full' };
  const wanted = Math.min(maxCrew, Math.max(crew, (hands + 1) * CREW_PER_HAND));
  if (handsAmong(wanted) !== hands + 1) return { ok: false, full: false, why: 'noPlace' };
  return { ok: true, full: false, crew: wanted, raise: wanted - crew };
}

/** Available fraction of the needed sailors. */
export const manned = ({ needs }: Hull, crew: number): number =>
  needs === 0 ? 1 : clamp(crew / needs, 0, 1);

export const crewFactor = (hull: Hull, crew: number): number =>
  ALONE_SPEED + (1 - ALONE_SPEED) * manned(hull, crew);

export const wagesFor = (crew: number, days: number): number => crew * DAILY_WAGE * days;
