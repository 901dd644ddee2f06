/*
 * Checks which sprites `ItemPiles` requests for dropped items, using fake renderers that record
 * the `createBillboardBatch` calls. The constructor starts loading textures and refreshes its
 * piles afterwards, so a pile seeded earlier gets its sprite only then.
 */
import { expect, it } from 'vitest';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { makeByName } from '../../rules/items/makeItem';
import { DROPPED } from '../../rules/items/pack';
import type { Stage } from '../stage';
import { HEAP_RECORD, ItemPiles } from './itemPiles';

it('a heap of dropped items is drawn as soon as its textures are loaded, and not before', async () => {
  const loaded = new Set<number>();
  const drawn: boolean[] = [];
  const renderer = {
    hasArchive: (archive: number) => loaded.has(archive),
    spriteSize: () => ({ w: 1, h: 1 }),
    createBillboardBatch: (archive: number) => {
      drawn.push(archive === LOOT_ARCHIVE && loaded.has(archive));
      return { release: () => {} };
    },
  };
  // Without this await, the archives would count as loaded before the constructor returns, and
  // `seedPile` would draw at once.
  const showArchives = async (archives: readonly number[]) => {
    await Promise.resolve();
    for (const archive of archives) loaded.add(archive);
  };
  const stage = { art: { renderer, showArchives }, things: { add: () => {} } } as unknown as Stage;
  const piles = new ItemPiles(stage, { name: () => '', open: () => {} });
  // Twelve exceeds `MAX_SPRITES` (7), so one heap sprite stands for all of them.
  const items = Array.from({ length: 12 }, () => makeByName('Dagger'));
  piles.seedPile(items, [0, 0, 0], { owner: DROPPED, record: HEAP_RECORD });
  expect(drawn).toEqual([]);
  // A timer fires after the pending promise callbacks, so the refresh has run by then.
  await new Promise((done) => setTimeout(done));
  expect(drawn).toEqual([true]);
});

it('dropped items keep the shape of their textures, and small ones are enlarged', () => {
  const drawn: unknown[] = [];
  const renderer = {
    // With every archive present, `seedPile` draws synchronously and the test needs no wait.
    hasArchive: () => true,
    spriteSize: (_: number, record: number) =>
      record === makeByName('Ring').templateIndex ? { w: 0.21, h: 0.14 } : { w: 0.9, h: 0.6 },
    createBillboardBatch: (...[, , size]: readonly unknown[]) => {
      drawn.push(size);
      return { release: () => {} };
    },
  };
  const art = { renderer, showArchives: async () => {} };
  const stage = { art, things: { add: () => {} } } as unknown as Stage;
  const piles = new ItemPiles(stage, { name: () => '', open: () => {} });
  const items = [makeByName('Greatsword'), makeByName('Ring')];
  piles.seedPile(items, [0, 0, 0], { owner: DROPPED, record: HEAP_RECORD });
  // The ring's longer side is 0.21, below the minimum of 0.42, so both sides are doubled; 0.9
  // stays as it is.
  expect(drawn).toEqual([
    { w: 0.9, h: 0.6 },
    { w: 0.42, h: 0.28 },
  ]);
});
