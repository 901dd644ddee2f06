/** Renown of characters in the shared world. It grows with deeds, up to an hourly limit. */

import { intUpTo, type UnknownRecord } from '../../core/loose';

/** The counted deeds, and the most of each in one report. `hours`: rites of a breach that were broken. */
const MAX_PER_REPORT = {
  felled: 60,
  duels: 20,
  duelsWon: 20,
  gates: 1,
  hours: 1,
  raids: 1,
  serpents: 2,
} as const;
export type Deed = keyof typeof MAX_PER_REPORT;
export type Deeds = Readonly<Record<Deed, number>>;
export const NO_DEEDS: Deeds = {
  felled: 0,
  duels: 0,
  duelsWon: 0,
  gates: 0,
  hours: 0,
  raids: 0,
  serpents: 0,
};

const WORTH: Deeds = { felled: 6, duels: 5, duelsWon: 20, gates: 300, hours: 60, raids: 200, serpents: 150 };
/** The most experience in one hour. */
export const XP_PER_HOUR = 900;
/** Each level needs this much more experience than the one before. */
const XP_STEP = 120;
const HIGHEST = 100;

export const readDeeds = (raw: UnknownRecord): Deeds =>
  Object.fromEntries(
    Object.entries(MAX_PER_REPORT).map(([deed, most]) => [deed, intUpTo(raw[deed], most) ?? 0]),
  ) as Record<Deed, number>;

/** The part of the deeds that one report may have. */
export const reportOf = (deeds: Deeds): Deeds =>
  Object.fromEntries(
    Object.entries(MAX_PER_REPORT).map(([deed, most]) => [deed, Math.min(most, deeds[deed as Deed])]),
  ) as Record<Deed, number>;

export const xpOf = (deeds: Deeds): number =>
  Object.entries(WORTH).reduce((sum, [deed, worth]) => sum + deeds[deed as Deed] * worth, 0);

/** Experience at which a level begins; level 1 begins at 0. */
const beginOf = (level: number): number => (XP_STEP * level * (level - 1)) / 2;

export const renownLevel = (xp: number): number => {
  const level = Math.floor((1 + Math.sqrt(1 + (8 * Math.max(0, xp)) / XP_STEP)) / 2);
  return Math.min(HIGHEST, Math.max(1, level));
};

/** Percent of the way to the next level. */
export function renownProgress(xp: number): number {
  const level = renownLevel(xp);
  const [from, to] = [beginOf(level), beginOf(level + 1)];
  return Math.min(100, Math.floor((100 * (xp - from)) / (to - from)));
}
