/** What strangers notice about the player. */

import type { Entity } from '../entity';
import { standingIn } from '../law/law';
import { isTransformedLycanthrope, liveLycanthropy } from '../magic/lycanthropy';
import { liveVampirism } from '../magic/vampirism';

/** Level from which people have heard of the player. */
const FAMOUS_LEVEL = 15;
const WOUNDED = 0.4;

/** Text groups `talk.remark.*`, the most striking first. */
export function remarksOn(player: Entity, region: number): string[] {
  const seen = {
    wounded: player.health < player.maxHealth * WOUNDED,
    vampire: liveVampirism(player) !== null,
    beast: liveLycanthropy(player) !== null && !isTransformedLycanthrope(player),
    wanted: standingIn(player, region).charges.length > 0,
    famous: player.level >= FAMOUS_LEVEL,
  };
  return Object.entries(seen).flatMap(([what, isSeen]) => (isSeen ? what : []));
}
