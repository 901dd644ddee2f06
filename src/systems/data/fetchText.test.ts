/*
 * Tests that `fetchTextWithTimeout` gives parsed JSON on success and null after various failures,
 * without rejecting.
 */
import { expect, test } from 'vitest';
import { fetchTextWithTimeout, type HttpClient } from './fetchText';

const says =
  (body: string, status = 200) =>
  async () =>
    new Response(body, { status });
/** Answers only when the request is aborted. */
const silent: HttpClient = (_, { signal }) =>
  new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));

// The error page has valid JSON, so only its status can make the result null.
test.each([
  ['a text', says('{"a":1}'), { a: 1 }],
  ['an error page', says('{"a":1}', 503), null],
  ['text that is not JSON', says('<html>'), null],
  ['a broken connection', () => Promise.reject(new Error('away')), null],
  ['no answer', silent, null],
] as const)('%s', async (_, reader, read) => {
  // The limit of 20 ms aborts the silent client quickly.
  expect(await fetchTextWithTimeout('https://here/', reader, 20)).toEqual(read);
});
