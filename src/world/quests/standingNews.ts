/** Shows in one line how a quest has changed the player's reputation with the guilds. */

import type { Entity } from '../../rules/entity';
import { reputationWith } from '../../rules/guilds/factions';
import { GUILDS, membershipIn } from '../../rules/guilds/guilds';
import { nameOf } from '../../rules/tableNames';
import { t } from '../../text/textManager';
import { signed } from '../../ui/character/characterWords';
import { hudText } from '../../ui/notify';

const standingsOf = (player: Entity) => GUILDS.map(({ faction }) => reputationWith(player, faction));

/** The player's own guilds by name, and the number of others. Null if nothing changed. */
export function standingLine(player: Entity, before: readonly number[]): string | null {
  const moved = standingsOf(player).flatMap((now, index) => {
    const by = now - before[index]!;
    return by === 0 ? [] : [{ guild: GUILDS[index]!, by, now }];
  });
  const own = moved.filter(({ guild }) => membershipIn(player, guild.key));
  const n = moved.length - own.length;
  if (own.length === 0) return n === 0 ? null : t('chapters.standing.othersOnly', { n });
  const list = own.map(({ guild, by, now }) =>
    t('chapters.standing.item', { name: nameOf('guild', guild.name), delta: signed(by), now }),
  );
  if (n > 0) list.push(t('chapters.standing.others', { n }));
  return t('chapters.standing.line', { list: list.join(', ') });
}

/** Returns a function to call before each change. All changes of one tick are shown together. */
export function watchStanding(player: () => Entity): () => void {
  let before: readonly number[] | null = null;
  const tell = () => {
    const line = before && standingLine(player(), before);
    before = null;
    if (line) hudText(line);
  };
  return () => {
    if (!before) queueMicrotask(tell);
    before ??= standingsOf(player());
  };
}
