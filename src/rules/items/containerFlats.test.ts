/*
 * Checks which sprites count as containers and what the loot archive's records are called.
 */
import { expect, test } from 'vitest';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { t } from '../../text/textManager';
import { containerName, holdsThings, isContainerFlat } from './containerFlats';

// An id is archive * 100 + record: 41_150 is record 50 of archive 411, though record 50 does open
// in archive 410.
test.each([
  ['any cupboard', 41_877, true],
  ['a chest of drawers', 41_003, true],
  ['a table', 41_005, false],
  ['a record of the next archive', 41_150, false],
])('%s is a container: %s %s', (_, id, holds) => expect(isContainerFlat(id)).toBe(holds));

test('a record above 99 is not taken for a container of the next archive', () => {
  // Without the limit, 417 * 100 + 100 = 41_800 would pass as record 0 of archive 418.
  expect(holdsThings({ archive: 417, record: 100 })).toBe(false);
});

test.each([
  [1, 'Chest'],
  [8, 'Wardrobe'],
  [9, 'Chest of drawers'],
  [10, 'Bookcase'],
  [11, 'Crate'],
])('record %d of the loot archive is called %s', (record, name) => {
  expect(t(containerName({ archive: LOOT_ARCHIVE, record }) ?? '')).toBe(name);
});
