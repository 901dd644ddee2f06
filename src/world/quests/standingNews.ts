/** Shows in one line how a quest has changed the player's reputation with the guilds. */

import type { Entity } from '../../rules/entity';
import { MAX_REPUTATION, reputationWith } from '../../rules/guilds/factions';
import { GUILDS, type GuildRow, membershipIn } from '../../rules/guilds/guilds';
import { nameOf } from '../../rules/tableNames';
import { listText, t } from '../../text/textManager';
import { signed } from '../../ui/character/characterWords';
import { hudText } from '../../ui/notify';

/** How the reputation with one guild has changed. Only the shared world owes anything. */
export interface StandingChange {
  /** By the quest, today. */
  readonly by: number;
  /** What was owed from earlier days and has arrived. */
  readonly paid: number;
  /** What is still owed. */
  readonly owed: number;
  /** The part of the reward that is lost, because the reputation cannot rise that far. */
  readonly lost: number;
}
/** The shared world's daily limit. */
export interface StandingLimit {
  /** Call after a quest has changed the reputation. Takes back what is too much for today. */
  limit(guild: GuildRow, before: number): StandingChange;
  /** What the following days will bring. */
  owedBy(guild: string): number;
}

const standingsOf = (player: Entity) => GUILDS.map(({ faction }) => reputationWith(player, faction));

const WITH_DEBT = { item: 'itemOwed', paid: 'paidOwed', both: 'bothOwed' } as const;

/** The new reputation with a guild, and what has changed it. */
export function standingText(player: Entity, guild: GuildRow, { by, paid, owed }: StandingChange): string {
  const what = paid === 0 ? 'item' : by === 0 ? 'paid' : 'both';
  return t(`chapters.standing.${owed > 0 ? WITH_DEBT[what] : what}`, {
    name: nameOf('guild', guild.name),
    delta: signed(by),
    now: reputationWith(player, guild.faction),
    paid,
    owed,
  });
}

/** What the player reads: the player's own guilds by name, and the number of others. Empty if nothing changed. */
export function standingLines(
  player: Entity,
  before: readonly number[],
  limits: StandingLimit | null = null,
): readonly string[] {
  const moved = standingsOf(player).flatMap((now, index) => {
    const by = now - before[index]!;
    const guild = GUILDS[index]!;
    if (by === 0) return [];
    return [{ guild, change: limits?.limit(guild, before[index]!) ?? { by, paid: 0, owed: 0, lost: 0 } }];
  });
  const own = moved.filter(({ guild }) => membershipIn(player, guild.key));
  const n = moved.length - own.length;
  if (own.length === 0) return n === 0 ? [] : [t('chapters.standing.othersOnly', { n })];
  const risen = own.filter(({ change: { by, paid } }) => by !== 0 || paid !== 0);
  const list = risen.map(({ guild, change }) => standingText(player, guild, change));
  if (n > 0) list.push(t('chapters.standing.others', { n }));
  const held = own.flatMap(({ guild, change: { by, owed, lost } }) => {
    const name = nameOf('guild', guild.name);
    return [
      ...(by === 0 && owed > 0 ? [t('chapters.standing.ceiling', { name, owed })] : []),
      ...(lost > 0 ? [t('chapters.standing.full', { name, max: MAX_REPUTATION })] : []),
    ];
  });
  return [...(list.length > 0 ? [t('chapters.standing.line', { list: listText(list) })] : []), ...held];
}

/** Returns a function to call before each change. All changes of one tick are shown together. */
export function watchStanding(player: () => Entity, limits: () => StandingLimit | null): () => void {
  let before: readonly number[] | null = null;
  const tell = () => {
    const lines = before ? standingLines(player(), before, limits()) : [];
    before = null;
    for (const line of lines) hudText(line);
  };
  return () => {
    if (!before) queueMicrotask(tell);
    before ??= standingsOf(player());
  };
}
