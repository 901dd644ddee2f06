/** Courting somebody, asking for their hand and setting the day: what one says, and how it is taken. */

import { t } from '../../text/textManager';
import type { Bond } from './family';

export type Ask = 'court' | 'propose' | 'wedding' | 'family';

/** 0 is the most courteous, 2 the most direct. */
export function courtshipLine(ask: Ask, tone = 1): string {
  const manner = Math.max(0, Math.min(2, Math.trunc(tone) || 0));
  return ask === 'court' || ask === 'propose' ? t(`family.ask.${ask}.${manner}`) : t(`family.ask.${ask}`);
}

/** How somebody is spoken to as they like it. */
export const tasteOf = ({ seed }: { readonly seed: number }): number => Math.abs(seed) % 3;

const HAND_GIVEN_AT = 6;
/** Days from the promise to the wedding. */
const ENGAGED = 7;

export type Reply =
  | { readonly kind: 'cooled' | 'tomorrow' | 'warmed' | 'charmed' | 'tooSoon' | 'promised' | 'wed' }
  | { readonly kind: 'wait'; readonly days: number };

/** What an ask changes between two people who are not wed yet. */
export function answerAsk(
  bond: Bond,
  ask: Exclude<Ask, 'family'>,
  tone: number,
  taste: number,
  day: number,
): Reply {
  if (ask === 'wedding') {
    const left = (bond.wedding ?? day) - day;
    if (left > 0) return { kind: 'wait', days: left };
    bond.stage = 'wed';
    bond.wedding = day;
    return { kind: 'wed' };
  }
  if (bond.asked >= day) return { kind: 'tomorrow' };
  // Whoever asks for a hand too early has lost nothing, and may still court them today.
  if (ask === 'propose' && bond.favour < HAND_GIVEN_AT) return { kind: 'tooSoon' };
  bond.asked = day;
  const off = Math.abs(tone - taste);
  if (off === 2) {
    bond.favour = Math.max(0, bond.favour - 1);
    return { kind: 'cooled' };
  }
  if (ask === 'court') {
    bond.favour += off === 0 ? 2 : 1;
    return { kind: off === 0 ? 'charmed' : 'warmed' };
  }
  bond.stage = 'betrothed';
  bond.wedding = day + ENGAGED;
  return { kind: 'promised' };
}
