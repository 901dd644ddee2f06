/** Courtship, proposal and wedding: the player's questions and the answers. */

import { t } from '../../text/textManager';
import type { Bond } from './family';

export type Ask = 'court' | 'propose' | 'wedding' | 'family';

/** 0 is the most courteous, 2 the most direct. */
export function courtshipLine(ask: Ask, tone = 1): string {
  const manner = Math.max(0, Math.min(2, Math.trunc(tone) || 0));
  return ask === 'court' || ask === 'propose' ? t(`family.ask.${ask}.${manner}`) : t(`family.ask.${ask}`);
}

/** The tone that a person prefers, from 0 to 2. */
export const tasteOf = ({ seed }: { readonly seed: number }): number => Math.abs(seed) % 3;

/** Favour from which a proposal is accepted. */
export const MIN_PROPOSAL_FAVOUR = 6;
/** Days from the engagement to the wedding. */
const ENGAGEMENT_DAYS = 7;

/** How far two people who court have come. */
export const courtshipState = ({ favour }: Pick<Bond, 'favour'>): string =>
  t(`family.stands.${favour >= MIN_PROPOSAL_FAVOUR ? 3 : Math.min(2, Math.floor(favour / 2))}`);

export type Reply =
  | { readonly kind: 'cooled' | 'tomorrow' | 'warmed' | 'charmed' | 'tooSoon' | 'promised' | 'wed' }
  | { readonly kind: 'wait'; readonly days: number };

/** Applies the answer to a question between two people who are not married yet. */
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
  // A proposal that comes too early does no harm, and the player may still court on the same day.
  if (ask === 'propose' && bond.favour < MIN_PROPOSAL_FAVOUR) return { kind: 'tooSoon' };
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
  bond.wedding = day + ENGAGEMENT_DAYS;
  return { kind: 'promised' };
}
