/*
 * Takes cell lists in the older save form through reading, exploring, writing and reading again,
 * and expects the same cells at each load.
 */
import { expect, it } from 'vitest';
import { readSaved, type Unread } from '../../core/schema';
import type { ColliderQueries } from '../../physics/collider';
import { ExploredMap, SAVED_MAP } from './exploredMap';

it('an explored map is the same after loading, also from the cell lists of older saves', () => {
  // The negative cells make the packed floor start at column -12 and row -40; the empty list must
  // load as no cells.
  const old = { '-1': ['4,3', '-12,7', '30,-40', '4,4'], 2: [] };
  const unread: Unread[] = [];
  const map = new ExploredMap(readSaved(SAVED_MAP, old, unread));
  expect(unread).toEqual([]);
  expect(new Set(map.floors.get(-1))).toEqual(new Set(old['-1']));
  expect(map.cellsOf(2)).toEqual([]);
  // Cells explored after loading are saved as well.
  const before = map.write();
  // Exploring has to drop the packed form that the earlier write kept, or the new floor 0 would be
  // missing.
  map.explore([0, 0, 0], [0, 0, 0], { raycast: () => 6 } as unknown as ColliderQueries);
  const again = new ExploredMap(readSaved(SAVED_MAP, JSON.parse(JSON.stringify(map.write())), unread));
  expect(again.floors.get(0)?.size).toBeGreaterThan(20);
  expect(again.floors).toEqual(map.floors);
  expect(map.write()).not.toEqual(before);
});
