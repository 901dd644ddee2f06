/**
 * Guilds look at their members now and then, as they come to the hall: whoever has fallen out of favour is on probation
 * and has to go if that gets worse, and whoever no longer has the name for their rank sinks by one.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Entity } from '../entity';
import { reputationWith } from './factions';
import { type GuildRow, lacksForRank, membershipIn } from './guilds';
import type { Membership } from './membership';

/** Days between two reviews. */
export const REVIEWED_EVERY = 28;
/** What the guild may think of somebody on probation without sending them away. */
export const EXPELS_BELOW = -20;

export type Verdict = 'probation' | 'renewed' | 'ended' | 'expelled' | 'lowered';

/** Days until the next visit to the hall is a review; 0 when it is one already. */
export const daysToReview = ({ joinedAt, reviewedAt = joinedAt }: Membership, now: number): number =>
  Math.max(0, Math.ceil(REVIEWED_EVERY - (now - reviewedAt) / MINUTES_PER_DAY));

/** What a review would come to as one stands today; null when all stays as it is. */
export function verdictOn(member: Entity, guild: GuildRow): Verdict | null {
  const membership = membershipIn(member, guild.key);
  if (!membership) return null;
  const standing = reputationWith(member, guild.faction);
  if (membership.onProbation)
    return standing < EXPELS_BELOW ? 'expelled' : standing < 0 ? 'renewed' : 'ended';
  if (standing < 0) return 'probation';
  const lacks = lacksForRank(member, guild, membership.rank) ?? [];
  return membership.rank > 0 && lacks.some(({ what }) => what === 'reputation') ? 'lowered' : null;
}

/** Holds the review that is due; answers what came of it, or null. */
export function review(member: Entity, guild: GuildRow, now: number): Verdict | null {
  const membership = membershipIn(member, guild.key);
  if (!membership || daysToReview(membership, now) > 0) return null;
  const verdict = verdictOn(member, guild);
  membership.reviewedAt = now;
  if (verdict === 'probation') membership.onProbation = true;
  else if (verdict === 'ended') delete membership.onProbation;
  else if (verdict === 'lowered') membership.rank -= 1;
  else if (verdict === 'expelled') member.guilds = member.guilds?.filter((one) => one !== membership) ?? [];
  return verdict;
}
