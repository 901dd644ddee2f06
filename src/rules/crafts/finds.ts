/** Things and how many of them, as tables of work write them: `Pine Log*2-3;Heartwood`. */

import { type Cell, type Span, span } from '../../core/table';
import { templateNamed } from '../items/templates';

export interface Find {
  readonly index: number;
  readonly count: Span;
}

export const finds: Cell<readonly Find[]> = (cell) =>
  cell === '-'
    ? []
    : cell.split(';').map((part) => {
        const [name = '', count = '1'] = part.split('*');
        return { index: templateNamed(name.trim()).index, count: span(count) };
      });

/** What came of a piece of work. */
export interface Yield {
  readonly index: number;
  readonly count: number;
  /** How many of them came away whole. */
  readonly fine: number;
}
