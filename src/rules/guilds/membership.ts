/** What a character is to guilds and to the law, as plain records. */

export interface Membership {
  /** The guild's key: MagesGuild, FightersGuild, a temple's or an order's name. */
  readonly guild: string;
  /** 0 for a newcomer, up to 9. */
  rank: number;
  joinedAt: number;
  /** When the guild last looked at its member. */
  reviewedAt?: number;
  /** It is not pleased, and will look again. */
  onProbation?: true;
  /** What the guild has given already, and gives once. */
  gifts?: readonly string[];
}

/** Game minutes of matters that hang over a character, each by the key of what it is about. */
export interface StandingTimers {
  challengeAt: Record<string, number>;
  graceUntil: Record<string, number>;
  penance: Record<string, number>;
  pardons: Record<string, number>;
  warned: Record<string, number>;
}

export const noTimers = (): StandingTimers => ({
  challengeAt: {},
  graceUntil: {},
  penance: {},
  pardons: {},
  warned: {},
});
