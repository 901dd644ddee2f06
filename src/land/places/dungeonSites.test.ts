/*
 * Runs the choice of dungeon sites over small made-up places and compares the picks, in order,
 * with the expected ones.
 */
import { expect, test } from 'vitest';
import { pickDungeonSites } from './dungeonSites';

const place = (mapId: number, blocks: number, side = 1, x = 5) =>
  ({
    mapTableData: { mapId },
    mapPixel: { x, y: 5 },
    exterior: { exteriorData: { width: side, height: side } },
    dungeon: blocks === 0 ? null : { blocks: Array.from({ length: blocks }) },
  }) as never;

/**
 * `island` matches `ruin` in size and dungeon blocks; besides its id, only the column -20 sets it
 * apart, and no case expects it.
 */
const [ruin, crypt, castle, house, island] = [
  place(1, 2),
  place(2, 1),
  place(3, 4, 3),
  place(4, 0),
  place(5, 2, 1, -20),
];

test.each([
  ['prefers separate dungeons', [castle, house, ruin, island, crypt], [], [ruin, crypt]],
  ['uses a castle if there is no other', [castle, house, ruin], [1], [castle]],
  ['finds none without dungeons', [house, island], [], []],
])('%s', (_, places, without: readonly number[], expected) => {
  expect(pickDungeonSites(places, (mapId) => without.includes(mapId))).toEqual(expected);
});
