/** Data of the guild window: members see their guild, others a list of guilds. */

import type { UnknownRecord } from '../../../src/core/loose';
import { mayDo } from '../../../src/rules/online/guilds/guild';
import type { Call } from '../requests';
import { dayOf, findGuild, type OwnGuild } from './guild';

/** Milliseconds that a request or an invitation is valid. */
export const WISH_TTL_MS = 7 * 24 * 3_600_000;
/** Guilds in the list. */
const LIST_ROWS = 40;

export async function guildWindowData(call: Pick<Call, 'sql' | 'now'>, character: string) {
  const { sql, now } = call;
  const own = await findGuild(call, character);
  const [earned] = await sql<{ renown: number }[]>`select renown from characters where id = ${character}`;
  const renown = earned?.renown ?? 0;
  if (own) return { guild: await detailsOf(call, own, character), invitations: [], guilds: [], renown };
  const invitations = await sql`
    select id, name, tag, arms from guild_wishes join guilds on id = guild
    where character = ${character} and by_guild and at > ${now - WISH_TTL_MS} order by at`;
  const guilds = await sql`
    select guilds.id, name, tag, arms, words, (select count(*)::int from guild_members where guild = guilds.id) as members,
      exists (select from guild_wishes where guild = guilds.id and character = ${character}
        and not by_guild and at > ${now - WISH_TTL_MS}) as asked
    from guilds order by members desc, since limit ${LIST_ROWS}`;
  return { guild: null, invitations: [...invitations], guilds: [...guilds], renown };
}

async function detailsOf(
  call: Pick<Call, 'sql' | 'now'>,
  own: OwnGuild,
  character: string,
): Promise<UnknownRecord> {
  const { sql, now } = call;
  const { id, name, tag, arms, words, gold, grants, rank } = own;
  const members = await sql`
    select id, name, level, rank, saved_at as seen_at from guild_members join characters on id = character
    where guild = ${id} order by rank, no`;
  const wishes = await sql`
    select id, name, level from guild_wishes join characters on id = character
    where guild = ${id} and not by_guild and at > ${now - WISH_TTL_MS} order by at`;
  const [charter] = await sql<{ seat: number }[]>`select seat from charters where guild = ${id}`;
  const left = Math.max(0, (grants[rank] ?? 0) - (own.takenOn === dayOf(now) ? own.taken : 0));
  return {
    ...{ id, name, tag, arms, words, gold, grants, rank, left, seat: charter?.seat ?? null },
    members: [...members],
    wishes: mayDo('invite', rank, grants) ? [...wishes] : [],
    ...(await hoardOf(call, id, character)),
  };
}

async function hoardOf({ sql }: Pick<Call, 'sql'>, guild: string, character: string): Promise<UnknownRecord> {
  const pieces = await sql`select id, item, giver from guild_pieces where guild = ${guild} order by no`;
  const materials = await sql`
    select material, sum(count)::int as count, coalesce(sum(count) filter (where giver = ${character}), 0)::int as own
    from guild_materials where guild = ${guild} and count > 0 group by material order by material`;
  return { pieces: [...pieces], materials: [...materials] };
}
