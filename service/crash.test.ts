/**
 * Trades, purchases and saves go on while the service and its database are killed again and again. At the
 * end, a count over all players and the market proves that every coin and every item is there exactly once.
 */

import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { readListings } from '../src/net/account/market';
import { makeItem } from '../src/rules/items/makeItem';
import { readItemRecord } from '../src/rules/items/readItem';
import { countOf } from '../src/rules/items/stacks';
import { templateNamed } from '../src/rules/items/templates';
import { hasGoods, NO_GOODS } from '../src/rules/online/trade';
import { ask, LOOK, newPlayer, temporaryFolder } from '../tools/drive/onlinePlayer';
import { type Hosted, host } from '../tools/online/host';
import { Trader } from './testing/trader';

const DEALS = Number(process.env['CORVEL_DEALS'] ?? 80);
const [PLAYERS, GOLD, THINGS, PRICE] = [6, 300, 6, 20];
const REGION = 'r1';
const THING = readItemRecord(makeItem(templateNamed('Dagger').index))!;
const thing = { ...NO_GOODS, items: [THING] };
const price = { ...NO_GOODS, gold: PRICE };

const folder = temporaryFolder();
const args = process.env['CORVEL_DATABASE'] ? ['--database', process.env['CORVEL_DATABASE']] : [];
const hasOwnDatabase = args.length === 0;
let hosted: Hosted | null = null;
afterAll(async () => {
  await hosted?.stop();
  // A service that was killed still counts as running, so the last one does not stop the database.
  if (hasOwnDatabase) killDatabase();
  rmSync(folder, { recursive: true, force: true });
});

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const freePort = () =>
  new Promise<number>((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });

async function swap(one: Trader, other: Trader, no: number): Promise<void> {
  const id = `trade-${no}-${one.player.character}`;
  if (!hasGoods(one.entity, one.purse, thing) || !hasGoods(other.entity, other.purse, price)) return;
  const sides = [
    { who: one, with: other, gives: thing, gets: price },
    { who: other, with: one, gives: price, gets: thing },
  ];
  await Promise.all(
    sides.map(async ({ who, with: partner, gives, gets }) => {
      // As the trade window does: it asks until the service has decided.
      for (;;) {
        const facts = { trade: id, with: partner.player.character };
        const { state } = await who.request('commitTrade', { ...facts, gives, gets });
        if (state === 'committed') who.settle({ id, gives, gets });
        if (state === 'committed' || state === 'cancelled') return;
        await pause(30);
      }
    }),
  );
  await Promise.all([one.save(), other.save()]);
}

async function trade(traders: readonly Trader[], no: number): Promise<void> {
  const [one, other] = traders.filter(({ busy }) => !busy).sort(() => Math.random() - 0.5);
  if (!one || !other) return pause(20) as Promise<void>;
  one.busy = true;
  other.busy = true;
  const chance = Math.random();
  if (chance < 0.5) await swap(one, other, no);
  else if (chance < 0.7 && hasGoods(one.entity, one.purse, thing))
    await one.deal('sell', { region: REGION, item: THING, price: PRICE, currency: 'gold', map: 5 });
  else if (chance < 0.9 && hasGoods(other.entity, other.purse, price)) {
    const page = await other.request('market', { region: REGION, view: 'crafted', currency: 'gold' });
    const row = readListings(page['rows']).find(({ mine }) => !mine);
    if (row) await other.deal('buy', { listing: row.id, price: row.price });
  } else await one.deal('collectGold', { region: REGION });
  one.busy = false;
  other.busy = false;
}

function killDatabase(): boolean {
  const home = path.join(folder, 'database');
  const data = readdirSync(home).find((name) => name.startsWith('data-'))!;
  try {
    const lock = readFileSync(path.join(home, data, 'postmaster.pid'), 'utf8');
    process.kill(Number(lock.split('\n')[0]), 'SIGKILL');
  } catch (error) {
    // It is starting just now, or has ended.
    if (!['ENOENT', 'ESRCH'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    return false;
  }
  return true;
}

test('no item or coin is lost or doubled, whichever process is killed at any moment', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const port = String(await freePort());
  const start = () => host(folder, [...args, '--port', port]);
  hosted = await start();
  const traders: Trader[] = [];
  for (let place = 0; place < PLAYERS; place++) {
    const trader = new Trader(await newPlayer(hosted, `Trader${place}`), GOLD, Array(THINGS).fill(THING));
    await trader.open();
    traders.push(trader);
  }

  let goesOn = true;
  let [kills, databases] = [0, 0];
  const wereAllKilled = () => kills > databases && (databases > 0 || !hasOwnDatabase);
  const killer = (async () => {
    while (goesOn) {
      // Waits until the service works, or no deal would ever be in progress.
      await vi.waitFor(() => ask(traders[0]!.player.service, 'characters'), 60_000);
      await pause(Math.random() * 1500);
      if (hasOwnDatabase && kills % 2 === 1) {
        if (!killDatabase()) continue;
        databases++;
      } else {
        hosted?.process.kill('SIGKILL');
        hosted = await start();
      }
      kills++;
    }
  })();
  let no = 0;
  const workers = Array.from({ length: PLAYERS / 2 }, async () => {
    while (no < DEALS || !wereAllKilled()) await trade(traders, no++);
  });
  await Promise.all(workers);
  goesOn = false;
  await killer;
  await vi.waitFor(async () => ask(traders[0]!.player.service, 'characters'), 30_000);

  let [gold, things, bought] = [0, 0, 0];
  for (const trader of traders) {
    // A database that was just killed may still answer once before it is gone: retry.
    const page = await vi.waitFor(
      async () => {
        await trader.open();
        const { service, character } = trader.player;
        return ask(service, 'market', { character, region: REGION, view: 'mine' });
      },
      { timeout: 30_000, interval: 200 },
    );
    gold += trader.entity.gold;
    things += trader.entity.items.reduce((sum, item) => sum + countOf(item), 0);
    for (const { id, gives, gets } of trader.deals.values())
      if (gives.gold > 0 && gets.items.length > 0 && !id.startsWith('trade')) bought++;
    gold += Number(page['goldHeld']);
    things += readListings(page['rows']).length;
  }
  const tax = PRICE * 0.05;
  console.log(`${no} deals, ${bought} purchases, ${kills} kills, ${databases} of the database`);
  expect({ gold: gold + bought * tax, things }).toEqual({ gold: PLAYERS * GOLD, things: PLAYERS * THINGS });
}, 300_000);

test('a player whose relay dies is on another one within ten seconds', async () => {
  const [first, second] = [await host(folder, args), await host(folder, args)];
  const [ann, ben] = [await newPlayer(first, 'Ann'), await newPlayer(second, 'Ben')];
  ann.client.enter('land.40', LOOK);
  await vi.waitFor(() => expect(ann.client.status).toBe('open'), 10_000);
  ben.client.enter('land.40', LOOK);
  await vi.waitFor(() => expect(ben.client.reachesPeer(ann.character)).toBe(true), 10_000);
  first.process.kill('SIGKILL');
  const killed = performance.now();
  await vi.waitFor(() => expect(ben.client.status).not.toBe('open'), 5000);
  await vi.waitFor(() => expect(ben.client.status).toBe('open'), { timeout: 20_000, interval: 50 });
  expect(performance.now() - killed).toBeLessThan(10_000);
  for (const { client } of [ann, ben]) client.leave();
  await second.stop();
}, 60_000);
