/** Guilds of players: founding one, finding one, and who stands where in it. */

import { type Loose, plainText, textOf, wholeUpTo } from '../../../src/core/loose';
import {
  FIRST_GRANTS,
  FOUNDER_RENOWN,
  GRANTS_MOST,
  GUILD_DEEDS,
  GUILD_RANKS,
  isGuildName,
  isGuildTag,
  LOWEST_RANK,
  MASTER,
  MEMBERS_MOST,
  maySetRank,
  NAME_LEAST,
  NAME_MOST,
  NAMED_FOR,
  OFFICER,
  PRICES,
  ranksHoldingPower,
  WORDS_MOST,
} from '../../../src/rules/online/guilds/guild';
import { readArms } from '../../../src/rules/online/guilds/heraldry';
import { renownLevel } from '../../../src/rules/online/renown';
import { notify } from '../../database/database';
import { type Call, characterOf, type Handlers, played, Refusal } from '../requests';
import { nameKey, newId } from '../secrets';
import { acting, crownNext, type Guild, guildOf, isAtWar, spend, tellOfGuild } from './guild';
import { emptyHoard } from './hoard';
import { newsOf, STANDS } from './news';

/** Guilds that one can ask at a time. */
const MOST_WISHES = 5;
/** Milliseconds between two questions to the same one that they are told of. */
const AGAIN_AFTER = 20_000;

async function isAskedIn({ sql, now }: Call, guild: string, character: string): Promise<boolean> {
  const asked = await sql`
    select from guild_wishes
    where guild = ${guild} and character = ${character} and by_guild and at > ${now - STANDS}`;
  return asked.length > 0;
}

/** One asks the other; false when that is nothing new: nobody is told of it again and again. */
async function wish(
  { sql, now }: Call,
  guild: string,
  character: string,
  byGuild: boolean,
): Promise<boolean> {
  const told = await sql`
    insert into guild_wishes ${sql({ guild, character, byGuild, at: now })}
    on conflict (guild, character) do update set at = excluded.at, by_guild = excluded.by_guild
    where guild_wishes.by_guild <> excluded.by_guild or guild_wishes.at < ${now - AGAIN_AFTER} returning guild`;
  return told.length > 0;
}

/** Takes somebody in, whoever has asked whom. */
async function takeIn(call: Call, guild: string, character: string): Promise<void> {
  const { sql } = call;
  // Two who come at once must not both be the last one.
  await sql`select from guilds where id = ${guild} for no key update`;
  const [counted] = await sql<{ members: number; same: number; already: number }[]>`
    select count(*) filter (where guild = ${guild})::int as members,
      count(*) filter (where guild = ${guild} and account = (select account from characters where id = ${character}))::int as same,
      count(*) filter (where character = ${character})::int as already
    from guild_members join characters on id = character where guild = ${guild} or character = ${character}`;
  const { members = 0, same = 0, already = 0 } = counted ?? {};
  if (already > 0) throw new Refusal('guildAlready');
  if (same > 0) throw new Refusal('guildCharacter');
  if (members >= MEMBERS_MOST) throw new Refusal('guildFull', { max: MEMBERS_MOST });
  await sql`insert into guild_members ${sql({ character, guild, rank: LOWEST_RANK })}`;
  await sql`delete from guild_wishes where character = ${character}`;
  await tellOfGuild(sql, guild, character);
}

/** Somebody goes: what the last one leaves behind goes with them. */
export async function goFromGuild(call: Call, character: string): Promise<void> {
  const { sql } = call;
  const guild = await guildOf(call, character);
  if (!guild) return;
  await sql`delete from guild_members where character = ${character}`;
  const [next] = await sql`select from guild_members where guild = ${guild.id} limit 1`;
  if (next && guild.rank === MASTER) await crownNext(call, guild.id);
  if (!next) {
    await emptyHoard(call, guild, character);
    await sql`delete from guilds where id = ${guild.id}`;
  }
  await tellOfGuild(sql, guild.id, character);
}

function nameIn({ name: raw }: Loose): { readonly name: string; readonly key: string } {
  const name = plainText(raw, NAME_MOST + 1).trim();
  if (!isGuildName(name)) throw new Refusal('badGuild', { min: NAME_LEAST, max: NAME_MOST });
  return { name, key: nameKey(name) };
}

function armsIn({ arms: raw }: Loose) {
  const arms = readArms(raw);
  if (!arms) throw new Refusal('badHeraldry');
  return arms;
}

/** Whether somebody may found or join one at all. */
async function mayBelong({ sql }: Call, character: string): Promise<{ readonly renown: number }> {
  const [known] = await sql<{ guest: boolean; renown: number }[]>`
    select guest, renown from characters join accounts on accounts.id = account where characters.id = ${character}`;
  if (!known || known.guest) throw new Refusal('guildsNeedAccount');
  return known;
}

/** Another member, whom the caller means. */
async function memberIn({ sql, body }: Call, { id }: Guild): Promise<{ id: string; rank: number }> {
  const [member] = await sql<{ id: string; rank: number }[]>`
    select character as id, rank from guild_members where guild = ${id} and character = ${textOf(body['who'])}`;
  if (!member) throw new Refusal('noMember');
  return member;
}

export const GUILDS: Handlers = {
  questions: {
    guild: async (call) => newsOf(call, (await characterOf(call, call.body['character'])).id),
  },

  changes: {
    async foundGuild(call) {
      const { sql, body, now } = call;
      const { id: character } = await played(call, body['character']);
      const { renown } = await mayBelong(call, character);
      if (renownLevel(renown) < FOUNDER_RENOWN) throw new Refusal('guildRenown', { renown: FOUNDER_RENOWN });
      if (await guildOf(call, character)) throw new Refusal('guildAlready');
      const { name, key } = nameIn(body);
      const tag = textOf(body['tag']).trim().toUpperCase();
      if (!isGuildTag(tag)) throw new Refusal('badGuild', { min: NAME_LEAST, max: NAME_MOST });
      const id = newId();
      const arms = armsIn(body);
      await sql`
        insert into guilds (id, name, key, tag, arms, grants, since, named_at)
        values (${id}, ${name}, ${key}, ${tag}, ${sql.typed.json(arms)}, ${[...FIRST_GRANTS]}, ${now}, ${now})`;
      await sql`insert into guild_members ${sql({ character, guild: id, rank: MASTER })}`;
      await sql`delete from guild_wishes where character = ${character}`;
      await tellOfGuild(sql, id, character);
      return newsOf(call, character);
    },

    /** Whoever wants to belong to a guild asks it. */
    async askGuild(call) {
      const { sql, body, now } = call;
      const { id: character, name } = await played(call, body['character']);
      await mayBelong(call, character);
      if (await guildOf(call, character)) throw new Refusal('guildAlready');
      const [guild] = await sql<{ id: string }[]>`select id from guilds where id = ${textOf(body['guild'])}`;
      if (!guild) throw new Refusal('noGuild');
      const [own] = await sql<{ wishes: number }[]>`
        select count(*)::int as wishes from guild_wishes
        where character = ${character} and not by_guild and at > ${now - STANDS}`;
      if ((own?.wishes ?? 0) >= MOST_WISHES) throw new Refusal('rate');
      if (await isAskedIn(call, guild.id, character)) {
        await takeIn(call, guild.id, character);
        return newsOf(call, character);
      }
      const isNews = await wish(call, guild.id, character, false);
      const openers = await sql<{ character: string }[]>`
        select character from guild_members
        where ${isNews} and guild = ${guild.id} and rank in ${sql([...ranksHoldingPower(GUILD_DEEDS.invite)])}`;
      for (const { character: to } of openers) await notify(sql, to, 'guildAsked', { name });
      return newsOf(call, character);
    },

    /** Asks somebody in, or takes in whoever has asked. */
    async inviteToGuild(call) {
      const { sql, body, now } = call;
      const { character, guild } = await acting(call, 'invite');
      const wanted = textOf(body['to']);
      const [guest] = await sql<{ id: string; wishes: boolean }[]>`
        select id, exists (select from guild_wishes where guild = ${guild.id} and character = characters.id
          and not by_guild and at > ${now - STANDS}) as wishes
        from characters where ${wanted === '' ? sql`key = ${nameKey(textOf(body['name']).trim())}` : sql`id = ${wanted}`}`;
      if (!guest) throw new Refusal('noPlayer');
      await mayBelong(call, guest.id);
      if (guest.wishes) await takeIn(call, guild.id, guest.id);
      else {
        if (await guildOf(call, guest.id, 'read')) throw new Refusal('guildAlready');
        const args = { guild: guild.id, name: guild.name, by: character.name, inviter: character.id };
        if (await wish(call, guild.id, guest.id, true)) await notify(sql, guest.id, 'guildInvites', args);
      }
      return newsOf(call, character.id);
    },

    async joinGuild(call) {
      const { id: character } = await played(call, call.body['character']);
      await mayBelong(call, character);
      const guild = textOf(call.body['guild']);
      if (!(await isAskedIn(call, guild, character))) throw new Refusal('noInvite');
      await takeIn(call, guild, character);
      return newsOf(call, character);
    },

    /** Somebody who has asked is not taken in. */
    async refuseMember(call) {
      const { character, guild } = await acting(call, 'invite');
      await call.sql`
        delete from guild_wishes where guild = ${guild.id} and character = ${textOf(call.body['who'])}`;
      return newsOf(call, character.id);
    },

    async leaveGuild(call) {
      const { id: character } = await played(call, call.body['character']);
      const guild = await guildOf(call, character);
      if (!guild) throw new Refusal('noGuild');
      const others = await call.sql`
        select from guild_members where guild = ${guild.id} and character <> ${character}`;
      if (guild.rank === MASTER && others.length > 0) throw new Refusal('guildMasterLeaves');
      await goFromGuild(call, character);
      return newsOf(call, character);
    },

    async sendFromGuild(call) {
      const { character, guild } = await acting(call, 'setRanks');
      const member = await memberIn(call, guild);
      if (member.rank <= guild.rank) throw new Refusal('guildRank');
      await goFromGuild(call, member.id);
      return newsOf(call, character.id);
    },

    /** A Guildmaster who gives the first rank away is an officer from then on. */
    async setRank(call) {
      const { sql, body } = call;
      const { character, guild } = await acting(call, 'setRanks');
      const member = await memberIn(call, guild);
      const rank = wholeUpTo(body['rank'], LOWEST_RANK);
      const isHandedOver = rank === MASTER && guild.rank === MASTER && member.id !== character.id;
      if (rank === null || (!isHandedOver && !maySetRank(guild.rank, member.rank, rank)))
        throw new Refusal('guildRank');
      await sql`update guild_members set rank = ${rank} where character = ${member.id}`;
      if (isHandedOver)
        await sql`update guild_members set rank = ${OFFICER} where character = ${character.id}`;
      await tellOfGuild(sql, guild.id);
      return newsOf(call, character.id);
    },

    async setGuildWords(call) {
      const { sql, body } = call;
      const { character, guild } = await acting(call, 'settings');
      const words = plainText(body['words'], WORDS_MOST).trim();
      await sql`update guilds set words = ${words} where id = ${guild.id}`;
      return newsOf(call, character.id);
    },

    /** How many pieces each rank may take from the vault in a day. */
    async setGrants(call) {
      const { sql, body } = call;
      const { character, guild } = await acting(call, 'settings');
      const given = Array.isArray(body['grants']) ? body['grants'] : [];
      const grants = GUILD_RANKS.map((_, rank) => wholeUpTo(given[rank], GRANTS_MOST));
      if (grants.some((count) => count === null)) throw new Refusal('badVaultGrant');
      await sql`update guilds set grants = ${grants.map(Number)} where id = ${guild.id}`;
      return newsOf(call, character.id);
    },

    async renameGuild(call) {
      const { sql, body, now } = call;
      const { character, guild } = await acting(call, 'settings');
      const { name, key } = nameIn(body);
      if (name === guild.name) throw new Refusal('guildRenameSame');
      if (now - guild.namedAt < NAMED_FOR) throw new Refusal('guildRenameSoon');
      if (await isAtWar(sql, guild)) throw new Refusal('guildRenameSiege');
      await spend(call, guild, PRICES.name, 'guildRenameGold');
      await sql`update guilds set name = ${name}, key = ${key}, named_at = ${now} where id = ${guild.id}`;
      await tellOfGuild(sql, guild.id);
      return newsOf(call, character.id);
    },

    async setArms(call) {
      const { sql, body } = call;
      const { character, guild } = await acting(call, 'settings');
      const arms = armsIn(body);
      if (JSON.stringify(arms) === JSON.stringify(readArms(guild.arms))) throw new Refusal('heraldrySame');
      await spend(call, guild, PRICES.arms);
      await sql`update guilds set arms = ${sql.typed.json(arms)} where id = ${guild.id}`;
      return newsOf(call, character.id);
    },
  },
};
