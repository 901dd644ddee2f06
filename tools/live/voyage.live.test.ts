/** A paid voyage, by keyboard: a boat, a crew, a cargo, and its delivery. */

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
}

test('a boat is bought and manned, takes on a cargo, and is paid at its destination', async () => {
  const query = 'hands&place=harbour&purse=12000';
  player = await KeyPlayer.start({ dataFolder: path.resolve('build/province'), query }, 240);
  await player.disableRendering();
  const { read } = player;
  const hands = <T>(deed: string) => read.call(player, `seaHands.${deed}`) as Promise<T>;
  const look = () => hands<Voyage>('look()');
  const goAboard = () =>
    expect
      .poll(async () => (await player!.act('use', 'thing', 'Large Boat')) && (await look()).boat, {
        timeout: 60_000,
      })
      .toBe('Large Boat');

  await player.askAnyone('I want a boat.');
  await player.choose('Buy a Large Boat');
  await player.choose('Yes');
  await player.choose('Take hands aboard');
  await player.press('PageDown');
  await player.choose('Bring');
  await player.press('Escape');
  await player.press('Escape');
  await player.waitForWindow('');
  const [cargo] = (await look()).contracts;
  expect(cargo).toMatchObject({ kind: 'delivery' });

  await goAboard();
  expect(await look()).toMatchObject({ boat: 'Large Boat', crew: 6 });
  const { gold } = await player.look();
  await hands('calmSea()');
  expect(await hands(`sail(${JSON.stringify(cargo!.port)})`)).toBe('arrived');
  await expect.poll(async () => (await look()).contracts, { timeout: 120_000 }).toEqual([]);
  expect((await player.look()).gold).toBeGreaterThanOrEqual(gold + cargo!.pay);
  expect(player.app.errors).toEqual([]);
}, 900_000);
