/*
 * Checks the notes in the destination list: offerWays hands its list to a mocked showServices, and
 * the test reads the rows from that call.
 */
import { expect, test, vi } from 'vitest';
import { testCharacter } from '../../rules/testCharacter';
import type { ServiceListHost } from '../../ui/trade/serviceList';
import { testWorld } from '../testWorld';
import { offerWays } from './fares';

/**
 * Hoisted because vitest moves vi.mock above the imports, where an ordinary constant would not
 * exist yet.
 */
const showServices = vi.hoisted(() => vi.fn<(host: ServiceListHost) => void>());
vi.mock('../../ui/trade/serviceList', () => ({ showServices }));

// From 16:00, 2 hours give 18:00 and 8 hours give 0:00.
test('destinations of a carriage show the arrival time, and that gates are shut then', () => {
  const world = testWorld({ player: testCharacter(), minutes: () => 16 * 60 });
  const way = { name: 'Here', region: 'There', pixel: { x: 1, y: 1 }, price: 5 };
  const ways = [2, 8].map((hours) => ({ ...way, minutes: hours * 60 }));
  offerWays(world, { catchUp: () => {} } as never, 'Carriage', ways, vi.fn());
  const notes = showServices.mock.calls[0]![0].services().map(({ note }) => note);
  expect(notes).toEqual([
    'There, 2 hours · You arrive at 18:00.',
    'There, 8 hours · You arrive at 0:00, when gates and shops are shut.',
  ]);
});
