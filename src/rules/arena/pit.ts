/**
 * A sentence in the arena's pit: a number of days that no win shortens, a call to fight each noon, and a
 * number of wins that restores freedom.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { amount, count, flag, moment } from '../../core/schema';
import type { Entity } from '../entity';
import { restoreEquipment } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { savedItems } from '../items/readItem';
import { lendPitClothes, takeBackLent } from './lentGear';

const NOON = 12 * 60;
/** Game minutes after noon in which the prisoner can answer the call. */
export const CALL_MINUTES = 60;
/** Days that a missed call adds, and days of a sentence for each win that it demands. */
export const PENALTY_DAYS = 2;
const DAYS_PER_WIN = 3;
/** Interval in days at which nobody is called. The other days are enough for the wins that a sentence demands. */
const DAY_OFF = 4;

export interface PitTerm {
  /** Game minute of the sentence. */
  since: number;
  days: number;
  wins: number;
  need: number;
  /** Last day of the term whose call was answered or missed. */
  calledOn: number;
  /** A bout has begun and not ended. A game that was saved in the middle of it begins it again. */
  fights: boolean;
  /** Region of the court. */
  readonly region: number;
  /** The prisoner escaped before the end: the court keeps the items. */
  fled: boolean;
  /** Items that the court has taken. */
  held: ItemRecord[];
}

const dayNumber = (minutes: number) => Math.floor(minutes / MINUTES_PER_DAY);

/** Starts at 1 on the day of the sentence. */
export const dayOfTerm = ({ since }: PitTerm, now: number): number => dayNumber(now) - dayNumber(since) + 1;

/** Days of the sentence that remain, today included. */
export const daysLeft = (term: PitTerm, now: number): number =>
  Math.max(0, term.days - dayOfTerm(term, now) + 1);

export const isServed = (term: PitTerm, now: number): boolean => dayOfTerm(term, now) > term.days;

/**
 * Takes all items away and lends prison clothes. The character keeps the gold, which buys nothing here, and horse and
 * wagon, which wait outside.
 */
export function beginTerm(character: Entity, days: number, now: number, region = -1): PitTerm {
  const isOutside = ({ group }: ItemRecord) => group === 'Transportation';
  // The items remember where they were worn.
  const held = character.items.filter((item) => !isOutside(item));
  character.items = character.items.filter(isOutside);
  restoreEquipment(character);
  lendPitClothes(character);
  const need = Math.max(1, Math.ceil(days / DAYS_PER_WIN));
  // A call before the sentence does not count as missed.
  const calledOn = now % MINUTES_PER_DAY > NOON ? 1 : 0;
  return { since: now, days, wins: 0, need, calledOn, fights: false, region, fled: false, held };
}

/** Returns all items, and puts on what was worn. True if the character has won enough bouts to go free. */
export function endTerm(character: Entity, term: PitTerm): boolean {
  takeBackLent(character, 'all');
  character.items.push(...term.held);
  restoreEquipment(character);
  return term.wins >= term.need;
}

/** Whether nobody is called to fight on this day of the sentence. */
export const isDayOff = (day: number): boolean => day % DAY_OFF === 0;

/** Minutes left to answer today's call; null while there is none. */
export function callMinutesLeft(term: PitTerm, now: number): number | null {
  const day = dayOfTerm(term, now);
  const since = (now % MINUTES_PER_DAY) - NOON;
  return day > term.calledOn && !isDayOff(day) && since >= 0 && since < CALL_MINUTES
    ? CALL_MINUTES - since
    : null;
}

/** Minutes until the next call begins, 0 during a call; null if the sentence ends first. */
export function minutesUntilCall(term: PitTerm, now: number): number | null {
  if (callMinutesLeft(term, now) !== null) return 0;
  let noon = (dayNumber(now - NOON) + 1) * MINUTES_PER_DAY + NOON;
  if (isDayOff(dayOfTerm(term, noon))) noon += MINUTES_PER_DAY;
  return isServed(term, noon) ? null : noon - now;
}

/**
 * Today's call was over before the prisoner came: nobody could answer it. A save that moves to another world has another
 * hour there, and may be on another day of the sentence.
 */
export function skipPastCall(term: PitTerm, now: number): void {
  const day = dayOfTerm(term, now);
  const isOver = (now % MINUTES_PER_DAY) - NOON >= CALL_MINUTES;
  term.calledOn = isOver ? day : Math.min(term.calledOn, day);
}

/** If today's call was missed, extends the sentence and returns true. */
export function countMissedCall(term: PitTerm, now: number): boolean {
  const day = dayOfTerm(term, now);
  if (day <= term.calledOn || isDayOff(day) || (now % MINUTES_PER_DAY) - NOON < CALL_MINUTES) return false;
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
  fights: flag(),
  region: v.optional(v.number(), -1),
  fled: flag(),
  held: savedItems(2000),
});
