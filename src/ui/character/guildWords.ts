/** Texts about a guild's requirements for membership and ranks. */

import type { Entity } from '../../rules/entity';
import { reputationWith } from '../../rules/guilds/factions';
import {
  daysToPromotion,
  type GuildRow,
  lacksForRank,
  membershipIn,
  rankTitle,
  skillsForRank,
} from '../../rules/guilds/guilds';
import type { Membership } from '../../rules/guilds/membership';
import {
  daysToReview,
  EXPULSION_REPUTATION,
  lacksSkill,
  REVIEW_INTERVAL_DAYS,
  verdictOn,
} from '../../rules/guilds/reviews';
import { sentences } from '../../text/compose';
import { t } from '../words';
import { skillName, skillNames } from './characterWords';

/** What a character lacks for a rank; empty if they qualify. `owed`: reputation that the following days will bring. */
export function missingForRank(character: Entity, guild: GuildRow, rank: number, owed = 0): string {
  // No result from `lacksForRank` is treated like an empty list.
  const lacks = lacksForRank(character, guild, rank) ?? [];
  // One sentence per lack. `reputation` and `more` have their own texts; any other kind is a skill
  // that must be high, with the best skill and its value named if there is one.
  const words = lacks.map(({ what, need, have, skill }) => {
    if (what === 'reputation')
      return owed > 0
        ? t('guild.rankNeeds.reputationOwed', { have, need, owed })
        : t('guild.rankNeeds.reputation', { have, need });
    if (what === 'more') return t('guild.rankNeeds.second', { bar: need });
    return skill
      ? t('guild.rankNeeds.highBest', { bar: need, skill: skillName(skill), value: have })
      : t('guild.rankNeeds.high', { bar: need });
  });
  // The guild's skills and the hint about errands are each added once, after the lacks. One lack
  // of reputation and one of `more` thus make four sentences.
  if (lacks.some(({ what }) => what !== 'reputation'))
    words.push(t('guild.rankNeeds.skills', { skills: skillNames(guild.skills) }));
  if (lacks.some(({ what }) => what === 'reputation')) words.push(t('serve.errandsCount'));
  return sentences(...words);
}

/** What a member reads who qualifies for the next rank. */
export function earnedWords(membership: Membership, now: number): string {
  // Being qualified may not be enough: while days remain, the text tells how long the promotion
  // still takes.
  const days = daysToPromotion(membership, now);
  return days > 0 ? sentences(t('guild.rankNeeds.paced', { days })) : t('guild.rankNeeds.earned');
}

/** The result of the next review as things are today; null if the rank will not change. */
export function reviewWords(member: Entity, guild: GuildRow, now: number): string | null {
  // Handles the verdicts from the gravest down, each branch returning, so the texts at the end are
  // only reached by a verdict that is none of `ended`, `probation` and `lowered`.
  const membership = membershipIn(member, guild.key);
  const verdict = verdictOn(member, guild);
  if (!membership || !verdict) return null;
  const days = daysToReview(membership, now);
  if (verdict === 'ended') return t('guild.probation.ends');
  const isUnskilled = lacksSkill(member, guild);
  const standing = reputationWith(member, guild.faction);
  // A negative standing is named as the cause even if skills are lacking too.
  if (verdict === 'probation')
    return t(standing < 0 ? 'guild.probation.comingRep' : 'guild.probation.comingSkills', { days });
  if (verdict === 'lowered') {
    // Titles of the rank below and the present one: a member of rank 3 gets those of 2 and 3.
    const [title, current] = [membership.rank - 1, membership.rank].map((rank) =>
      rankTitle(guild, rank, member),
    );
    // Checks the rank already held, not the next one. Only a lack of reputation has a figure to
    // name; otherwise the shorter text is used.
    const lack = lacksForRank(member, guild, membership.rank)?.find(({ what }) => what === 'reputation');
    return lack
      ? t('guild.rankNeeds.fallsRep', { days, title: title!, current: current!, need: lack.need })
      : t('guild.rankNeeds.falls', { days, title: title! });
  }
  const terms = { expel: EXPULSION_REPUTATION, renew: REVIEW_INTERVAL_DAYS };
  if (isUnskilled) {
    // The two skill bars of the lowest rank, or zeros if there are none.
    const [high, low] = skillsForRank(0) ?? [0, 0];
    return t('guild.probation.skills', { days, ...terms, high, low });
  }
  // On the day itself the text leaves out the number of days.
  return days === 0 ? t('guild.probation.due', terms) : t('guild.probation.in', { days, ...terms });
}
