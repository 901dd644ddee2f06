/**
 * Chapters of the classic guilds in the shared world. A guild's own review promotes members only up to a certain
 * rank. The two highest ranks are chairs, which go to the members with the most Merit each week.
 */

import { capitalised, t, translate } from '../../../text/textManager';
import { GUILDS, guildNameKey } from '../../guilds/guilds';

/** The highest rank of a review, the rank of a chapter's council, and that of its Master. */
export const [MAX_REVIEW_RANK, COUNCIL, HEAD] = [7, 8, 9] as const;
/** Number of weeks whose Merit counts, and of chairs in a chapter, the Master's included. */
export const [MERIT_WEEKS, CHAIRS] = [4, 3] as const;
/** Real days in the guild, and the age of the account in days, before a member can have a chair. */
export const [CHAIR_MEMBER_DAYS, CHAIR_ACCOUNT_DAYS] = [7, 14] as const;
/** The most Merit in one report. */
export const MAX_MERIT = 30;
/** The most Merit with one guild in an hour: some quests for it. */
export const MERIT_HOURLY = 60;

/** Null if it is not a classic guild. */
export function guildDisplayName(guild: string): string | null {
  const row = GUILDS.find(({ key }) => key === guild);
  return row ? translate(guildNameKey(row), row.name) : null;
}

/** A note that the highest ranks of these guilds need Merit; null if there is no classic guild among them. */
export function chapterRanksNote(guilds: readonly string[]): string | null {
  const names = [...new Set(guilds)].flatMap((guild) => {
    const name = guildDisplayName(guild);
    return name === null ? [] : [t('chapters.the', { name })];
  });
  if (names.length === 0) return null;
  return capitalised(
    t('chapters.ranks', {
      list: names,
      n: names.length,
      council: COUNCIL,
      master: HEAD,
      most: MAX_REVIEW_RANK,
    }),
  );
}
