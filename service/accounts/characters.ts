/**
 * Characters of the shared world. Only one device plays a character at a time, and each save must be based on
 * the last one.
 */

import { intUpTo, plainText, recordOf, type UnknownRecord } from '../../src/core/loose';
import { characterIdentity } from '../../src/rules/character/savedCharacter';
import { isPeerId } from '../../src/rules/online/frames';
import { type Deal, readDeals } from '../../src/rules/online/trade';
import type { Query } from '../database/database';
import { afterSave, earnedCredit, newCredit, ownedInSave } from './goods';
import { leaveGuild, refuseToLeaveHoard } from './guilds/members';
import { checkStorage, packSave, savedBody } from './packing';
import { leaveParty } from './parties';
import { ladderOf } from './renown';
import { type Answers, type Call, type Character, lock, Refusal } from './requests';
import { digest, nameKey, newId } from './secrets';
import { storeYards } from './yards';

const MAX_CHARACTERS = 12;
/** A longer gap between two saves does not count as time played. */
const MAX_SAVE_GAP_MS = 15 * 60_000;
const DAY_MS = 24 * 3_600_000;
const NUMERALS = ['', ' II', ' III', ' IV', ' V', ' VI', ' VII', ' VIII', ' IX', ' X'];

/** A character's name without the number that `create` has added: this is what their own pieces say. */
export function ownName(name: string): string {
  const numeral = NUMERALS.find((known) => known !== '' && name.endsWith(known)) ?? '';
  return name.slice(0, name.length - numeral.length);
}

const entryOf = ({ id, name, level, place, savedAt, origin }: Character): UnknownRecord => ({
  id,
  name,
  level,
  place,
  savedAt,
  brought: origin !== null,
});

/** A name that is taken gets a number: the second Ann is called Ann II. */
async function create(
  { sql, account }: Call<'account'>,
  wish: { readonly name: string; readonly level: number },
  origin: string | null,
): Promise<Character> {
  const own = await sql<
    Pick<Character, 'origin'>[]
  >`select origin from characters where account = ${account.id}`;
  if (own.length >= MAX_CHARACTERS) throw new Refusal('tooManyCharacters');
  if (origin !== null && own.some((one) => one.origin === origin)) throw new Refusal('customsAlready');
  const wished = plainText(wish.name, 40).trim() || '?';
  for (const numeral of [...NUMERALS, ` ${newId().slice(0, 4)}`]) {
    const name = wished + numeral;
    const [character] = await sql<Character[]>`
      insert into characters (id, account, name, key, level, origin, credit)
      values (${newId()}, ${account.id}, ${name}, ${nameKey(name)}, ${wish.level}, ${origin}, ${newCredit()})
      on conflict (key) do nothing returning *`;
    if (character) return character;
  }
  throw new Refusal('busy');
}

/** The same for all copies of a character, whichever account brings them in. */
const birthOf = (save: UnknownRecord): string =>
  digest(characterIdentity(recordOf(recordOf(save['sections'])['character'])));

/** Whether the character was here before, so that its goods may have been traded already. */
async function wasHere({ sql }: Pick<Call, 'sql'>, birth: string): Promise<boolean> {
  const known = await sql`
    select from characters where birth = ${birth} union all select from past_births where birth = ${birth}`;
  return known.length > 0;
}

const stampOf = (save: UnknownRecord): string => plainText(recordOf(save['info'])['stamp'], 100);

async function storeSave(
  sql: Query,
  { id, account }: Pick<Character, 'id' | 'account'>,
  save: UnknownRecord,
): Promise<void> {
  const body = await packSave(save);
  await sql`
    insert into saves (character, stamp, body) values (${id}, ${stampOf(save)}, ${body})
    on conflict (character) do update set stamp = excluded.stamp, body = excluded.body`;
  await checkStorage(sql, account, 'saveTooLarge');
}

/** Devices that are not used for long are signed out. A day's precision is enough. */
const noteDevice = (sql: Query, device: string, now: number) =>
  sql`update devices set seen_at = ${now} where secret = ${device} and seen_at < ${now - DAY_MS}`;

/** Deals that are not in the character's save yet, oldest first. */
async function unsavedDeals({ sql }: Pick<Call, 'sql'>, character: string): Promise<readonly Deal[]> {
  return readDeals(
    await sql`select id, gives, gets, note from deals where character = ${character} order by no`,
  );
}

/** Takes the character out of its party and its guild first. */
export async function remove(call: Pick<Call, 'sql'>, character: string): Promise<void> {
  await leaveParty(call, character);
  await leaveGuild(call, character);
  // Without time played it could hardly trade anything.
  await call.sql`
    insert into past_births select birth from characters
    where id = ${character} and birth is not null and minutes_played > 0 on conflict do nothing`;
  await call.sql`delete from characters where id = ${character}`;
}

export const CHARACTERS: Answers<
  'characters' | 'copy' | 'deals' | 'play' | 'create' | 'bring' | 'undoBring' | 'delete' | 'save'
> = {
  async characters({ sql, account, device, now }) {
    await noteDevice(sql, device, now);
    const own = await sql<Character[]>`
      select id, name, level, place, saved_at, origin from characters where account = ${account.id} order by key`;
    return { characters: own.map(entryOf) };
  },

  /** Copies a character into the player's own saves. */
  async copy(call) {
    const save = await savedBody(call, call.character.id);
    if (!save) throw new Refusal('noData');
    return { save };
  },

  deals: async (call) => ({ deals: await unsavedDeals(call, call.character.id) }),

  async play(call) {
    const { sql, device } = call;
    const character = (await lock(call, call.character.id)).get(call.character.id)!;
    await noteDevice(sql, device, call.now);
    await sql`update characters set device = ${device} where id = ${character.id}`;
    return {
      character: entryOf(character),
      seq: character.seq,
      save: await savedBody(call, character.id),
      deals: await unsavedDeals(call, character.id),
    };
  },

  async create(call, { attempt = null, ...wish }) {
    const { sql, account } = call;
    // The world could not be opened after the last try.
    const failed = await sql<{ id: string }[]>`
      select id from characters where account = ${account.id} and attempt = ${attempt} and saved_at is null`;
    for (const { id } of failed) await remove(call, id);
    const character = await create(call, wish, null);
    await sql`update characters set attempt = ${attempt} where id = ${character.id}`;
    return { character: entryOf(character) };
  },

  /**
   * Brings an offline character into the shared world. Each account may bring it in once. A copy of a character
   * that is known here can use what it brings, but not trade it: otherwise copying would double it.
   */
  async bring(call, { save, origin, ...wish }) {
    const { sql } = call;
    const birth = birthOf(save);
    const bound = (await wasHere(call, birth)) ? ownedInSave(save) : null;
    const character = await create(call, wish, origin);
    await sql`
      update characters set birth = ${birth}, bound = ${bound && sql.typed.json(bound)} where id = ${character.id}`;
    await storeSave(sql, character, save);
    return { character: entryOf(character) };
  },

  /** Only for a character that was brought in and never played. */
  async undoBring(call) {
    const { id, savedAt, origin } = call.character;
    if (savedAt !== null || origin === null) throw new Refusal('busy');
    await remove(call, id);
    return {};
  },

  async delete(call) {
    const { sql } = call;
    const { id } = call.character;
    const staked = await sql`select from stakes where character = ${id}`;
    if (staked.length > 0) throw new Refusal('cardsHeld');
    const bids = await sql`select from auctions where character = ${id} and bid is not null`;
    if (bids.length > 0) throw new Refusal('bidStanding');
    const offers = await sql`select from market_rows where character = ${id} limit 1`;
    if (offers.length > 0) throw new Refusal('realmMarketOpen');
    const held = await sql`select from held_gold where character = ${id} and gold > 0 limit 1`;
    if (held.length > 0) throw new Refusal('marketUncollected');
    await refuseToLeaveHoard(call, id);
    await remove(call, id);
    return {};
  },

  async save(call, { seq, save }) {
    const { sql, now } = call;
    const character = (await lock(call, call.character.id)).get(call.character.id)!;
    if (seq !== character.seq) {
      const [kept] = await sql<
        { stamp: string }[]
      >`select stamp from saves where character = ${character.id}`;
      throw new Refusal('seq', { seq: character.seq, stamp: kept?.stamp ?? '' });
    }
    // A save lists the deals that it contains. They need not be sent again.
    const known = recordOf(recordOf(save['sections'])['online'])['deals'];
    const named = Array.isArray(known) ? known.filter(isPeerId) : [];
    if (named.length > 0)
      await sql`delete from deals where character = ${character.id} and id = any(${named})`;
    const info = recordOf(save['info']);
    const pause = now - (character.savedAt ?? 0);
    const minutes = pause < MAX_SAVE_GAP_MS ? Math.max(0, pause / 60_000) : 0;
    const [owner] = await sql<
      { guest: boolean }[]
    >`select guest from accounts where id = ${character.account}`;
    const credit = earnedCredit(minutes, owner?.guest !== false);
    const owned = afterSave(character, save, await unsavedDeals(call, character.id), credit);
    const ladder = ladderOf(save);
    const told = sql`
      update characters set
        seq = seq + 1, saved_at = ${now},
        level = ${intUpTo(info['level'], 999) ?? character.level},
        place = ${plainText(info['place'], 200)},
        minutes_played = minutes_played + ${Math.round(minutes)},
        gold = ${owned.gold}, silver = ${owned.silver}, goods = ${sql.typed.json(owned.goods)},
        credit = ${owned.credit}, bound = ${owned.bound && sql.typed.json(owned.bound)}, birth = ${birthOf(save)},
        champions = ${ladder.champions}, bouts_won = ${ladder.boutsWon}
      where id = ${character.id}`;
    await Promise.all([told, storeSave(sql, character, save), storeYards(sql, character.id, save, now)]);
    return { seq: character.seq + 1 };
  },
};
