/** Sessions over connections that delay, lose and swallow answers. */

import { expect, test } from 'vitest';
import { place } from './testing/realm';
import { changeRooms } from './testing/roomChanges';

test('ten seconds after a bad connection is well again, client and relay name the same room', async () => {
  const seed = Number(process.env['CORVEL_SEED'] ?? Date.now() % 1e6);
  console.log(`CORVEL_SEED=${seed}`);
  expect(await changeRooms(place, seed, { players: 24, rounds: 1, seconds: 12 })).toEqual([]);
}, 60_000);
