/** Guilds: lookup, rights of ranks, notifications to members. */

import type { UnknownRecord } from '../../../src/core/loose';
import { type GuildDeed, MASTER, mayDo } from '../../../src/rules/online/guilds/guild';
import type { Arms } from '../../../src/rules/online/guilds/heraldry';
import { publish, type Query } from '../../database/database';
import { type Call, Refusal } from '../requests';

export interface Guild {
  readonly id: string;
  readonly name: string;
  readonly tag: string;
  readonly arms: Arms;
  readonly words: string;
  readonly gold: number;
  readonly grants: readonly number[];
  readonly namedAt: number;
}

/** A guild with the rank of one of its members. */
export interface OwnGuild extends Guild {
  readonly rank: number;
  readonly taken: number;
  readonly takenOn: number;
}

const DAY = 24 * 3_600_000;
export const dayOf = (now: number): number => Math.floor(now / DAY);

/** The character's guild, or null. */
export async function findGuild({ sql }: Pick<Call, 'sql'>, character: string): Promise<OwnGuild | null> {
  const [own] = await sql<OwnGuild[]>`
    select guilds.*, rank, taken, taken_on from guild_members join guilds on guilds.id = guild
    where character = ${character}`;
  return own ?? null;
}

/**
 * Like `findGuild`, but locked until the request ends. Reads after locking, so that a second request sees
 * what the first has changed, such as the number of pieces taken today.
 */
export async function lockGuild(call: Pick<Call, 'sql'>, character: string): Promise<OwnGuild | null> {
  await call.sql`
    select from guilds where id = (select guild from guild_members where character = ${character})
    for no key update`;
  return findGuild(call, character);
}

const WHY_NOT: Readonly<Partial<Record<GuildDeed, string>>> = {
  takePieces: 'guildVault',
  takeGold: 'guildTreasury',
  takeStores: 'guildStores',
};

/** Locks the caller's guild. Refuses if the caller's rank may not do this. */
export async function lockGuildFor(deed: GuildDeed, call: Call<'player'>): Promise<OwnGuild> {
  const guild = await lockGuild(call, call.character.id);
  if (!guild) throw new Refusal('noGuild');
  if (!mayDo(deed, guild.rank, guild.grants)) throw new Refusal(WHY_NOT[deed] ?? 'guildRank');
  return guild;
}

/** Pays from the treasury. Refuses if there is too little gold. */
export async function spend(
  { sql }: Pick<Call, 'sql'>,
  { id }: Pick<Guild, 'id'>,
  gold: number,
  why = 'guildTreasuryShort',
): Promise<void> {
  const [paid] = await sql`
    update guilds set gold = gold - ${gold} where id = ${id} and gold >= ${gold} returning id`;
  if (!paid) throw new Refusal(why, { cost: gold });
}

export const isAtWar = async (sql: Query, { id }: Pick<Guild, 'id'>): Promise<boolean> =>
  (await sql`select from battles where taken is null and ${id} in (attacker, defender)`).length > 0;

/** Makes relays reload the members' guild data, and notifies the members. */
export const notifyGuildChange = (sql: Query, guild: string, character = ''): Promise<void> =>
  publish(sql, { k: 'guild', guild, character });

/** Notifies all members who are online. */
export const notifyGuilds = (
  sql: Query,
  guilds: readonly string[],
  kind: string,
  args: UnknownRecord,
): Promise<void> => publish(sql, { k: 'toGuilds', guilds, frame: { t: 'notice', kind, args } });

/** Makes the highest member the new leader; of several, the one who joined first. */
export async function promoteNextLeader({ sql }: Pick<Call, 'sql'>, guild: string): Promise<void> {
  await sql`
    update guild_members set rank = ${MASTER} where character = (
      select character from guild_members where guild = ${guild} order by rank, no limit 1)`;
}
