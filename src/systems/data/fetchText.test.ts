import { expect, test } from 'vitest';
import { fetchTextWithTimeout, type HttpClient } from './fetchText';

const says =
  (body: string, status = 200) =>
  async () =>
    new Response(body, { status });
/** Answers when it is told to stop, as a line does that hangs. */
const silent: HttpClient = (_, { signal }) =>
  new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));

test.each([
  ['a text', says('{"a":1}'), { a: 1 }],
  ['an error page', says('{"a":1}', 503), null],
  ['no text of ours', says('<html>'), null],
  ['a broken line', () => Promise.reject(new Error('away')), null],
  ['nobody who answers', silent, null],
] as const)('%s', async (_, reader, read) => {
  expect(await fetchTextWithTimeout('https://here/', reader, 20)).toEqual(read);
});
