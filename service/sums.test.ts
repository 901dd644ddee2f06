/** Players trade, bid, store and take at random, while replies are lost and the service restarts. */

import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { recordsOf, textOf, type UnknownRecord } from '../src/core/loose';
import { seededRandom } from '../src/core/random';
import { readGuildNews } from '../src/net/account/guild';
import { QUALITIES } from '../src/rules/crafts/professions';
import type { ItemRecord } from '../src/rules/items/item';
import { makeByName } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { countOf } from '../src/rules/items/stacks';
import { FIRST_ARMS } from '../src/rules/online/guilds/heraldry';
import { afterTax, CURRENCIES, type Currency } from '../src/rules/online/market';
import { type Deal, hasGoods, NO_GOODS } from '../src/rules/online/trade';
import { askAsPlayer } from '../tools/drive/onlinePlayer';
import { runJobs } from './accounts/requestHandler';
import { database, join, register, running, start, trust } from './testing/realm';
import { Trader } from './testing/trader';

const MINUTES = Number(process.env['CORVEL_MINUTES'] ?? 0);
const STEPS = Number(process.env['CORVEL_STEPS'] ?? (MINUTES * 600 || 250));
/** After each round the service has restarted once, and everything is counted. */
const STEPS_PER_ROUND = Math.min(STEPS / 2, 500);
const TWO_DAYS_MS = 2 * 24 * 3_600_000;
const TIMEOUT_MS = 120_000 + MINUTES * 120_000;
const [PLAYERS, GOLD, SILVER, THINGS] = [5, 2000, 1000, 8];
/** No sum of the others is one of the payouts of an auction, so a deal shows which tax was paid. */
const [PRICE, BIDS, STAKE, GIFT] = [20, [150, 162], 7, 11] as const;
const REGION = 'sums';
const THING = readItemRecord(makeByName('Dagger'))!;
const FINEST = { ...THING, made: { by: 'Cid', quality: QUALITIES.indexOf('masterwork') } };
const here = { region: REGION, map: 5 };
const PLAIN = { quality: 0, condition: 0 };

function taxOf({ id, gives, gets }: Deal, currency: Currency): number {
  if (id.startsWith('trade')) return 0;
  const isSale = gives[currency] === PRICE && gets.items.length > 0;
  const isDelivery = gives.items.length > 0 && gets[currency] === afterTax(PRICE);
  if (isSale || isDelivery) return PRICE - afterTax(PRICE);
  const bid = BIDS.find((price) => gives.items.length === 0 && gets[currency] === afterTax(price));
  return bid === undefined ? 0 : bid - afterTax(bid);
}

test(
  'the sum of all gold and goods stays the same, whatever is lost on the way',
  async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const seed = Number(process.env['CORVEL_SEED'] ?? Date.now() % 1e6);
    const random = seededRandom(seed);
    const any = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)];
    const begun = Date.now();
    // A fast clock, so that the limits of requests do not slow the test down.
    const now = () => begun + (Date.now() - begun) * 20;
    let { service, place } = await start({ now });
    const { port } = service;

    const traders: Trader[] = [];
    for (let number = 0; number < PLAYERS; number++) {
      const player = await join(`Sum${number}`, place);
      await register(player);
      await trust(player, 200_000);
      const goods = Array.from({ length: THINGS }, (_, at): ItemRecord => (at % 2 === 0 ? THING : FINEST));
      const trader = new Trader(player, GOLD, goods, SILVER);
      await trader.open();
      traders.push(trader);
    }
    const [master, ...others] = traders as [Trader, ...Trader[]];
    await master.request('deeds', { raids: 1 });
    const name = `Sums ${port}`;
    const news = await master.request('foundGuild', { name, tag: 'SUM', arms: FIRST_ARMS });
    const guild = readGuildNews(news).guild!.id;
    for (const other of others) {
      await other.request('askGuild', { guild });
      await master.request('inviteToGuild', { to: other.player.character });
    }

    const rows = async (trader: Trader, view: 'orders' | 'auctions' | 'crafted' | 'mine') =>
      recordsOf(
        (await trader.request('market', { region: REGION, view, currency: any(CURRENCIES)! }))['rows'],
      );
    const anyRow = async (...asked: Parameters<typeof rows>) =>
      textOf(any(await rows(...asked))?.['id']) || 'none';
    /** Like the game's windows, offers only what the character has. */
    const gives = async (one: Trader, item: ItemRecord, offer: () => Promise<void>) => {
      if (hasGoods(one.entity, one.purse, { ...NO_GOODS, items: [item] })) await offer();
    };
    /** The same for money. A row's currency is known only when it is chosen, so both must suffice. */
    const pays = async (one: Trader, price: number, offer: () => Promise<void>) => {
      if (hasGoods(one.entity, one.purse, { ...NO_GOODS, gold: price, silver: price })) await offer();
    };
    const steps: readonly ((trader: Trader) => Promise<unknown>)[] = [
      (one) =>
        gives(one, THING, () =>
          one.deal('sell', { ...here, item: THING, price: PRICE, currency: any(CURRENCIES)! }),
        ),
      (one) =>
        pays(one, PRICE, async () =>
          one.deal('buy', { listing: await anyRow(one, 'crafted'), price: PRICE }),
        ),
      async (one) => one.deal('withdraw', { listing: await anyRow(one, 'mine') }),
      (one) => one.deal('collectGold', { region: REGION }),
      (one) =>
        pays(one, 2 * PRICE, () =>
          one.deal('order', {
            ...here,
            ...PLAIN,
            item: THING,
            price: PRICE,
            count: 2,
            currency: any(CURRENCIES)!,
          }),
        ),
      async (one) => {
        const listing = await anyRow(one, 'orders');
        await gives(one, THING, () => one.deal('deliver', { listing, item: THING }));
      },
      async (one) => one.deal('withdrawOrder', { listing: await anyRow(one, 'orders') }),
      (one) =>
        gives(one, FINEST, () =>
          one.deal('auction', { ...here, item: FINEST, price: BIDS[0], currency: any(CURRENCIES)! }),
        ),
      (one) =>
        pays(one, Math.max(...BIDS), async () =>
          one.deal('bid', { listing: await anyRow(one, 'auctions'), price: any(BIDS)! }),
        ),
      async (one) => one.deal('withdrawAuction', { listing: await anyRow(one, 'auctions') }),
      (one) => pays(one, STAKE, () => one.deal('stake', { gold: STAKE })),
      (one) => one.deal('cashOut', {}),
      (one) => pays(one, GIFT, () => one.deal('payGuild', { gold: GIFT })),
      (one) => one.deal('drawGold', { gold: GIFT }),
      (one) => gives(one, THING, () => one.deal('giveGuild', { item: THING })),
      async (one) => {
        const { pieces = [] } = readGuildNews(await one.request('guild', {})).guild ?? {};
        await one.deal('takePiece', { piece: any(pieces)?.id ?? 'none' });
      },
      async (one) => {
        const loser = any(traders.filter((trader) => trader !== one));
        if (!loser) return;
        await loser.request('fall', { to: one.player.character });
        await one.request('claimPiece', { from: loser.player.character, item: THING });
        await one.deal('collectPiece', {});
      },
      // The game is closed and opened again.
      (one) => one.open(),
      async (one) => {
        const other = any(traders.filter((trader) => trader !== one && !trader.busy));
        const thing = { ...NO_GOODS, items: [THING] };
        const price = { ...NO_GOODS, [any(CURRENCIES)!]: PRICE };
        if (!other || !hasGoods(one.entity, one.purse, thing) || !hasGoods(other.entity, other.purse, price))
          return;
        other.busy = true;
        const trade = `trade-${random()}`.replace('.', '');
        const sides = [
          { who: one, with: other.player.character, gives: thing, gets: price },
          { who: other, with: one.player.character, gives: price, gets: thing },
        ];
        const states: UnknownRecord[] = [];
        for (const { who, ...terms } of sides)
          states.push(await who.request('commitTrade', { trade, ...terms }));
        if (states[1]?.['state'] === 'committed')
          for (const side of sides) side.who.settle({ id: trade, gives: side.gives, gets: side.gets });
        await Promise.all([one.save(), other.save()]);
        other.busy = false;
      },
    ];

    let step = 0;
    const work = async (until: number) => {
      while (step < until) {
        step++;
        const trader = any(traders.filter(({ busy }) => !busy));
        if (!trader) continue;
        trader.busy = true;
        trader.player.trouble.isDiskFull = random() < 0.1;
        trader.player.trouble.lostReplies = random() < 0.2 ? 1 + Math.floor(random() * 3) : 0;
        await any(steps)!(trader).catch(() => {});
        trader.busy = false;
      }
    };
    const restart = async (at: number) => {
      while (step < at) await pause(20);
      running.splice(running.indexOf(service), 1);
      await service.stop();
      ({ service, place } = await start({ now, port }));
    };

    const sql = await database();
    const ids = traders.map(({ player }) => player.character);
    const allDeals = () => traders.flatMap((trader) => [...trader.deals.values()]);
    const taxes = (currency: Currency) => allDeals().reduce((sum, deal) => sum + taxOf(deal, currency), 0);
    /** Everything that the players have, and that the service holds for them or has taken as taxes. */
    const sum = async () => {
      await runJobs(sql, now() + TWO_DAYS_MS);
      for (const trader of traders) {
        trader.player.trouble.isDiskFull = false;
        trader.player.trouble.lostReplies = 0;
        await vi.waitFor(() => trader.open(), { timeout: 30_000, interval: 200 });
        expect((await askAsPlayer(trader.player, 'cashOut')).ok).toBe(true);
        await vi.waitFor(() => trader.open(), { timeout: 30_000, interval: 200 });
      }
      const [held] = await sql<{ gold: number; silver: number; things: number }[]>`
      select (select coalesce(sum(gold), 0) from held_gold where character = any(${ids}))::int
        + (select coalesce(sum(count * price), 0) from orders where character = any(${ids}) and currency = 'gold')::int
        + (select gold from guilds where id = ${guild})::int as gold,
        (select coalesce(sum(count * price), 0) from orders where character = any(${ids}) and currency = 'silver')::int
        as silver,
        (select count(*) from listings where character = any(${ids}))::int
        + (select count(*) from guild_pieces where guild = ${guild})::int as things`;
      const [believed] = await sql<{ gold: number; silver: number }[]>`
      select sum(gold)::int as gold, sum(silver)::int as silver from characters where id = any(${ids})`;
      const carried = {
        gold: traders.reduce((all, { entity }) => all + entity.gold, 0),
        silver: traders.reduce((all, { purse }) => all + purse.silver, 0),
      };
      const things = traders
        .flatMap(({ entity }) => entity.items)
        .reduce((all, item) => all + countOf(item), 0);
      expect(believed).toEqual(carried);
      return {
        gold: carried.gold + held!.gold + taxes('gold'),
        silver: carried.silver + held!.silver + taxes('silver'),
        things: things + held!.things,
      };
    };

    for (let end = STEPS_PER_ROUND; end <= STEPS; end += STEPS_PER_ROUND) {
      const known = new Set(allDeals());
      await Promise.all([work(end), work(end), restart(end - STEPS_PER_ROUND / 2)]);
      const fresh = allDeals().filter((deal) => !known.has(deal));
      expect(await sum(), JSON.stringify({ seed, step, fresh })).toEqual({
        gold: PLAYERS * GOLD,
        silver: PLAYERS * SILVER,
        things: PLAYERS * THINGS,
      });
    }
    const deals = allDeals();
    console.log(
      `CORVEL_SEED=${seed}: ${step} steps, ${deals.length} deals, taxes: ${taxes('gold')} gold, ${taxes('silver')} silver`,
    );
    expect(deals.length).toBeGreaterThan(STEPS / 10);
    expect(taxes('gold') + taxes('silver')).toBeGreaterThan(0);
  },
  TIMEOUT_MS,
);
