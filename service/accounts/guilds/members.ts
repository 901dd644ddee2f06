/** Guilds of players: founding, joining, ranks and settings. */

import { plainText } from '../../../src/core/loose';
import {
  FIRST_GRANTS,
  FOUNDER_RENOWN,
  GUILD_DEEDS,
  GUILD_RANKS,
  isGuildName,
  isGuildTag,
  LOWEST_RANK,
  MASTER,
  MAX_GRANT,
  MAX_MEMBERS,
  MAX_NAME_LENGTH,
  MAX_WORDS_LENGTH,
  MIN_NAME_LENGTH,
  maySetRank,
  OFFICER,
  PRICES,
  RENAME_INTERVAL_MS,
  ranksHoldingPower,
} from '../../../src/rules/online/guilds/guild';
import { type Arms, readArms } from '../../../src/rules/online/guilds/heraldry';
import { renownLevel } from '../../../src/rules/online/renown';
import { notify } from '../../database/database';
import { type Answers, type Call, Refusal } from '../requests';
import { nameKey, newId } from '../secrets';
import {
  findGuild,
  type Guild,
  isAtWar,
  lockGuild,
  lockGuildFor,
  notifyGuildChange,
  notifyGuilds,
  promoteNextLeader,
  spend,
} from './guild';
import { emptyHoard, ownsGoods } from './hoard';
import { guildWindowData, WISH_TTL_MS } from './news';

/** Guilds that a character may have asked at a time. */
const MAX_REQUESTS = 5;
/** Milliseconds until a repeated request or invitation notifies the other side again. */
const RENOTIFY_AFTER_MS = 20_000;

async function isAskedIn(
  { sql, now }: Pick<Call, 'sql' | 'now'>,
  guild: string,
  character: string,
): Promise<boolean> {
  const asked = await sql`
    select from guild_wishes
    where guild = ${guild} and character = ${character} and by_guild and at > ${now - WISH_TTL_MS}`;
  return asked.length > 0;
}

/** Stores a request or an invitation. Returns false if the other side was notified a moment ago. */
async function wish(
  { sql, now }: Pick<Call, 'sql' | 'now'>,
  guild: string,
  character: string,
  byGuild: boolean,
): Promise<boolean> {
  const told = await sql`
    insert into guild_wishes ${sql({ guild, character, byGuild, at: now })}
    on conflict (guild, character) do update set at = excluded.at, by_guild = excluded.by_guild
    where guild_wishes.by_guild <> excluded.by_guild or guild_wishes.at < ${now - RENOTIFY_AFTER_MS} returning guild`;
  return told.length > 0;
}

async function addMember(call: Pick<Call, 'sql'>, guild: string, character: string): Promise<void> {
  const { sql } = call;
  // Locked, so that parallel requests cannot pass the limit of members.
  await sql`select from guilds where id = ${guild} for no key update`;
  const [counted] = await sql<{ members: number; same: number; already: number }[]>`
    select count(*) filter (where guild = ${guild})::int as members,
      count(*) filter (where guild = ${guild} and account = (select account from characters where id = ${character}))::int as same,
      count(*) filter (where character = ${character})::int as already
    from guild_members join characters on id = character where guild = ${guild} or character = ${character}`;
  const { members = 0, same = 0, already = 0 } = counted ?? {};
  if (already > 0) throw new Refusal('guildAlready');
  if (same > 0) throw new Refusal('guildCharacter');
  if (members >= MAX_MEMBERS) throw new Refusal('guildFull', { max: MAX_MEMBERS });
  await sql`insert into guild_members ${sql({ character, guild, rank: LOWEST_RANK })}`;
  await sql`delete from guild_wishes where character = ${character}`;
  const [came] = await sql<{ name: string }[]>`select name from characters where id = ${character}`;
  await notifyGuilds(sql, [guild], 'guildJoined', { who: character, name: came?.name ?? '' });
  await notifyGuildChange(sql, guild, character);
}

/** Refuses to delete the last member of a guild that owns something: all of it would be lost. */
export async function refuseToLeaveHoard(call: Pick<Call, 'sql'>, character: string): Promise<void> {
  const { sql } = call;
  const guild = await lockGuild(call, character);
  if (!guild) return;
  const others = await sql`
    select from guild_members where guild = ${guild.id} and character <> ${character} limit 1`;
  if (others.length === 0 && (guild.gold > 0 || (await ownsGoods(sql, guild))))
    throw new Refusal('guildHolds', { name: guild.name });
}

/** Removes a member. The last one takes all that the guild owns, and the guild is deleted. */
export async function leaveGuild(call: Pick<Call, 'sql'>, character: string): Promise<void> {
  const { sql } = call;
  const guild = await lockGuild(call, character);
  if (!guild) return;
  await sql`delete from guild_members where character = ${character}`;
  const [next] = await sql`select from guild_members where guild = ${guild.id} limit 1`;
  if (next && guild.rank === MASTER) await promoteNextLeader(call, guild.id);
  if (!next) {
    await emptyHoard(call, guild, character);
    await sql`delete from guilds where id = ${guild.id}`;
  }
  await notifyGuildChange(sql, guild.id, character);
}

function readName(wished: string): { readonly name: string; readonly key: string } {
  const name = wished.trim();
  if (!isGuildName(name)) throw new Refusal('badGuild', { min: MIN_NAME_LENGTH, max: MAX_NAME_LENGTH });
  return { name, key: nameKey(name) };
}

function checkArms(drawn: unknown): Arms {
  const arms = readArms(drawn);
  if (!arms) throw new Refusal('badHeraldry');
  return arms;
}

/** Refuses guests, who may neither found nor join a guild. */
async function checkMayBelong(
  { sql }: Pick<Call, 'sql'>,
  character: string,
): Promise<{ readonly renown: number }> {
  const [known] = await sql<{ guest: boolean; renown: number }[]>`
    select guest, renown from characters join accounts on accounts.id = account where characters.id = ${character}`;
  if (!known || known.guest) throw new Refusal('guildsNeedAccount');
  return known;
}

/** Refusal codes about the caller, mapped to those about the invited player. */
const ABOUT_OTHERS: Readonly<Partial<Record<string, string>>> = {
  guildsNeedAccount: 'guildGuest',
  guildAlready: 'guildTaken',
  guildCharacter: 'guildTheirOther',
};

const aboutOther = <T>(work: Promise<T>): Promise<T> =>
  work.catch((error: unknown) => {
    const code = error instanceof Refusal ? ABOUT_OTHERS[error.code] : undefined;
    throw code === undefined ? error : new Refusal(code);
  });

/** Finds another member of the guild. Refuses if there is none with this id. */
async function findMember(
  { sql }: Pick<Call, 'sql'>,
  { id }: Guild,
  who: string,
): Promise<{ readonly id: string; readonly name: string; readonly rank: number }> {
  const [member] = await sql<{ id: string; name: string; rank: number }[]>`
    select id, name, rank from guild_members join characters on id = character
    where guild = ${id} and character = ${who}`;
  if (!member) throw new Refusal('noMember');
  return member;
}

export const GUILDS: Answers<
  | 'guild'
  | 'foundGuild'
  | 'askGuild'
  | 'inviteToGuild'
  | 'joinGuild'
  | 'refuseMember'
  | 'leaveGuild'
  | 'sendFromGuild'
  | 'setRank'
  | 'setGuildWords'
  | 'setGrants'
  | 'renameGuild'
  | 'setArms'
> = {
  guild: (call) => guildWindowData(call, call.character.id),

  async foundGuild(call, wish) {
    const { sql, now } = call;
    const character = call.character.id;
    const { renown } = await checkMayBelong(call, character);
    if (renownLevel(renown) < FOUNDER_RENOWN) throw new Refusal('guildRenown', { renown: FOUNDER_RENOWN });
    if (await findGuild(call, character)) throw new Refusal('guildAlready');
    const { name, key } = readName(wish.name);
    const tag = wish.tag.trim().toUpperCase();
    if (!isGuildTag(tag)) throw new Refusal('badGuild', { min: MIN_NAME_LENGTH, max: MAX_NAME_LENGTH });
    const id = newId();
    const arms = checkArms(wish.arms);
    await sql`
      insert into guilds (id, name, key, tag, arms, grants, since, named_at)
      values (${id}, ${name}, ${key}, ${tag}, ${sql.typed.json(arms)}, ${[...FIRST_GRANTS]}, ${now}, ${now})`;
    await sql`insert into guild_members ${sql({ character, guild: id, rank: MASTER })}`;
    await sql`delete from guild_wishes where character = ${character}`;
    await notifyGuildChange(sql, id, character);
    return guildWindowData(call, character);
  },

  /** Asks to join, or accepts an invitation. */
  async askGuild(call, asked) {
    const { sql, now } = call;
    const { id: character, name } = call.character;
    await checkMayBelong(call, character);
    if (await findGuild(call, character)) throw new Refusal('guildAlready');
    const [guild] = await sql<{ id: string }[]>`select id from guilds where id = ${asked.guild}`;
    if (!guild) throw new Refusal('noGuild');
    const [own] = await sql<{ wishes: number }[]>`
      select count(*)::int as wishes from guild_wishes
      where character = ${character} and not by_guild and at > ${now - WISH_TTL_MS}`;
    if ((own?.wishes ?? 0) >= MAX_REQUESTS) throw new Refusal('rate');
    if (await isAskedIn(call, guild.id, character)) {
      await addMember(call, guild.id, character);
      return guildWindowData(call, character);
    }
    const isNews = await wish(call, guild.id, character, false);
    const openers = await sql<{ character: string }[]>`
      select character from guild_members
      where ${isNews} and guild = ${guild.id} and rank in ${sql([...ranksHoldingPower(GUILD_DEEDS.invite)])}`;
    for (const { character: to } of openers) await notify(sql, to, 'guildAsked', { name });
    return guildWindowData(call, character);
  },

  /** Invites a character, or accepts one that has asked. */
  async inviteToGuild(call, { to, name: named }) {
    const { sql, now, character } = call;
    const guild = await lockGuildFor('invite', call);
    const [guest] = await sql<{ id: string; wishes: boolean }[]>`
      select id, exists (select from guild_wishes where guild = ${guild.id} and character = characters.id
        and not by_guild and at > ${now - WISH_TTL_MS}) as wishes
      from characters where ${to === '' ? sql`key = ${nameKey(named)}` : sql`id = ${to}`}`;
    if (!guest) throw new Refusal('noPlayer');
    await aboutOther(checkMayBelong(call, guest.id));
    if (guest.wishes) {
      await aboutOther(addMember(call, guild.id, guest.id));
      await notify(sql, guest.id, 'guildAccepts', { name: guild.name });
    } else {
      if (await findGuild(call, guest.id)) throw new Refusal('guildTaken');
      const args = { guild: guild.id, name: guild.name, by: character.name, inviter: character.id };
      if (await wish(call, guild.id, guest.id, true)) await notify(sql, guest.id, 'guildInvites', args);
    }
    return guildWindowData(call, character.id);
  },

  async joinGuild(call, { guild }) {
    const character = call.character.id;
    await checkMayBelong(call, character);
    if (!(await isAskedIn(call, guild, character))) throw new Refusal('noInvite');
    await addMember(call, guild, character);
    return guildWindowData(call, character);
  },

  /** Declines a character that has asked to join. */
  async refuseMember(call, { who }) {
    const guild = await lockGuildFor('invite', call);
    await call.sql`delete from guild_wishes where guild = ${guild.id} and character = ${who}`;
    return guildWindowData(call, call.character.id);
  },

  async leaveGuild(call) {
    const character = call.character.id;
    const guild = await lockGuild(call, character);
    if (!guild) throw new Refusal('noGuild');
    const others = await call.sql`
      select from guild_members where guild = ${guild.id} and character <> ${character}`;
    if (guild.rank === MASTER && others.length > 0) throw new Refusal('guildMasterLeaves');
    await leaveGuild(call, character);
    return guildWindowData(call, character);
  },

  async sendFromGuild(call, { who }) {
    const guild = await lockGuildFor('setRanks', call);
    const member = await findMember(call, guild, who);
    if (member.rank <= guild.rank) throw new Refusal('guildRank');
    await leaveGuild(call, member.id);
    await notify(call.sql, member.id, 'guildDismisses', { name: guild.name });
    return guildWindowData(call, call.character.id);
  },

  /** A Guildmaster who hands over the first rank becomes an officer. */
  async setRank(call, { who, rank }) {
    const { sql, character } = call;
    const guild = await lockGuildFor('setRanks', call);
    const member = await findMember(call, guild, who);
    const isHandedOver = rank === MASTER && guild.rank === MASTER && member.id !== character.id;
    if (!isHandedOver && !maySetRank(guild.rank, member.rank, rank)) throw new Refusal('guildRank');
    await sql`update guild_members set rank = ${rank} where character = ${member.id}`;
    if (isHandedOver) await sql`update guild_members set rank = ${OFFICER} where character = ${character.id}`;
    await notifyGuilds(sql, [guild.id], 'guildRank', { name: member.name, rank });
    await notifyGuildChange(sql, guild.id);
    return guildWindowData(call, character.id);
  },

  async setGuildWords(call, { words }) {
    const guild = await lockGuildFor('settings', call);
    await call.sql`update guilds set words = ${plainText(words, MAX_WORDS_LENGTH).trim()} where id = ${guild.id}`;
    return guildWindowData(call, call.character.id);
  },

  /** Pieces that each rank may take from the vault in a day. */
  async setGrants(call, { grants }) {
    const guild = await lockGuildFor('settings', call);
    if (grants.length !== GUILD_RANKS.length || grants.some((pieces) => pieces > MAX_GRANT))
      throw new Refusal('badVaultGrant');
    await call.sql`update guilds set grants = ${[...grants]} where id = ${guild.id}`;
    return guildWindowData(call, call.character.id);
  },

  async renameGuild(call, wish) {
    const { sql, now } = call;
    const guild = await lockGuildFor('settings', call);
    const { name, key } = readName(wish.name);
    if (name === guild.name) throw new Refusal('guildRenameSame');
    if (now - guild.namedAt < RENAME_INTERVAL_MS) throw new Refusal('guildRenameSoon');
    if (await isAtWar(sql, guild)) throw new Refusal('guildRenameSiege');
    await spend(call, guild, PRICES.name, 'guildRenameGold');
    await sql`update guilds set name = ${name}, key = ${key}, named_at = ${now} where id = ${guild.id}`;
    await notifyGuildChange(sql, guild.id);
    return guildWindowData(call, call.character.id);
  },

  async setArms(call, wish) {
    const { sql } = call;
    const guild = await lockGuildFor('settings', call);
    const arms = checkArms(wish.arms);
    if (JSON.stringify(arms) === JSON.stringify(readArms(guild.arms))) throw new Refusal('heraldrySame');
    await spend(call, guild, PRICES.arms);
    await sql`update guilds set arms = ${sql.typed.json(arms)} where id = ${guild.id}`;
    return guildWindowData(call, call.character.id);
  },
};
