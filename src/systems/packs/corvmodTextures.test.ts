/*
 * Checks the order in which mods load and which of the game's textures a bundle's texture name
 * replaces.
 */
import { expect, it } from 'vitest';
import type { Corvmod } from './corvmodStore';
import { inLoadOrder, replacedByBundled } from './corvmodTextures';

/**
 * Needs refer to the bundle's name, not to the title.
 */
const mod = (title: string, ...needs: string[]): Corvmod => ({
  title,
  fingerprint: '',
  contents: { name: `${title}.bundle`, needs: needs.map((need) => `${need}.bundle`), pictures: [] },
});

// In the circle, a leaves the waiting set first, then places b, which no longer finds a waiting: b
// a.
it.each([
  ["in the player's order, new ones last", [mod('a'), mod('b'), mod('new')], ['b', 'a'], 'b a new'],
  ['after the mods that it depends on', [mod('a', 'b'), mod('b', 'c'), mod('c')], ['a', 'b', 'c'], 'c b a'],
  ['once, even if two depend on each other', [mod('a', 'b'), mod('b', 'a')], ['a', 'b'], 'b a'],
])('a mod loads %s', (_, mods, wished, order) => {
  expect(
    inLoadOrder(mods, wished)
      .map(({ title }) => title)
      .join(' '),
  ).toBe(order);
});

// Without a record the layer becomes the record, with frame 0; after 16_3 it is the frame.
it.each([
  ['16_3-0', '16_3-0'],
  ['102[5]', '102_5-0'],
  ['102-List[5]', '102_5-0'],
  ['16_3[2]', '16_3-2'],
  ['16_3-0_Normal', undefined],
  ['bark', undefined],
])("a bundle's texture %s replaces %s", (name, key) => {
  expect(replacedByBundled(name)).toBe(key);
});
