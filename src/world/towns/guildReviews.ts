/** Tells members their guild's verdict when they enter its hall. */

import { GUILDS, membershipIn } from '../../rules/guilds/guilds';
import { review } from '../../rules/guilds/reviews';
import { nameOf } from '../../rules/tableNames';
import { t } from '../../text/textManager';
import { messageBox } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

export const holdReviews = (world: WorldRuntime): (() => void) =>
  world.controller.entered.on(({ site }) => {
    const guild = GUILDS.find(({ faction }) => faction === site?.building.data.factionId);
    const verdict = guild && review(world.player, guild, world.clock.ownMinutes);
    if (!verdict) return;
    const name = nameOf('guild', guild.name);
    const rank = membershipIn(world.player, guild.key)?.rank ?? 0;
    const title = nameOf('guild', guild.titles[rank] ?? '');
    const text =
      verdict === 'expelled' ? t('guild.expelled', { name }) : t(`guild.review.${verdict}`, { title });
    void messageBox(text, { title: name });
  });
