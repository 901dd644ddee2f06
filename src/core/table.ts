/**
 * Reads tables of values: text with a heading row, then one row per line, cells separated by commas; lines with `#` are
 * comments. The last column takes the rest of its line, so its text may contain commas.
 * A wrong cell throws an error with the table, line and column.
 */

export type Cell<T> = (text: string) => T;

export type Row<C extends Record<string, Cell<unknown>>> = { readonly [K in keyof C]: ReturnType<C[K]> };

export function readTable<C extends Record<string, Cell<unknown>>>(
  table: string,
  source: string,
  columns: C,
): readonly Row<C>[] {
  const names = Object.keys(columns);
  const rows: Row<C>[] = [];
  let heading: string[] | null = null;
  for (const [number, line] of source.split(/\r?\n/).entries()) {
    if (line === '' || line.startsWith('#')) continue;
    const cells = line.split(',', names.length - 1).map((cell) => cell.trim());
    cells.push(
      line
        .split(',')
        .slice(names.length - 1)
        .join(',')
        .trim(),
    );
    if (heading === null) {
      heading = cells;
      if (names.join() !== heading.join()) {
        throw new Error(`[tables] ${table}: the columns are ${heading.join()}, not ${names.join()}`);
      }
      continue;
    }
    const fail = (fault: string) => new Error(`[tables] ${table}, line ${number + 1}: ${fault}`);
    if (line.split(',').length < names.length) throw fail(`fewer cells than the ${names.length} columns`);
    const row: Record<string, unknown> = {};
    for (const [column, name] of names.entries()) {
      try {
        row[name] = columns[name]?.(cells[column] ?? '');
      } catch (error) {
        throw fail(`${name}: ${error instanceof Error ? error.message : error}`);
      }
    }
    rows.push(Object.freeze(row) as Row<C>);
  }
  return Object.freeze(rows);
}

/**
 * Reads a table whose rows have a column `number` that saves refer to. The rows may be in any order; row `n` is at
 * index `n` of the result.
 */
export function readNumbered<C extends { number: Cell<number> } & Record<string, Cell<unknown>>>(
  table: string,
  source: string,
  columns: C,
): readonly Row<C>[] {
  const rows = [...readTable(table, source, columns)].sort((a, b) => a.number - b.number);
  for (const [place, { number }] of rows.entries()) {
    if (number === place) continue;
    throw new Error(
      `[tables] ${table}: ${number < place ? `two rows have the number ${number}` : `no row has the number ${place}`}`,
    );
  }
  return Object.freeze(rows);
}

export const text: Cell<string> = (cell) => cell;

export const number: Cell<number> = (cell) => {
  const value = Number(cell);
  if (cell === '' || !Number.isFinite(value)) throw new Error(`"${cell}" is not a number`);
  return value;
};

export const whole: Cell<number> = (cell) => {
  const value = number(cell);
  if (!Number.isInteger(value)) throw new Error(`"${cell}" is not a whole number`);
  return value;
};

/** One of the given words. */
export function oneOf<const T extends string>(words: readonly T[]): Cell<T> {
  return (cell) => {
    const word = words.find((candidate) => candidate === cell);
    if (word === undefined) throw new Error(`"${cell}" is none of ${words.join(' ')}`);
    return word;
  };
}

/** Several cells in one, separated by spaces; a dash for none. */
export function list<T>(cell: Cell<T>): Cell<readonly T[]> {
  return (source) => (source === '-' || source === '' ? [] : source.split(/\s+/).map(cell));
}

/** A dash for null. */
export function optional<T>(cell: Cell<T>): Cell<T | null> {
  return (source) => (source === '-' ? null : cell(source));
}

export interface Span {
  readonly min: number;
  readonly max: number;
}

/** Minimum and maximum, as 3-9; a single number is both. */
export const span: Cell<Span> = (cell) => {
  const [min = 0, max = min] = cell.split('-').map(number);
  if (max < min) throw new Error(`"${cell}" runs backwards`);
  return { min, max };
};
