/** Hands for a ship: each brings mates, and a ship that lacks them is slow to answer. */

import type { Hull } from './hulls';

/** Sailors who come aboard with one hand. */
export const CREW_A_HAND = 6;
/** Share of her speed that a ship makes when only the player works her. */
const ALONE = 0.45;

export type CrewAnswer =
  | { readonly ok: true; readonly crew: number; readonly raise: number }
  /** She takes no crew at all, has all that she has room for, or no place for a whole hand more. */
  | { readonly ok: false; readonly why: 'noCrew' | 'full' | 'noPlace' };

const handsAmong = (crew: number): number => Math.floor(crew / CREW_A_HAND);

/** What comes of one more hand, for a ship with so many hands and so many aboard. */
export function takeAnotherHand(maxCrew: number, hands: number, crew: number): CrewAnswer {
  if (maxCrew <= 0) return { ok: false, why: 'noCrew' };
  if (hands >= handsAmong(maxCrew)) return { ok: false, why: 'full' };
  const wanted = Math.min(maxCrew, Math.max(crew, (hands + 1) * CREW_A_HAND));
  if (handsAmong(wanted) !== hands + 1) return { ok: false, why: 'noPlace' };
  return { ok: true, crew: wanted, raise: wanted - crew };
}

export const crewFactor = ({ crew: most }: Hull, crew: number): number =>
  most === 0 ? 1 : ALONE + (1 - ALONE) * Math.min(1, crew / most);
