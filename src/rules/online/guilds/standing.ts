/**
 * The pace at which quests raise a character's reputation with a classic guild in the shared world. What is more than a
 * real day allows is owed, and paid on the following days.
 */

import { MAX_REPUTATION } from '../../guilds/factions';

/** The most that quests raise it with one guild on one real day: about three quests. */
export const DAILY_STANDING = 15;

export interface StandingPace {
  /** The real day, counted from 1970, on which `raised` was earned. */
  readonly day: number;
  readonly raised: number;
  /** To be paid on later days. */
  readonly owed: number;
}

export const NOT_RAISED: StandingPace = { day: 0, raised: 0, owed: 0 };

const DAY_MS = 24 * 3_600_000;
/** A real day begins at midnight UTC. */
export const realDayOf = (now: number): number => Math.floor(now / DAY_MS);

/**
 * Pays what is owed, as far as today allows. Deeds may have raised the `standing` meanwhile: what no longer fits below the
 * highest value is no longer owed.
 */
export function payStanding(
  pace: StandingPace,
  standing: number,
  day: number,
): { readonly pace: StandingPace; readonly paid: number } {
  const raised = pace.day === day ? pace.raised : 0;
  const owed = Math.min(pace.owed, Math.max(0, MAX_REPUTATION - standing));
  const paid = Math.min(owed, DAILY_STANDING - raised);
  return { pace: { day, raised: raised + paid, owed: owed - paid }, paid };
}

export interface RaisedStanding {
  readonly pace: StandingPace;
  /** What of the reward counts today. */
  readonly now: number;
  /** What can never be paid, because the reputation with what is owed has reached the highest value. */
  readonly lost: number;
}

/** A reward of `by` for a character whose reputation is `standing`. Pay what is owed first. */
export function raiseStanding(pace: StandingPace, standing: number, by: number): RaisedStanding {
  const now = Math.min(by, DAILY_STANDING - pace.raised, MAX_REPUTATION - standing);
  const room = Math.max(0, MAX_REPUTATION - standing - now - pace.owed);
  const owed = Math.min(by - now, room);
  return {
    pace: { ...pace, raised: pace.raised + now, owed: pace.owed + owed },
    now,
    lost: by - now - owed,
  };
}
