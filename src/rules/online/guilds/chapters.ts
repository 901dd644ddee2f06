/**
 * Chapters of the classic guilds in the shared world: a guild's own review raises a member so far, and the two highest
 * ranks are chairs that each Turning gives to those with the most Merit.
 */

import { currentLanguage, t } from '../../../text/textManager';
import { GUILDS } from '../../guilds/guilds';

/** The highest rank of a review, that of a chapter's council, and that of its Master. */
export const [REVIEW_MOST, COUNCIL, HEAD] = [7, 8, 9] as const;
/** Weeks whose Merit counts, and chairs of a chapter, the Master's among them. */
export const [MERIT_WEEKS, CHAIRS] = [4, 3] as const;
/** Merit that one report may tell of. */
export const MERIT_MOST = 30;

/** Null for what is no classic guild. */
export const guildDisplayName = (guild: string): string | null =>
  GUILDS.find(({ key }) => key === guild)?.name ?? null;

const capital = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1);

/** Who keeps the highest ranks for those with Merit; null when that concerns none of them. */
export function chapterRanksNote(guilds: readonly string[]): string | null {
  const names = [...new Set(guilds)].flatMap((guild) => {
    const name = guildDisplayName(guild);
    return name === null ? [] : [t('chapters.the', { name })];
  });
  if (names.length === 0) return null;
  const list = capital(new Intl.ListFormat(currentLanguage()).format(names));
  return t('chapters.ranks', { list, n: names.length, council: COUNCIL, master: HEAD, most: REVIEW_MOST });
}
