/** Ages of the family, and anniversaries. */

import { DAYS_PER_YEAR } from '../../land/weather/season';
import { GROWN_AFTER_DAYS } from './children';
import type { Family, FamilyMember } from './family';
import { lineOf } from './relations';

/** Age at which children are grown up. They reach it early; from then on everybody ages by the calendar. */
const GROWN_AGE = 18;

/** In years; null if the day of birth is not known. */
export function ageOf({ born, died }: Pick<FamilyMember, 'born' | 'died'>, day: number): number | null {
  if (born === 0) return null;
  const lived = (died ?? day) - born;
  return lived < GROWN_AFTER_DAYS
    ? Math.max(0, Math.floor((lived / GROWN_AFTER_DAYS) * GROWN_AGE))
    : GROWN_AGE + Math.floor((lived - GROWN_AFTER_DAYS) / DAYS_PER_YEAR);
}

/** Least years between parents and their children. */
const GENERATION_YEARS = 20;

/**
 * As `ageOf`, but parents stay older than their children, who grow up within a year. So people age with their children.
 */
export function ageInFamily(family: Family, member: FamilyMember, day: number): number | null {
  const own = ageOf(member, day);
  if (own === null) return null;
  const ages = family.members.map((other) => {
    const generations = lineOf(family, other.id).indexOf(member.id);
    return generations > 0 ? (ageOf(other, member.died ?? day) ?? 0) + generations * GENERATION_YEARS : 0;
  });
  return Math.max(own, ...ages);
}

/** Full years between two days. */
export const yearsSince = (since: number, day: number): number =>
  Math.max(0, Math.floor((day - since) / DAYS_PER_YEAR));

/** The years that were completed after the day `before`; null if no anniversary has passed since. */
export function anniversary(of: number, before: number, day: number): number | null {
  const years = yearsSince(of, day);
  return years > yearsSince(of, before) ? years : null;
}
