/*
 * Runs PitEscort against a fixed host that writes door openings, the led walk and the entry into
 * one log, so the tests see the order of these calls as well as their effect.
 */
import { expect, test, vi } from 'vitest';
import type { Vec3 } from '../../core/units';
import { type EscortHost, PitEscort } from './pitEscort';

const cell = { loadID: 'cell', centre: [9, 0, 0] as Vec3 };

function escort(given: Partial<EscortHost>) {
  const log: string[] = [];
  const host: EscortHost = {
    feet: () => [0, 0, 0],
    guards: () => [
      { dead: false, ai: { feet: [5, 0, 0] }, _pitPost: [7, 0, 0] },
      { dead: false, ai: { feet: [6, 0, 0] } },
      { dead: true, ai: { feet: [1, 0, 0] } },
    ],
    keeperPath: (from, to) => [from, to],
    // Each point of a path yields a door named after its x, and points with x below 4 share one
    // gate, so that different paths meet at the same door.
    openAlong: (path) => path.map(([x]) => ({ loadID: x < 4 ? 'gate' : `door${x}` })),
    openDoors: (doors) => void log.push(doors.map(({ loadID }) => loadID).join(' ')),
    openCell: () => true,
    wayToCell: () => [[8, 0, 0]],
    led: { begin: ({ timeoutMs }) => log.push(`led for ${timeoutMs}`) > 0 },
    entered: () => void log.push('entered'),
    now: () => 100,
    ...given,
  };
  return { log, pit: new PitEscort(host, cell) };
}

test("every door on the guards' way is opened once", () => {
  const both = escort({});
  both.pit.openDoors();
  expect(both.log).toEqual(['door5 gate door7 door6']);
  // Without a player position only ways to posts are left, so door6 of the guard without a post
  // drops out.
  const nobodyToFetch = escort({ feet: () => null });
  nobodyToFetch.pit.openDoors();
  expect(nobodyToFetch.log).toEqual(['door5 door7']);
});

test('the player is led into the cell, unless its door does not open', () => {
  const { log, pit } = escort({});
  // The clock says 100, so the time left is 50 - 100 = -50, which is raised to 1.
  pit.walkUntil = 50;
  expect([pit.enterCell(), pit.leg, log]).toEqual([true, 'cell', ['led for 1', 'entered']]);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const shut = escort({ openCell: () => false });
  expect([shut.pit.enterCell(), shut.pit.leg, shut.log]).toEqual([false, 'fetch', []]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});
