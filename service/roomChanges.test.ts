/** Sessions over connections that delay, lose and swallow answers. */

import { expect, test } from 'vitest';
import { place } from './testing/realm';
import { changeRooms } from './testing/roomChanges';

const MINUTES = Number(process.env['CORVEL_MINUTES'] ?? 0);
const SECONDS = 12;
/** With ten seconds to recover, and some to check. */
const ROUNDS = Math.max(1, Math.round((MINUTES * 60) / (SECONDS + 13)));

test(
  'ten seconds after a bad connection is well again, client and relay name the same room',
  async () => {
    const seed = Number(process.env['CORVEL_SEED'] ?? Date.now() % 1e6);
    console.log(`CORVEL_SEED=${seed}`);
    expect(await changeRooms(place, seed, { players: 24, rounds: ROUNDS, seconds: SECONDS })).toEqual([]);
  },
  60_000 + MINUTES * 120_000,
);
