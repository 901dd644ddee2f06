/*
 * Checks that `readNumbered` puts each row at the index of its number and rejects repeated or
 * skipped numbers.
 */
import { expect, it } from 'vitest';
import { readNumbered, text, whole } from './table';

const read = (...rows: string[]) =>
  readNumbered('test', ['number,key', ...rows].join('\n'), { number: whole, key: text });

it('numbered rows are found by their number, in whatever order they are written', () => {
  expect(read('0,heal', '2,light', '1,cure').map(({ key }) => key)).toEqual(['heal', 'cure', 'light']);
});

// Rows are sorted first: 0, 1, 1 fails at index 2, and 0, 2 at index 1.
it.each([
  [['0,heal', '1,cure', '1,light'], 'two rows have the number 1'],
  [['0,heal', '2,light'], 'no row has the number 1'],
])('%j is refused: %s', (rows, fault) => {
  expect(() => read(...rows)).toThrow(`[tables] test: ${fault}`);
});
