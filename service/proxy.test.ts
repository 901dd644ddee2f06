/** Players who come through a load balancer. */

import { type AddressInfo, connect, createServer } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { LOOK } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { networkOf } from './proxy';
import { join, start, until } from './testing/realm';

const ends: (() => void)[] = [];
afterAll(() => {
  for (const end of ends) end();
});

/** A balancer that takes all its players for people at `address`. */
async function balance({ address: url, cert }: Place, address: string): Promise<Place> {
  const balancer = createServer((player) => {
    const service = connect(Number(new URL(url).port), '127.0.0.1');
    for (const socket of [player, service]) socket.on('error', () => {}).setNoDelay();
    service.write('PROXY TC');
    // The rest of the line comes in one piece with what the player sends.
    player.once('data', (hello: Buffer) => {
      service.write(Buffer.concat([Buffer.from(`P4 ${address} 127.0.0.1 5000 4190\r\n`), hello]));
      player.pipe(service).pipe(player);
    });
  });
  ends.push(() => balancer.close());
  await new Promise<void>((resolve) => balancer.listen(0, '127.0.0.1', resolve));
  return { address: `https://127.0.0.1:${(balancer.address() as AddressInfo).port}`, cert };
}

test('behind a balancer, passwords are counted for each player', async () => {
  const now = Date.now();
  const { place } = await start({ behindProxy: true, now: () => now });
  const codes: string[][] = [];
  for (const address of ['198.51.100.1', '198.51.100.2', '198.51.100.3']) {
    const { service, client } = await join('Ann', await balance(place, address));
    client.enter('land.1', LOOK);
    await until(() => client.status === 'open');
    const guess = async () => {
      const answer = await service.ask('signIn', { name: 'Somebody', password: 'a guess' });
      return answer.ok ? 'ok' : answer.code;
    };
    codes.push(await Promise.all(Array.from({ length: 11 }, guess)));
  }
  const wrong = codes.map((all) => all.filter((code) => code === 'badLogin').length);
  expect(wrong).toEqual([10, 10, 10]);
});

test('without the line of a balancer nobody gets in', async () => {
  const { place } = await start({ behindProxy: true });
  await expect(join('Ann', place)).rejects.toThrow('unreached');
});

test('all addresses of a household count as one', () => {
  const networks = ['::ffff:10.0.0.7', '10.0.0.7', '2001:db8:1:2:3::4', '2001:db8:1:2::', 'fe80::1'].map(
    networkOf,
  );
  expect(networks).toEqual(['10.0.0.7', '10.0.0.7', '2001:db8:1:2', '2001:db8:1:2', 'fe80:0:0:0']);
});
