/** Two applications in the shared world: their players see each other, walk and talk. */

import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { createFileStorage } from '../../app/lib/fileStorage';
import { AccountClient } from '../../src/net/account/accountClient';
import { readDeals } from '../../src/rules/online/trade';
import { until } from '../drive/app';
import { entersAddress, signsIn } from '../drive/joining';
import { KeyPlayer } from '../drive/keyPlayer';
import { becomesAnybody, wakes } from '../drive/newCharacter';
import { fetchOver } from '../drive/onlineLine';
import { ask, passingFolder } from '../drive/onlinePlayer';
import { throwAway } from '../drive/throwAway';
import { type Hosted, host } from '../online/host';

const folder = passingFolder();
let hosted: Hosted;
const players: KeyPlayer[] = [];

beforeAll(async () => {
  hosted = await host(folder);
});
/** Another try is another pair of players. */
let tries = 0;
const storageOf = (place: number) => path.join(folder, `${tries}.player${place}`);
afterEach(async () => {
  for (const player of players.splice(0)) await player.app.close();
  tries++;
});
afterAll(async () => {
  await hosted.stop();
  throwAway(folder);
});

async function start(place: number): Promise<KeyPlayer> {
  // One of them enters the address by hand; the others have been here before.
  if (place !== 1) new AccountClient(createFileStorage(storageOf(place))).setAddress(hosted.invitation);
  const player = await KeyPlayer.start({
    dataFolder: path.resolve('build/province'),
    storageRoot: storageOf(place),
  });
  players.push(player);
  if (place === 1) await entersAddress(player, hosted.invitation);
  await player.playsBlindfold();
  return player;
}

/** What the service knows of the character that somebody plays. */
async function characterOf(place: number) {
  const storage = createFileStorage(storageOf(place));
  const service = new AccountClient(storage, fetchOver(hosted.cert));
  const [first] = (await ask(service, 'characters'))['characters'] as { id: string; name: string }[];
  const { seq, deals } = await ask(service, 'play', { id: first?.id });
  return { name: first?.name ?? '', seq: Number(seq), deals: readDeals(deals) };
}

async function join(place: number): Promise<KeyPlayer> {
  const player = await start(place);
  await signsIn(player);
  await player.choose('New online character');
  await becomesAnybody(player);
  await wakes(player, false);
  return player;
}

/** Offers stand at the side and stop nobody: a key answers them. */
async function agrees(player: KeyPlayer, offer: string): Promise<void> {
  await player.reads('.offers', offer);
  await player.press('KeyY');
}

/** Metres at which one player sees the other. */
const distance = (player: KeyPlayer, name: string) =>
  player.read<number | null>(`hands.distance('person', ${JSON.stringify(name)})`);

test('two players wake in the same cell, read what the other says, trade, and see each other walk', async () => {
  const first = await join(1);
  const second = await join(2);
  const [ann = '', ben = ''] = (await Promise.all([1, 2].map(characterOf))).map(({ name }) => name);
  await until(
    'the second to stand beside the first',
    async () => {
      const [near, far] = [await distance(first, ben), await distance(second, ann)];
      return (near !== null && near > 0.5 && far !== null && far > 0.5) || undefined;
    },
    90,
  );
  // One dungeon, one pack of rats.
  await until(
    'both to see the same foes',
    async () => {
      const [host, guest] = [await first.look(), await second.look()];
      return (host.foes > 0 && host.foes === guest.foes) || undefined;
    },
    60,
  );

  await first.press('Enter');
  await first.type('Hail, friend');
  await first.press('Enter');
  await second.reads('.chat-log', `${ann}: Hail, friend`);

  // They go on together.
  expect(await first.does('use', 'person', ben)).toBe(true);
  await first.window(ben);
  await first.choose('Invite to your party');
  await agrees(second, ann);
  for (const [player, friend] of [
    [first, ben],
    [second, ann],
  ] as const)
    await player.reads('.party', friend);

  // One looks the other over and gives them something.
  const purses = async () => [(await first.look()).gold, (await second.look()).gold];
  const [rich = 0, poor = 0] = await purses();
  expect(await first.does('use', 'person', ben)).toBe(true);
  await first.window(ben);
  await first.choose('Offer a trade');
  await agrees(second, 'would like to trade');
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
  await until(
    'the service to have both saves',
    async () =>
      (await Promise.all([1, 2].map(characterOf))).every(({ deals }) => deals.length === 0) || undefined,
  );

  const apart = (await distance(first, ben)) ?? 0;
  // On a slow machine a press is a short step, and there may be a wall behind.
  const ways = ['KeyS', 'KeyA', 'KeyW', 'KeyD'];
  await until(
    'the second to be seen walking',
    async () => {
      const way = ways.shift() ?? 'KeyS';
      ways.push(way);
      await second.press(`${way}:800`);
      const now = (await distance(first, ben)) ?? apart;
      return Math.abs(now - apart) > 0.1 || undefined;
    },
    60,
  );
  for (const { app } of players) expect(app.errors).toEqual([]);
}, 420_000);

test('an offline character comes into the shared world as it is, and the one at home stays', async () => {
  const player = await start(3);
  await player.fromTitle('New Game');
  await becomesAnybody(player);
  await wakes(player, false);
  await player.press('F9');
  const before = await player.look();
  await player.press('Escape');
  await player.window('Menu');
  await player.choose('Leave this game');
  await player.hears('Last saved');
  await player.choose('Exit');

  await signsIn(player);
  const { name } = JSON.parse(createFileStorage(storageOf(3)).getItem('corvel.saveinfo.0') ?? '') as {
    name: string;
  };
  await player.choose(name);
  await player.hears('is in the realm now');
  await player.choose(`${name}, Level 1`);
  await player.inWorld();
  expect(await player.look()).toEqual(before);
  await until('the service to have a save', async () => (await characterOf(3)).seq > 0 || undefined);
  expect(player.app.errors).toEqual([]);
}, 300_000);
