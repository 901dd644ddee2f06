/** Reads the tables of docs/rules.md, whose figures the balance is compared with. */

import rulesPage from '../../docs/rules.md?raw';

type Range = readonly [least: number, most: number];

/** Rows with this many columns of figures: the name of each, and its ranges. */
export function meantRanges(
  columns: number,
): readonly { readonly name: string; readonly ranges: readonly Range[] }[] {
  const row = new RegExp(
    `^\\| ([^|]+?) +((?:\\| *[\\d.]+(?:-[\\d.]+)? *){${columns}})\\| *[^\\d|][^|]*\\|$`,
    'gm',
  );
  return [...rulesPage.matchAll(row)].map(([, name = '', cells = '']) => ({
    name,
    ranges: cells
      .split('|')
      .slice(1)
      .map((cell): Range => {
        const [least = 0, most = least] = cell.split('-').map(Number);
        return [least, most];
      }),
  }));
}
