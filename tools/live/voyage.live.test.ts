/** From a harbour to the pay, by keys: a boat, her crew, a cargo, somebody who wants it, and a quay on the other side. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
});

interface Voyage {
  readonly boat: string;
  readonly crew: number;
  readonly contracts: readonly { readonly kind: string; readonly port: string; readonly pay: number }[];
  readonly log: readonly string[];
}

test('a boat is bought and manned, takes a cargo aboard, gets past whoever wants it, and is paid for it', async () => {
  const query = 'hands&place=harbour&purse=12000';
  player = await KeyPlayer.start({ dataFolder: path.resolve('build/province'), query }, 240);
  const { read } = player;
  const hands = <T>(deed: string) => read.call(player, `seaHands.${deed}`) as Promise<T>;
  const look = () => hands<Voyage>('look()');
  const goAboard = () =>
    expect
      .poll(async () => (await player!.does('use', 'thing', 'Large Boat')) && (await look()).boat, {
        timeout: 60_000,
      })
      .toBe('Large Boat');

  await player.askFor('I want a boat.');
  await player.choose('Buy a Large Boat');
  await player.choose('Yes');
  await player.choose('Take hands aboard');
  await player.press('PageDown');
  await player.choose('Bring');
  await player.press('Escape');
  await player.press('Escape');
  await player.window('');
  const [cargo] = (await look()).contracts;
  expect(cargo).toMatchObject({ kind: 'delivery' });

  await goAboard();
  expect(await look()).toMatchObject({ boat: 'Large Boat', crew: 6 });
  const { gold } = await player.look();
  const met: string[] = [];
  for (let leg = 0; met.at(-1) !== 'arrived' && leg < 8; leg++) {
    met.push(await hands(`sail(${JSON.stringify(cargo!.port)})`));
    if (met.at(-1) !== 'hunted') continue;
    met.push(await hands('fight()'));
    if (met.at(-1) !== 'boarded') continue;
    while ((await player.look()).foes > 0 && (await player.does('fight', '')));
    await goAboard();
  }
  expect(met).toContain('hunted');
  expect(met.at(-1)).toBe('arrived');
  await expect.poll(async () => (await look()).contracts, { timeout: 120_000 }).toEqual([]);
  expect((await player.look()).gold).toBeGreaterThanOrEqual(gold + cargo!.pay);
  expect(player.app.errors).toEqual([]);
}, 900_000);
