/*
 * Dresses hundreds of looks through one cache with a fake renderer, tracking which archives stay
 * loaded as looks come and go.
 */
import { expect, it } from 'vitest';
import type { TextureArchive } from '../../assets/records';
import type { PeerLook } from '../../rules/online/looks';
import { WornFigures } from './wornFigure';

it('unused outfits are released, and visible ones stay', async () => {
  const up = new Set<number>();
  const shown = new Set<number>();
  const renderer = {
    addArchive: ({ archive }: TextureArchive) => up.add(archive),
    // False for a visible archive makes the cache keep its entry and try again on later calls.
    removeArchive: (archive: number) => !shown.has(archive) && up.delete(archive),
  };
  const figures = new WornFigures({ renderer, data: { archive: async () => ({ recordCount: 0 }) } } as never);
  const wearing = (worn: number) =>
    figures.archiveOf({ race: 'breton', gender: 'male', worn: `${worn}`, figure: 0 } as unknown as PeerLook);
  const friend = await wearing(0);
  shown.add(friend);
  for (let stranger = 1; stranger < 500; stranger++) await wearing(stranger);
  // The 64 most recent looks and the visible friend remain, 65 in all.
  expect(up.size).toBeLessThan(100);
  expect(up.has(friend)).toBe(true);
  expect(await wearing(0)).toBe(friend);
  expect(up.has(await wearing(1))).toBe(true);
  // In a crowded town, people are dressed before they become visible.
  for (let neighbour = 0; neighbour < 100; neighbour++) shown.add(await wearing(neighbour));
  // With 100 visible looks nothing older can be freed, but eviction stops before the newest 64
  // entries, so this one survives the next call.
  const coming = await wearing(1000);
  await wearing(1001);
  expect(up.has(coming)).toBe(true);
});
