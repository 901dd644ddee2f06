/*
 * Checks how keys for parts are derived from wished names, and how stored places are read back.
 * Reading builds on the keys: each part is named against those already read, so order decides who
 * keeps a plain key.
 */
import { expect, test } from 'vitest';
import type { UnknownRecord } from '../../core/loose';
import { partKeyFrom, readPois } from './poi';

const placeWith = (...keys: readonly string[]) => ({ parts: keys.map((key) => ({ key })) });

test.each([
  ['Été Nord!', [], 'ete-nord'],
  ['Stool', ['stool'], 'stool-2'],
  ['Stool', ['stool', 'stool-2'], 'stool-3'],
  ['´`!', [], 'part'],
  [undefined, ['part'], 'part-2'],
  ['_-Under the Oak-', [], 'under-the-oak'],
  ['x'.repeat(40), [], 'x'.repeat(28)],
  // Cut at the end of a word, so that the key does not end with a dash.
  [`${'x'.repeat(27)} y`, [], `${'x'.repeat(27)}--2`],
])('a part named "%s" next to %j gets the key %s', (wished, taken, key) => {
  expect(partKeyFrom(placeWith(...taken), wished)).toBe(key);
});

test('a damaged list keeps everything valid, and pieces that are not in the catalogue', () => {
  const part = { key: 'a', at: [1, 0, 2], turn: 10, size: 99 };
  const place = {
    id: 'here',
    name: 'Here',
    pixel: { x: 10, y: 20 },
    middle: [5, 5],
    parts: [
      { ...part, kind: 'piece', piece: 'flyingCarpet' },
      { ...part, kind: 'portal', exit: ['far', 0, 0] },
      { ...part, kind: 'note', at: [1, null] },
      { ...part, kind: 'trapdoor' },
    ],
    lights: [{ at: [0, 2, 0], reach: 1e9, hue: 'ultraviolet' }, 7],
  };
  // Its pixel lies off the map, so it is handed back through the unread list, while the repeated
  // id is dropped without a trace.
  const off = { ...place, id: 'off', pixel: { x: 1e6, y: 0 } };
  const unread: UnknownRecord[] = [];
  const read = readPois([place, { ...place, name: 'Twice' }, off, null], unread);
  expect(read).toHaveLength(1);
  expect(unread).toEqual([off]);
  expect(readPois(read, [])).toEqual(read);
  // The note has a broken position and the trapdoor an unknown kind; both stay with the place as
  // raw records.
  expect(read[0]?.unread).toEqual(place.parts.slice(2));
  // Both parts ask for the key "a", so the second becomes "a-2". Size 99 is limited to 4.
  expect(read[0]?.parts).toEqual([
    { key: 'a', at: [1, 0, 2], turn: 10, size: 4, kind: 'piece', piece: 'flyingCarpet' },
    { key: 'a-2', at: [1, 0, 2], turn: 10, size: 4, kind: 'portal', exit: null },
  ]);
  expect(read[0]?.lights).toEqual([{ at: [0, 2, 0], reach: 30, hue: 'lamp' }]);
});
