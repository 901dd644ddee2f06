/** Two applications in the shared world: their players see each other, walk and talk. */

import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import { SERVICE_KEY } from '../../src/net/accountService';
import { until } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';
import { OnlineServer } from '../online/server';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-online-'));
const server = new OnlineServer({ keys: folder });
const players: KeyPlayer[] = [];

afterAll(async () => {
  for (const player of players) await player.app.close();
  server.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 });
});

async function join(address: string, place: number): Promise<KeyPlayer> {
  const storageRoot = path.join(folder, `player${place}`);
  createFileStorage(storageRoot).setItem(SERVICE_KEY, address);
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
  await player.fromMenu('Zuvuvu');
  await player.window('Zuvuvu');
  await player.choose('Sign in or continue as guest');
  await player.window('Sign in');
  await player.choose('Continue as guest');
  await player.window('Zuvuvu');
  await player.choose('New online character');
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
  return player;
}

/** Metres at which one player sees the other. */
const distance = (player: KeyPlayer, name: string) =>
  player.read<number | null>(`hands.distance('person', ${JSON.stringify(name)})`);

test('two players wake in the same cell, see each other walk and read what the other says', async () => {
  const address = await server.listen();
  const first = await join(address, 1);
  const second = await join(address, 2);
  const [ann = '', ben = ''] = server.state.characters.map(({ name }) => name);
  await until('the second to stand beside the first', async () => {
    const [near, far] = [await distance(first, ben), await distance(second, ann)];
    return (near !== null && near > 0.5 && far !== null && far > 0.5) || undefined;
  });
  const apart = (await distance(first, ben)) ?? 0;
  await second.press('KeyS:1200');
  await until('the second to be seen walking', async () => {
    const now = (await distance(first, ben)) ?? apart;
    return Math.abs(now - apart) > 0.3 || undefined;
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
  for (const { app } of players) expect(app.errors).toEqual([]);
}, 300_000);
