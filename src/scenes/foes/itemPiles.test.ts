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
    createBillboardBatch: (archive: number) => {
      drawn.push(archive === LOOT_ARCHIVE && loaded.has(archive));
      return { release: () => {} };
    },
  };
  const showArchives = async (archives: readonly number[]) => {
    await Promise.resolve();
    for (const archive of archives) loaded.add(archive);
  };
  const stage = { art: { renderer, showArchives }, things: { add: () => {} } } as unknown as Stage;
  const piles = new ItemPiles(stage, { name: () => '', open: () => {} });
  const items = Array.from({ length: 12 }, () => makeByName('Dagger'));
  piles.seedPile(items, [0, 0, 0], { owner: DROPPED, record: HEAP_RECORD });
  expect(drawn).toEqual([]);
  await new Promise((done) => setTimeout(done));
  expect(drawn).toEqual([true]);
});
