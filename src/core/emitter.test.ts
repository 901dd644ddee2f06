/*
 * Checks how an Emitter carries on when a listener throws.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from './emitter';

test('the other listeners are still called after one throws, and the error is reported', () => {
  // Without this mock the rejection would stay unhandled, and Vitest would fail the run.
  const reported = vi.spyOn(Promise, 'reject').mockReturnValue(Promise.resolve(undefined as never));
  const event = new Emitter<[number]>();
  const heard = vi.fn();
  const error = new Error('one feature fails');
  event.on(() => {
    throw error;
  });
  event.on(heard);
  event.emit(3);
  expect([heard.mock.calls, reported.mock.calls]).toEqual([[[3]], [[error]]]);
  reported.mockRestore();
});
