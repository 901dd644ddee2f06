/** A term in the arena's pit: days that no bout shortens, a call to the sand each noon, and wins that set one free. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { amount, count, flag, moment } from '../../core/schema';
import type { Entity } from '../entity';
import { unequipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { savedItems } from '../items/readItem';
import { lendPitClothes, takeBackLent } from './lentGear';

const NOON = 12 * 60;
/** Game minutes in which one has to be on the sand. */
export const CALL_LASTS = 60;
/** Days that are added for not coming, and wins that a term asks for. */
export const PENALTY_DAYS = 2;
const DAYS_A_WIN = 3;

export interface PitTerm {
  /** Game minute of the sentence. */
  since: number;
  days: number;
  wins: number;
  need: number;
  /** Day of the term whose call was answered, or was paid for. */
  calledOn: number;
  /** The region whose court has spoken. */
  readonly region: number;
  /** Gone before it was over: the court still has what it holds. */
  fled: boolean;
  /** What the court holds. */
  held: ItemRecord[];
}

const whole = (minutes: number) => Math.floor(minutes / MINUTES_PER_DAY);

/** 1 on the day of the sentence. */
export const dayOfTerm = ({ since }: PitTerm, now: number): number => whole(now) - whole(since) + 1;

export const isServed = (term: PitTerm, now: number): boolean => dayOfTerm(term, now) > term.days;

/** The court keeps everything that one has; the house lends a shirt. Gold stays: it buys nothing here. */
export function beginTerm(character: Entity, days: number, now: number, region = -1): PitTerm {
  const held = [...character.items];
  for (const item of held) unequipItem(character, item);
  character.items = [];
  lendPitClothes(character);
  const need = Math.max(1, Math.ceil(days / DAYS_A_WIN));
  // Nobody has missed a call that came before the sentence.
  const calledOn = now % MINUTES_PER_DAY > NOON ? 1 : 0;
  return { since: now, days, wins: 0, need, calledOn, region, fled: false, held };
}

/** Gives everything back; answers whether the house calls one free. */
export function endTerm(character: Entity, term: PitTerm): boolean {
  takeBackLent(character, 'all');
  character.items.push(...term.held);
  return term.wins >= term.need;
}

/** Minutes left to be on the sand today; null while nobody calls. */
export function callLeft(term: PitTerm, now: number): number | null {
  const day = dayOfTerm(term, now);
  const since = (now % MINUTES_PER_DAY) - NOON;
  return day > term.calledOn && since >= 0 && since < CALL_LASTS ? CALL_LASTS - since : null;
}

/** Minutes until the next call begins, 0 while one is to be answered; null when the term is over before. */
export function untilCall(term: PitTerm, now: number): number | null {
  if (callLeft(term, now) !== null) return 0;
  const next = whole(now - NOON) + 1;
  const noon = next * MINUTES_PER_DAY + NOON;
  return isServed(term, noon) ? null : noon - now;
}

/** Whether a call has gone by unanswered; the term grows for it. */
export function missCall(term: PitTerm, now: number): boolean {
  const day = dayOfTerm(term, now);
  if (day <= term.calledOn || (now % MINUTES_PER_DAY) - NOON < CALL_LASTS) return false;
  term.calledOn = day;
  term.days += PENALTY_DAYS;
  return true;
}

export const SAVED_TERM = v.object({
  since: moment('minutes'),
  days: amount(10_000),
  wins: v.optional(count(1000), 0),
  need: v.optional(count(1000), 1),
  calledOn: v.optional(v.number(), 0),
  region: v.optional(v.number(), -1),
  fled: flag(),
  held: savedItems(2000),
});
