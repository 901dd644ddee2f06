/*
 * Checks that the time limit on the release list counts silence and not total duration, by giving
 * `Releases.latest` a response whose parts arrive on a fake clock.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { releaseList } from '../../tools/release/list';
import { releaseServiceAt } from './releaseFiles';
import { Releases } from './releases';

const SERVICE = 'https://releases.example';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// At 6000 ms each, three parts and the close take 24 seconds, yet no gap reaches the limit of 10
// seconds. At 11,000 ms the limit passes before the first part, so `latest` returns null and the
// tag is undefined.
test.each([
  ['arrives slowly is read', 6000, 'app-v1.1.0'],
  ['stops arriving is given up', 11_000, undefined],
])('a list of releases that %s', async (_, msPerPart, tag) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.spyOn(console, 'warn').mockReturnValue();
  const list = releaseList([{ version: '1.1.0', body: '', publishedAt: '', files: [] }], SERVICE);
  const parts = [list.slice(0, 50), list.slice(50, 100), list.slice(100)];
  vi.stubGlobal('fetch', async (_address: string, { signal }: { signal: AbortSignal }) => {
    const body = new ReadableStream<Uint8Array>({
      // A hand-made response is not tied to the signal, so the abort has to fail its body here.
      start: (controller) => signal.addEventListener('abort', () => controller.error(signal.reason)),
      async pull(controller) {
        await new Promise((resolve) => setTimeout(resolve, msPerPart));
        if (signal.aborted) return;
        const part = parts.shift();
        if (part === undefined) controller.close();
        else controller.enqueue(new TextEncoder().encode(part));
      },
    });
    return new Response(body);
  });
  const facts = { platform: 'linux', packaged: true, portable: false };
  const latest = new Releases(releaseServiceAt(SERVICE), null, facts).latest();
  await vi.advanceTimersByTimeAsync(60_000);
  expect((await latest)?.tag).toBe(tag);
});
