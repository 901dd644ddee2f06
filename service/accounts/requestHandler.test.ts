/*
 * Drives the handler with a stub database and a clock fixed at 0, to check the job loop and the
 * invitation limit.
 */
import { expect, test, vi } from 'vitest';
import type { Database } from '../database/database';
import { RequestHandler } from './requestHandler';

test('a background job that fails is logged by its name, and the others run', async () => {
  vi.useFakeTimers();
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const begin = vi.fn().mockRejectedValue(new Error('disk full'));
  // The constructor starts the interval, so fake timers must be installed before it; 60 seconds
  // then fire one round of jobs.
  const answering = new RequestHandler({ begin } as unknown as Database, () => 0);
  await vi.advanceTimersByTimeAsync(60_000);
  answering.end();
  vi.useRealTimers();
  // An error that counted as an unavailable database would end the round after one call.
  expect(begin.mock.calls.length).toBeGreaterThan(4);
  expect(logged).toHaveBeenCalledTimes(begin.mock.calls.length);
  expect(logged).toHaveBeenCalledWith('[service] job endAuctions failed:', expect.any(Error));
});

test('a party can be invited at once, but not everybody in the world', () => {
  const answering = new RequestHandler({} as Database, () => 0);
  // Each invite comes from its own device, so only limits shared by the address can refuse it.
  const invites = Array.from({ length: 500 }, (_, device) =>
    answering.countRequest('partyInvite', `${device}`, 'here'),
  );
  answering.end();
  expect([invites.indexOf(false) > 20, invites.at(-1)]).toEqual([true, false]);
  expect(answering.countRequest('party', 'another', 'here')).toBe(true);
});
