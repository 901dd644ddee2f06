/** What strangers notice about the player. */

import type { Entity } from '../entity';
import { isFeared, legalWord, standingIn } from '../law/law';
import { hasBloodInfection } from '../magic/afflictions';
import { isTransformedLycanthrope, liveLycanthropy } from '../magic/lycanthropy';
import { liveVampirism } from '../magic/vampirism';

/** Level from which people have heard of the player. */
export const FAMOUS_LEVEL = 15;
const WOUNDED = 0.4;
/** Legal reputation below which people speak of what the player has done. */
const BAD_REPUTATION = -7;

/** Chance that somebody speaks of what they notice, though others have done so before. */
export const remarkChance = (player: Entity, region: number): number =>
  isFeared(standingIn(player, region).reputation) ? 0.7 : 0.3;

/** Text groups `talk.remark.*`, the most striking first. */
export function remarksOn(player: Entity, region: number): string[] {
  const { charges, reputation } = standingIn(player, region);
  const tried = player.standing?.graceUntil[region];
  const seen = {
    wounded: player.health < player.maxHealth * WOUNDED,
    infected: hasBloodInfection(player),
    vampire: liveVampirism(player) !== null,
    beast: liveLycanthropy(player) !== null && !isTransformedLycanthrope(player),
    escaped: charges.includes('Escape'),
    wanted: charges.length > 0,
    outlaw: legalWord(reputation) === 'outlaw',
    // People know who has been tried by a court.
    convict: charges.length === 0 && reputation < BAD_REPUTATION && tried !== undefined,
    thief: charges.length === 0 && reputation < BAD_REPUTATION && tried === undefined,
    famous: player.level >= FAMOUS_LEVEL,
  };
  return Object.entries(seen).flatMap(([what, isSeen]) => (isSeen ? what : []));
}
