/*
 * Runs the real client on storage in memory, with a function in place of `fetch` that supplies the
 * replies. The tests set an address, ask, and then look at the answer, the stored session or the
 * requested URLs. They cover which address gets a guest's session back, how refusals and stalled
 * answers are handled, and which code a failed connection gives.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { memoryStorage } from '../../systems/pageStorage';
import { AccountClient } from './accountClient';

afterEach(() => void vi.useRealTimers());

/**
 * A key has exactly 43 characters; `setAddress` refuses an address with a key of another length.
 */
const [KEY, OTHER_KEY] = ['k'.repeat(43), 'o'.repeat(43)];
const session = { token: 'secret', relay: 'wss://192.168.0.2:4190/relay', name: 'Wanderer1', guest: true };
const replying = (reply: object) => vi.fn(async () => new Response(JSON.stringify(reply)));

test('a guest comes back to their account after visits elsewhere, also if the host has another address', async () => {
  const request = replying({ ok: true, session });
  const client = new AccountClient(memoryStorage(), request);
  client.setAddress(`https://192.168.0.2:4190/#${KEY}`);
  await client.ask('guest');
  const tokenAt = (address: string) => {
    expect(client.setAddress(address)).toBe(true);
    return client.session?.token;
  };
  expect(tokenAt(`https://play.example.org/#${OTHER_KEY}`)).toBeUndefined();
  // Somebody else could have a certificate for this one, and name the friend's key.
  expect(tokenAt(`https://evil.example.org/#${KEY}`)).toBeUndefined();
  expect(tokenAt(`https://192.168.0.7:4190/#${OTHER_KEY}`)).toBeUndefined();
  // The key of the first visit finds the session at a new numeric address, and its relay must then
  // point to that host.
  expect(tokenAt(`https://192.168.0.9:4190/#${KEY}`)).toBe('secret');
  expect(client.session?.relay).toBe('wss://192.168.0.9:4190/relay');
  expect(tokenAt(`https://192.168.0.2:4190/#${KEY}`)).toBe('secret');
});

test('a guest who was signed out by mistake gets the same account again', async () => {
  const request = replying({ ok: true, session });
  const client = new AccountClient(memoryStorage(), request);
  client.setAddress(`https://192.168.0.2:4190/#${KEY}`);
  await client.ask('guest');
  request.mockResolvedValueOnce(new Response(JSON.stringify({ ok: false, code: 'auth' })));
  await client.ask('characters');
  expect(client.session).toBeNull();
  // The server is still starting when the player first tries again.
  request.mockResolvedValueOnce(new Response(JSON.stringify({ ok: false, code: 'maintenance' })));
  // While resuming, only an 'auth' refusal drops the stored session. This one is passed on, and
  // the session stays for the next try.
  expect(await client.ask('guest')).toMatchObject({ code: 'maintenance' });
  request.mockClear();
  expect(await client.ask('guest')).toMatchObject({ ok: true });
  expect(client.session?.token).toBe('secret');
  // The stored secret was confirmed with 'record' alone, so no 'guest' request went out.
  expect(request.mock.calls.map(([url]: unknown[]) => url)).toEqual([
    'https://192.168.0.2:4190/account/record',
  ]);
});

test('an answer that arrives slowly is read to its end, and one that stops is not waited for', async () => {
  vi.useFakeTimers();
  const parts = ['{"ok":true,', '"characters":', '[]', '}'].map((part) => new TextEncoder().encode(part));
  const slowly = (count: number) => async (_url: unknown, init?: RequestInit) => {
    let sent = 0;
    const body = new ReadableStream<Uint8Array>({
      // The real `fetch` breaks off the body on abort. This stream must do it itself, or the read
      // would never end.
      start: (stream) => init?.signal?.addEventListener('abort', () => stream.error(new Error('aborted'))),
      async pull(stream) {
        await new Promise((resolve) => setTimeout(resolve, 10_000));
        if (sent < count) stream.enqueue(parts[sent++]!);
        else if (count === parts.length) stream.close();
        else await new Promise(() => {});
      },
    });
    return new Response(body);
  };
  // Four parts come 10 s apart and the stream closes at 50 s; each part renews the 15 s limit, so
  // it never runs out. With two parts the last comes at 20 s and the abort at 35 s, and the
  // repeated request ends the same way at 70 s.
  for (const [count, answer] of [
    [4, { ok: true, characters: [] }],
    [2, { ok: false, code: 'offline' }],
  ] as const) {
    const client = new AccountClient(memoryStorage(), slowly(count) as typeof fetch);
    client.setAddress(`https://192.168.0.2/#${KEY}`);
    const asked = client.ask('characters');
    await vi.advanceTimersByTimeAsync(120_000);
    expect(await asked).toMatchObject(answer);
  }
});

test('a player who cannot reach a new server is told to check the address, if it has no key', async () => {
  const client = new AccountClient(memoryStorage(), () => Promise.reject(new TypeError('Failed to fetch')));
  client.setAddress('https://192.168.0.2:4190');
  expect(await client.ask('guest')).toMatchObject({ code: 'unreached' });
  // The address is unchanged, but its key is still stored, and that alone changes the code.
  client.setAddress(`https://192.168.0.2:4190/#${KEY}`);
  expect(await client.ask('guest')).toMatchObject({ code: 'offline' });
});
