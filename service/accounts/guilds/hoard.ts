/** What a guild owns: gold in its treasury, pieces in its vault, materials in its Stores. */

import { MATERIALS_OF_WORK } from '../../../src/rules/crafts/stores';
import type { ItemRecord } from '../../../src/rules/items/item';
import { makeItem } from '../../../src/rules/items/makeItem';
import { readItemRecord } from '../../../src/rules/items/readItem';
import { countOf, sameKind } from '../../../src/rules/items/stacks';
import { MAX_STORED_MATERIAL, mayDo, VAULT_SLOTS } from '../../../src/rules/online/guilds/guild';
import { MAX_PRICE } from '../../../src/rules/online/market';
import { MAX_GOODS, NO_GOODS } from '../../../src/rules/online/trade';
import type { Query } from '../../database/database';
import { gold, goods, refuseUnlisted, send, settle } from '../counter';
import { type Answers, type Call, Refusal } from '../requests';
import { newId } from '../secrets';
import { dayOf, type Guild, lockGuildFor, spend } from './guild';
import { guildWindowData } from './news';

/** The Stores only count materials. One with any special property goes into the vault. */
const isPlainMaterial = (item: ItemRecord): boolean =>
  MATERIALS_OF_WORK.has(item.templateIndex) && sameKind(materialItem(item.templateIndex, 1), item);
/** In the form that items are compared in. */
const materialItem = (material: number, count: number): ItemRecord =>
  readItemRecord(makeItem(material, count))!;

/** Whether a guild has pieces in its vault or materials in its Stores. */
export async function ownsGoods(sql: Query, { id }: Pick<Guild, 'id'>): Promise<boolean> {
  const goods = await sql`
    select from guild_pieces where guild = ${id}
    union all select from guild_materials where guild = ${id} and count > 0 limit 1`;
  return goods.length > 0;
}

/** Gives everything to the last member, in deals of limited size. */
export async function emptyHoard(call: Pick<Call, 'sql'>, guild: Guild, heir: string): Promise<void> {
  const { sql } = call;
  const pieces = await sql<{ item: ItemRecord }[]>`
    delete from guild_pieces where guild = ${guild.id} returning item`;
  const materials = await sql<{ material: number; count: number }[]>`
    select material, sum(count)::int as count from guild_materials where guild = ${guild.id} group by material`;
  const items = [
    ...pieces.map(({ item }) => item),
    ...materials.filter(({ count }) => count > 0).map(({ material, count }) => materialItem(material, count)),
  ];
  const [treasury] = await sql<{ gold: number }[]>`select gold from guilds where id = ${guild.id}`;
  if (treasury && treasury.gold > 0) await send(call, heir, gold(treasury.gold));
  for (let from = 0; from < items.length; from += MAX_GOODS)
    await send(call, heir, { ...NO_GOODS, items: items.slice(from, from + MAX_GOODS) });
}

function checkGold(amount: number): void {
  if (amount < 1 || amount > MAX_PRICE) throw new Refusal('badGold', { max: MAX_PRICE });
}

export const HOARD: Answers<'payGuild' | 'drawGold' | 'giveGuild' | 'takePiece' | 'takeStores'> = {
  async payGuild(call, { gold: amount }) {
    const { character } = call;
    const guild = await lockGuildFor('give', call);
    checkGold(amount);
    const settled = await settle(call, character.id, gold(amount), NO_GOODS, 'realmGold');
    await call.sql`update guilds set gold = gold + ${amount} where id = ${guild.id}`;
    return { ...settled, ...(await guildWindowData(call, character.id)) };
  },

  async drawGold(call, { gold: amount }) {
    const { character } = call;
    const guild = await lockGuildFor('takeGold', call);
    checkGold(amount);
    await spend(call, guild, amount);
    const settled = await settle(call, character.id, NO_GOODS, gold(amount), 'busy');
    return { ...settled, ...(await guildWindowData(call, character.id)) };
  },

  /** Pieces go to the vault, materials to the Stores. */
  async giveGuild(call, { item }) {
    const { sql, character } = call;
    const guild = await lockGuildFor('give', call);
    refuseUnlisted(item);
    if (isPlainMaterial(item)) {
      const { templateIndex: material } = item;
      const count = countOf(item);
      const [kept] = await sql<{ count: number }[]>`
        select coalesce(sum(count), 0)::int as count from guild_materials
        where guild = ${guild.id} and material = ${material}`;
      if ((kept?.count ?? 0) + count > MAX_STORED_MATERIAL)
        throw new Refusal('guildStoresFull', { max: MAX_STORED_MATERIAL });
      await sql`
        insert into guild_materials ${sql({ guild: guild.id, material, giver: character.id, count })}
        on conflict (guild, material, giver) do update set count = guild_materials.count + excluded.count`;
    } else {
      const [kept] = await sql<{ count: number }[]>`
        select count(*)::int as count from guild_pieces where guild = ${guild.id}`;
      if ((kept?.count ?? 0) >= VAULT_SLOTS)
        throw new Refusal('guildVaultFull', { slots: VAULT_SLOTS, hallSlots: 0 });
      await sql`
        insert into guild_pieces (id, guild, item, giver)
        values (${newId()}, ${guild.id}, ${sql.typed.json(item)}, ${character.name})`;
    }
    const settled = await settle(call, character.id, goods(item), NO_GOODS, 'badHeld');
    return { ...settled, ...(await guildWindowData(call, character.id)) };
  },

  async takePiece(call, { piece: wanted }) {
    const { sql, now, character } = call;
    const guild = await lockGuildFor('takePieces', call);
    const today = dayOf(now);
    const taken = guild.takenOn === today ? guild.taken : 0;
    if (taken >= (guild.grants[guild.rank] ?? 0)) throw new Refusal('guildVaultLimit');
    const [piece] = await sql<{ item: ItemRecord }[]>`
      delete from guild_pieces where id = ${wanted} and guild = ${guild.id} returning item`;
    if (!piece) throw new Refusal('guildVaultEmpty');
    await sql`
      update guild_members set taken = ${taken + 1}, taken_on = ${today} where character = ${character.id}`;
    const settled = await settle(call, character.id, NO_GOODS, goods(piece.item), 'busy');
    return { ...settled, ...(await guildWindowData(call, character.id)) };
  },

  /** Takes the member's own materials first. Only leaders may take those of others. */
  async takeStores(call, { material, count }) {
    const { sql, character } = call;
    const guild = await lockGuildFor('give', call);
    const shelves = await sql<{ giver: string; count: number }[]>`
      select giver, count from guild_materials where guild = ${guild.id} and material = ${material}
      order by giver <> ${character.id}, giver`;
    const reachable = shelves.filter(
      ({ giver }) => giver === character.id || mayDo('takeStores', guild.rank, guild.grants),
    );
    let left = count;
    for (const shelf of reachable) {
      const some = Math.min(left, shelf.count);
      left -= some;
      await sql`
        update guild_materials set count = count - ${some}
        where guild = ${guild.id} and material = ${material} and giver = ${shelf.giver}`;
    }
    const lies = shelves.reduce((sum, shelf) => sum + shelf.count, 0);
    if (count < 1 || left > 0) throw new Refusal(lies < count ? 'guildStoresShort' : 'guildStoresMine');
    const settled = await settle(call, character.id, NO_GOODS, goods(materialItem(material, count)), 'busy');
    return { ...settled, ...(await guildWindowData(call, character.id)) };
  },
};
