/** Renown: what a character of the shared world is known for. It grows by deeds, and by no more than an hour allows. */

import { intUpTo, type UnknownRecord } from '../../core/loose';

/** What is counted, and for how much of it one report may speak. */
const MOST_TOLD = { felled: 60, duels: 20, duelsWon: 20, gates: 1, raids: 1, serpents: 2 } as const;
export type Deed = keyof typeof MOST_TOLD;
export type Deeds = Readonly<Record<Deed, number>>;
export const NO_DEEDS: Deeds = { felled: 0, duels: 0, duelsWon: 0, gates: 0, raids: 0, serpents: 0 };

const WORTH: Deeds = { felled: 6, duels: 5, duelsWon: 20, gates: 300, raids: 200, serpents: 150 };
/** Experience that one hour allows. */
export const HOURLY = 900;
/** Each level takes so much more than the one before it. */
const STEP = 120;
const HIGHEST = 100;

export const readDeeds = (raw: UnknownRecord): Deeds =>
  Object.fromEntries(
    Object.entries(MOST_TOLD).map(([deed, most]) => [deed, intUpTo(raw[deed], most) ?? 0]),
  ) as Record<Deed, number>;

/** As much of it as one report may tell. */
export const reportOf = (deeds: Deeds): Deeds =>
  Object.fromEntries(
    Object.entries(MOST_TOLD).map(([deed, most]) => [deed, Math.min(most, deeds[deed as Deed])]),
  ) as Record<Deed, number>;

export const xpOf = (deeds: Deeds): number =>
  Object.entries(WORTH).reduce((sum, [deed, worth]) => sum + deeds[deed as Deed] * worth, 0);

/** Experience at which a level begins; one is of level 1 from the start. */
const beginOf = (level: number): number => (STEP * level * (level - 1)) / 2;

export const renownLevel = (xp: number): number => {
  const level = Math.floor((1 + Math.sqrt(1 + (8 * Math.max(0, xp)) / STEP)) / 2);
  return Math.min(HIGHEST, Math.max(1, level));
};

/** Percent of the way to the next level. */
export function renownProgress(xp: number): number {
  const level = renownLevel(xp);
  const [from, to] = [beginOf(level), beginOf(level + 1)];
  return Math.min(100, Math.floor((100 * (xp - from)) / (to - from)));
}
