/**
 * Guild reviews. Visiting the hall triggers one when it is due: members with a bad reputation, or with less skill than
 * the guild asks of new members, get probation, and are expelled if their reputation gets worse. Those who lack the
 * reputation or the skill for their rank lose one.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Entity } from '../entity';
import { reputationWith } from './factions';
import { type GuildRow, lacksForRank, membershipIn } from './guilds';
import type { Membership } from './membership';

export const REVIEW_INTERVAL_DAYS = 28;
/** Reputation below which a member on probation is expelled. */
export const EXPULSION_REPUTATION = -20;

export type Verdict = 'probation' | 'renewed' | 'ended' | 'expelled' | 'lowered';

/** Days until a visit to the hall triggers a review; 0 if it is due. */
export const daysToReview = ({ joinedAt, reviewedAt = joinedAt }: Membership, now: number): number =>
  Math.max(0, Math.ceil(REVIEW_INTERVAL_DAYS - (now - reviewedAt) / MINUTES_PER_DAY));

/** Whether the member has less skill than the guild asks of a new one. Some join by a letter, without any. */
export const lacksSkill = (member: Entity, guild: GuildRow): boolean =>
  (lacksForRank(member, guild, 0) ?? []).some(({ what }) => what !== 'reputation');

/** Result of a review with today's values; null if nothing changes. */
export function verdictOn(member: Entity, guild: GuildRow): Verdict | null {
  const membership = membershipIn(member, guild.key);
  if (!membership) return null;
  const standing = reputationWith(member, guild.faction);
  if (membership.onProbation)
    return standing < EXPULSION_REPUTATION
      ? 'expelled'
      : standing < 0 || lacksSkill(member, guild)
        ? 'renewed'
        : 'ended';
  if (standing < 0 || lacksSkill(member, guild)) return 'probation';
  const lacks = lacksForRank(member, guild, membership.rank) ?? [];
  return membership.rank > 0 && lacks.length > 0 ? 'lowered' : null;
}

/** Holds the review if it is due. Returns its result, or null. */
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
