/*
 * Checks that one search gathers trees from the land, the town's blocks and the wilderness site as
 * scene positions, leaving out a bush, a flat from another archive and a tree out of reach.
 */
import { expect, test } from 'vitest';
import { BLOCK_NATURE_ARCHIVE, DECOR_ARCHIVE } from '../../core/codes/textures';
import { FIRST_BUSH, FIRST_TREE } from '../../core/codes/trees';
import type { SoftBody } from '../../player/playerMotor';
import { Trunks } from './trunks';

test('trees of the land, of towns and of sites in the wilderness have trunks', () => {
  const tree = { archive: BLOCK_NATURE_ARCHIVE, record: FIRST_TREE };
  const flats = [
    { ...tree, position: [3, 0, 4] },
    { ...tree, record: FIRST_BUSH, position: [4, 0, 4] },
    { archive: DECOR_ARCHIVE, record: FIRST_TREE, position: [5, 0, 4] },
    { ...tree, position: [60, 0, 4] },
  ];
  const here = {
    ground: { plants: Float32Array.of(11, 7, 12, FIRST_TREE, 1, 0, 0), placeLevel: 20 },
    plan: { blocks: [{ x: 10, z: 10, block: { scenery: { flats } } }] },
    wild: { site: { position: [12, 30, 8] }, plants: [{ ...tree, position: [0, 1, 0] }] },
  };
  const trunks = new Trunks({
    current: { x: 5, y: 5 },
    here: here as never,
    pixelTranslation: () => [100, 0, 200],
  });
  const near: SoftBody[] = [];
  // The point is 12 m along x and z from the corner. The town's tree adds corner, block and flat,
  // with the place level as height: 100 + 10 + 3, 20, 200 + 10 + 4.
  trunks.addNear([112, 0, 212], 5, near);
  expect(near.map(({ feet }) => feet)).toEqual([
    [111, 7, 212],
    [113, 20, 214],
    [112, 31, 208],
  ]);
});
