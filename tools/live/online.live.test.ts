/** Two applications in the shared world: their players see each other, walk and talk. */

import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import { SERVICE_KEY } from '../../src/net/accountService';
import { until } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';
import { OnlineServer } from '../online/server';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
const server = new OnlineServer({ keys: folder });
const players: KeyPlayer[] = [];

beforeAll(() => server.listen());
afterAll(async () => {
  for (const player of players) await player.app.close();
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 });
});

async function start(place: number): Promise<KeyPlayer> {
  const storageRoot = path.join(folder, `player${place}`);
  createFileStorage(storageRoot).setItem(SERVICE_KEY, server.origin);
  const player = await KeyPlayer.start({
    dataFolder: path.resolve('build/province'),
    storageRoot,
    env: { CORVEL_TRUSTED_KEY: server.fingerprint },
  });
  players.push(player);
  // Two pictures at once are much for a machine without a graphics card.
  const { page } = await player.app.window('game');
  const size = { width: 480, height: 300, deviceScaleFactor: 1, mobile: false };
  await page.send('Emulation.setDeviceMetricsOverride', size);
  return player;
}

async function signIn(player: KeyPlayer): Promise<void> {
  await player.fromMenu('Zuvuvu');
  await player.window('Zuvuvu');
  await player.choose('Sign in or continue as guest');
  await player.window('Sign in');
  await player.choose('Continue as guest');
  await player.window('Zuvuvu');
}

async function wake(player: KeyPlayer): Promise<void> {
  await player.window('Who are your people?');
  await player.choose('Surprise me');
  await player.window('This is you');
  await player.choose('Begin');
  await player.inWorld();
  await player.hears('Cold stone');
  await player.press('Escape');
  await player.hears('a small voice');
  await player.choose('No');
  await player.window('');
}

async function join(place: number): Promise<KeyPlayer> {
  const player = await start(place);
  await signIn(player);
  await player.choose('New online character');
  await wake(player);
  return player;
}

/** Metres at which one player sees the other. */
const distance = (player: KeyPlayer, name: string) =>
  player.read<number | null>(`hands.distance('person', ${JSON.stringify(name)})`);

test('two players wake in the same cell, read what the other says, trade, and see each other walk', async () => {
  const first = await join(1);
  const second = await join(2);
  const [ann = '', ben = ''] = server.state.characters.map(({ name }) => name);
  await until('the second to stand beside the first', async () => {
    const [near, far] = [await distance(first, ben), await distance(second, ann)];
    return (near !== null && near > 0.5 && far !== null && far > 0.5) || undefined;
  });
  // One dungeon, one pack of rats.
  await until('both to see the same foes', async () => {
    const [host, guest] = [await first.look(), await second.look()];
    return (host.foes > 0 && host.foes === guest.foes) || undefined;
  });

  await first.press('Enter');
  await first.type('Hail, friend');
  await first.press('Enter');
  await until('the line to arrive', async () => {
    const log = await second.read<string>('document.querySelector(".chat-log").textContent');
    return log.includes(`${ann}: Hail, friend`) || undefined;
  });

  // One looks the other over and gives them something.
  const purses = async () => [(await first.look()).gold, (await second.look()).gold];
  const [rich = 0, poor = 0] = await purses();
  expect(await first.does('use', 'person', ben)).toBe(true);
  await first.window(ben);
  await first.choose('Offer a trade');
  await second.hears('would like to trade');
  await second.choose('Trade');
  await first.window(`Trade with ${ben}`);
  await second.window(`Trade with ${ann}`);
  await first.choose('Gold');
  await first.choose('Do it');
  await first.choose('Agree');
  await second.hears('agrees');
  await second.choose('Agree');
  await first.window('');
  await second.window('');
  const [left = 0, grown = 0] = await purses();
  expect(left).toBeLessThan(rich);
  expect(left + grown).toBe(rich + poor);
  await until('the realm to have both saves', () =>
    server.state.characters.every(({ deals }) => deals.length === 0) ? true : undefined,
  );

  const apart = (await distance(first, ben)) ?? 0;
  await second.press('KeyS:1200');
  await until('the second to be seen walking', async () => {
    const now = (await distance(first, ben)) ?? apart;
    return Math.abs(now - apart) > 0.3 || undefined;
  });
  for (const { app } of players) expect(app.errors).toEqual([]);
}, 300_000);

test('an offline character comes into the realm as it is, and the one at home stays', async () => {
  const player = await start(3);
  await player.fromTitle('New Game');
  await wake(player);
  await player.press('F9');
  const before = await player.look();
  await player.press('Escape');
  await player.window('Menu');
  await player.choose('Leave this game');
  await player.hears('Anything since');
  await player.choose('Exit');

  await signIn(player);
  const { name } = JSON.parse(
    createFileStorage(path.join(folder, 'player3')).getItem('corvel.saveinfo.0') ?? '',
  ) as { name: string };
  await player.choose(name);
  await player.hears('is in the realm now');
  await player.choose(`${name}, Level 1`);
  await player.inWorld();
  expect(await player.look()).toEqual(before);
  const kept = () => server.state.characters.find((one) => one.name === name)?.seq;
  await until('the realm to have a save', () => (kept() ? true : undefined));
  expect(player.app.errors).toEqual([]);
}, 300_000);
