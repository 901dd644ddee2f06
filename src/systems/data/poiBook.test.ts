import { expect, test } from 'vitest';
import type { Poi } from '../../rules/property/poi';
import { memoryStorage } from '../pageStorage';
import { PoiBook } from './poiBook';
import { PoiCache } from './poiCache';

const place = (name: string): Poi => ({
  id: 'a',
  name,
  pixel: { x: 1, y: 1 },
  middle: [0, 0],
  parts: [],
  lights: [],
});

/** The used part of a browser's cache. */
function fakeCaches() {
  const kept = new Map<string, Response>();
  const cache = {
    // A Response body can be read only once; cloning keeps the stored one readable for later
    // calls.
    match: async (address: string) => kept.get(address)?.clone(),
    put: async (address: string, response: Response) => void kept.set(address, response),
  };
  return { kept, provider: { open: async () => cache } as unknown as CacheStorage };
}

const full = {
  ...memoryStorage(),
  setItem: () => {
    throw new Error('no room');
  },
};

test('the places survive the loss of either copy, and the newer copy is used', async () => {
  const { kept, provider } = fakeCaches();
  const storage = memoryStorage();
  // Makes a new PoiBook each time, so the names come from the stored copies and not from the state
  // of an earlier instance.
  const names = async (at = storage, caches: CacheStorage | undefined = provider) =>
    (await new PoiBook(at, PoiCache(caches)).read()).map(({ name }) => name);

  const book = new PoiBook(storage, PoiCache(provider));
  expect(await book.write([place('Camp')])).toBe(true);
  expect(await names(memoryStorage())).toEqual(['Camp']);
  const older = new Map(kept);
  await book.write([place('Castle')]);
  // Puts edition 1 back into the cache while the storage holds edition 2, so read has to pick
  // Castle.
  kept.clear();
  for (const [address, response] of older) kept.set(address, response);
  expect(await names()).toEqual(['Castle']);
  kept.clear();
  expect(await names()).toEqual(['Castle']);
});

test('a full storage does not matter if there is a cache; without both, writing fails', async () => {
  expect(await new PoiBook(full, PoiCache(fakeCaches().provider)).write([place('Camp')])).toBe(true);
  expect(await new PoiBook(full, undefined).write([place('Camp')])).toBe(false);
  expect(await new PoiBook(memoryStorage(), undefined).write([place('Camp')])).toBe(true);
});
