/** What strangers notice about the player. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Entity } from '../entity';
import { noTimers } from '../guilds/membership';
import { isFeared, legalWord, standingIn } from '../law/law';
import { hasBloodInfection } from '../magic/afflictions';
import { isTransformedLycanthrope, liveLycanthropy } from '../magic/lycanthropy';
import { liveVampirism } from '../magic/vampirism';

/** Level from which people have heard of the player. */
export const FAMOUS_LEVEL = 15;
const WOUNDED = 0.4;
/** Legal reputation below which people speak of what the player has done. */
const BAD_REPUTATION = -7;

const THEFTS: readonly string[] = ['Theft', 'Pickpocketing', 'BreakingAndEntering'];
/** Days for which people speak of a served sentence. */
const RELEASE_TALK_DAYS = 60;

/** Chance that somebody speaks of what they notice, though others have done so before. */
export const remarkChance = (player: Entity, region: number): number =>
  isFeared(standingIn(player, region).reputation) ? 0.7 : 0.3;

/** Text groups `talk.remark.*`, the most striking first. `now` is the minute of the player's own clock. */
export function remarksOn(player: Entity, region: number, now: number): string[] {
  const { charges, reputation } = standingIn(player, region);
  const { graceUntil, released } = player.standing ?? noTimers();
  const isShady = charges.length === 0 && reputation < BAD_REPUTATION;
  const releasedAt = released[region] ?? Number.NEGATIVE_INFINITY;
  const isReleased = charges.length === 0 && now - releasedAt < RELEASE_TALK_DAYS * MINUTES_PER_DAY;
  const seen = {
    wounded: player.health < player.maxHealth * WOUNDED,
    infected: hasBloodInfection(player),
    vampire: liveVampirism(player) !== null,
    beast: liveLycanthropy(player) !== null && !isTransformedLycanthrope(player),
    escaped: charges.includes('Escape'),
    wanted: charges.length > 0,
    outlaw: legalWord(reputation) === 'outlaw',
    convict: isReleased,
    // People know who has been tried by a court.
    tried: isShady && !isReleased && graceUntil[region] !== undefined,
    thief: charges.some((crime) => THEFTS.includes(crime)) || (isShady && graceUntil[region] === undefined),
    famous: player.level >= FAMOUS_LEVEL,
  };
  return Object.entries(seen).flatMap(([what, isSeen]) => (isSeen ? what : []));
}
