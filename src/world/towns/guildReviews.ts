/** Tells members their guild's verdict when they enter its hall. */

import { reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn, rankTitle } from '../../rules/guilds/guilds';
import { review } from '../../rules/guilds/reviews';
import { nameOf } from '../../rules/tableNames';
import { t } from '../../text/textManager';
import { messageBox } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

/**
 * Runs on each entry and returns the function that stops it. The review comes first, and the
 * message is built from its verdict.
 */
export const holdReviews = (world: WorldRuntime): (() => void) =>
  world.controller.entered.on(({ site }) => {
    // Places that belong to no guild find no row, so no review is held there.
    const guild = GUILDS.find(({ faction }) => faction === site?.building.data.factionId);
    const verdict = guild && review(world.player, guild, world.clock.ownMinutes);
    if (!verdict) return;
    const name = nameOf('guild', guild.name);
    // Read after the review, so that the title shows any change it made. No membership counts as
    // rank 0.
    const rank = membershipIn(world.player, guild.key)?.rank ?? 0;
    const title = rankTitle(guild, rank, world.player);
    // With a reputation of 0 or more, bad standing cannot explain these two verdicts, so the text
    // speaks of skill instead.
    const isUnskilled =
      (verdict === 'probation' || verdict === 'renewed') && reputationWith(world.player, guild.faction) >= 0;
    const text =
      verdict === 'expelled'
        ? t('guild.expelled', { name })
        : t(`guild.review.${isUnskilled ? 'unskilled' : verdict}`, { title });
    void messageBox(text, { title: name });
  });
