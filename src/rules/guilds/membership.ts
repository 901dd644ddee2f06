/** Plain records of guild membership and of deadlines with the law. */

export interface Membership {
  /** The guild's key: MagesGuild, FightersGuild, or the name of a temple or order. */
  readonly guild: string;
  /** From 0, a new member, to 9. */
  rank: number;
  joinedAt: number;
  /** Game minute of the last review. */
  reviewedAt?: number;
  /** Game minute of the last promotion. */
  promotedAt?: number;
  /** The next review may expel the member. */
  onProbation?: true;
  /** One-time gifts that the guild has given. */
  gifts?: readonly string[];
}

/** Game minutes of deadlines, by region number. */
export interface StandingTimers {
  challengeAt: Record<string, number>;
  graceUntil: Record<string, number>;
  penance: Record<string, number>;
  pardons: Record<string, number>;
  warned: Record<string, number>;
  /** When the character last came out of a cell or the pit. */
  released: Record<string, number>;
}

export const noTimers = (): StandingTimers => ({
  challengeAt: {},
  graceUntil: {},
  penance: {},
  pardons: {},
  warned: {},
  released: {},
});
