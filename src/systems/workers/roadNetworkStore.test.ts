/*
 * Tests the store, and the cache of rivers on top of it, against a small in-memory database. Its
 * requests answer in microtasks, and a transaction collects its writes and copies them to the
 * shared values only when its last request is done. Each test creates its own database, so no
 * values pass from one test to another.
 */
import { expect, it } from 'vitest';
import { roadNetworkStore } from './roadNetworkStore';
import { cachedWaterways } from './waterwaysCache';

interface Asked {
  result?: unknown;
  onsuccess?: () => void;
}

/** The used part of IndexedDB. An aborted transaction changes nothing. */
function database(values = new Map<string, unknown>()) {
  const ask = (result: unknown, then = () => {}): Asked => {
    const request: Asked = { result };
    // Delayed so that the caller can set `onsuccess` on the returned request first.
    queueMicrotask(() => {
      request.onsuccess?.();
      then();
    });
    return request;
  };
  const transaction = () => {
    const written = new Map<string, unknown>();
    // Requests of this transaction that are not answered yet. `onsuccess` runs before the count
    // drops, so a `put` made in it raises the count from 1 to 2 and keeps the transaction open.
    let underWay = 0;
    const own = { oncomplete: () => {}, onabort: () => {}, abort: () => {}, objectStore: () => store };
    own.abort = () => {
      written.clear();
      own.onabort();
    };
    const answer = (result: unknown) => {
      underWay++;
      return ask(result, () => {
        if (--underWay > 0) return;
        for (const [key, value] of written) values.set(key, value);
        own.oncomplete();
      });
    };
    const store = {
      transaction: own,
      get: (key: string) => answer(values.get(key)),
      put: (value: unknown, key: string) => {
        written.set(key, value);
        return answer(key);
      },
    };
    return own;
  };
  const opened = { transaction, close: () => {}, objectStoreNames: { contains: () => true } };
  return { open: () => ask(opened) } as unknown as IDBFactory;
}

it('returns stored values', async () => {
  const store = roadNetworkStore(database())!;
  // The elements are awaited from left to right: a missing key reads as null, writing returns the
  // key, and the last read finds the new value.
  expect([await store.get('west'), await store.set('west', 1), await store.get('west')]).toEqual([
    null,
    'west',
    1,
  ]);
});

// Columns: name, change, expected answer, and the value stored afterwards. Each case starts from
// 7, so only the first one ends with 8.
it.each([
  ['a new value', (old: unknown) => Number(old) + 1, 8, 8],
  ['nothing', () => undefined, null, 7],
  ['a promise', async () => 9, null, 7],
  [
    'a failure',
    () => {
      throw new Error('no way');
    },
    null,
    7,
  ],
])('a change that returns %s', async (_, change, answer, left) => {
  const store = roadNetworkStore(database(new Map([['west', 7]])))!;
  expect([await store.update('west', change), await store.get('west')]).toEqual([answer, left]);
});

it('works without a database, or with one that cannot be opened', async () => {
  // `open` throws at once instead of reporting an error event. The store exists, but its answers
  // are null.
  const shut = {
    open: () => {
      throw new Error('shut');
    },
  } as unknown as IDBFactory;
  expect(roadNetworkStore(null)).toBeNull();
  expect(await roadNetworkStore(shut)!.get('west')).toBeNull();
});

it('calculates rivers once for a land, and again for another', async () => {
  const store = roadNetworkStore(database());
  const plane = (value: number) => new Uint8Array(4).fill(value);
  let found = 0;
  const lay = () => ({ rivers: plane(++found), streams: plane(0) });
  const riversOf = async (height: number) => {
    const none = plane(0);
    const map = { heights: plane(height), climates: plane(1), places: none, roads: none, tracks: none };
    return (await cachedWaterways(map, lay, store)).rivers[0];
  };
  // `found` counts the calculations. The second request for height 5 gets the stored 1; height 6
  // has another fingerprint, so the rivers are laid again and give 2.
  expect([await riversOf(5), await riversOf(5), await riversOf(6), await riversOf(6)]).toEqual([1, 1, 2, 2]);
});
