/**
 * Gear that the winner of a duel claims, if both have agreed to fight for it. The service holds the piece until the
 * winner collects it, and gives it back after some minutes.
 */

import { recordOf, recordsOf } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import { readItemRecord } from '../../src/rules/items/readItem';
import { alike } from '../../src/rules/items/stacks';
import { isSpoils } from '../../src/rules/online/spoils';
import { type Deal, NO_GOODS } from '../../src/rules/online/trade';
import { notify, type Query } from '../database/database';
import { goods, send, settle } from './counter';
import { savedSection } from './packing';
import { type Answers, type Call, lock, Refusal } from './requests';
import { newId } from './secrets';
import { carryOut } from './trades';

/** Milliseconds to choose a piece after the duel, and to collect it. */
const [CLAIM_MS, HOLD_MS] = [3 * 60_000, 10 * 60_000];

interface Held {
  readonly id: string;
  readonly owner: string;
  readonly item: ItemRecord;
  readonly until: number;
}

/** The fall that entitles the caller to a claim. The loser's game reports it, perhaps a moment later. */
async function lockFall({ sql, now, character }: Call<'character'>, loser: string): Promise<void> {
  const [fall] = await sql<{ at: number }[]>`
    select at from falls where loser = ${loser} and winner = ${character.id} for update`;
  if (!fall) throw new Refusal('grace');
  if (fall.at < now - CLAIM_MS) throw new Refusal('escrowLate');
}

/** Pieces that nobody has collected in time go back to their owners. */
export async function returnPieces(sql: Query, now: number): Promise<void> {
  const over = await sql<Held[]>`
    delete from held_pieces where id in (
      select id from held_pieces where until <= ${now} order by id limit 50 for update skip locked) returning *`;
  for (const { owner, item } of over) await send({ sql }, owner, goods(item), { why: 'back', item });
  await sql`delete from falls where at < ${now - CLAIM_MS}`;
}

export const ESCROW: Answers<'fall' | 'spoils' | 'claimPiece' | 'collectPiece'> = {
  /** Reported by the loser, who has no reason to lie. */
  async fall({ sql, now, character }, { to }) {
    const [winner] = await sql<{ id: string }[]>`
      select id from characters where id = ${to} and account <> ${character.account}`;
    if (!winner) throw new Refusal('self');
    await sql`
      insert into falls ${sql({ loser: character.id, winner: to, at: now })}
      on conflict (loser, winner) do update set at = excluded.at`;
    return {};
  },

  /** What the loser carries, of which the winner may claim one piece. */
  async spoils(call, { from }) {
    await lockFall(call, from);
    const { items } = recordOf(await savedSection(call, from, 'character'));
    return {
      items: recordsOf(items)
        .flatMap((item) => readItemRecord(item) ?? [])
        .filter(isSpoils),
    };
  },

  async claimPiece(call, { from, item }) {
    const { sql, now, character } = call;
    await lockFall(call, from);
    if (!isSpoils(item)) throw new Refusal('marketNotListable');
    await sql`delete from falls where loser = ${from} and winner = ${character.id}`;
    const minutes = HOLD_MS / 60_000;
    const note = { why: 'claimed', item, who: character.name, minutes } as const;
    const deal: Deal = { id: newId(), gives: goods(item), gets: NO_GOODS, note };
    if (!(await carryOut(call, new Map([[from, deal]])))) throw new Refusal('escrowMoved');
    await sql`
      insert into held_pieces (id, owner, winner, item, until)
      values (${newId()}, ${from}, ${character.id}, ${sql.typed.json(item)}, ${now + HOLD_MS})`;
    await notify(sql, from, 'deals');
    return { minutes };
  },

  /** Without an `item`, it is the oldest piece that is held for the caller. */
  async collectPiece(call, { item: wanted }) {
    const { sql, now, character } = call;
    const pieces = await sql<Held[]>`
      select * from held_pieces where winner = ${character.id} order by until for update`;
    const held = pieces.find(({ item }) => !wanted || alike(item, wanted));
    if (!held) throw new Refusal('noEscrow');
    if (held.until <= now) throw new Refusal('escrowLate');
    await sql`delete from held_pieces where id = ${held.id}`;
    await lock(call, character.id, held.owner);
    const { owner, item } = held;
    await send(call, owner, NO_GOODS, { why: 'taken', item, who: character.name });
    return settle(call, character.id, NO_GOODS, goods(item), 'busy');
  },
};
