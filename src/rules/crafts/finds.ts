/** Items with their numbers, as the crafting tables write them: `Pine Log*2-3;Heartwood`. */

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

/** The result of gathering. */
export interface Yield {
  readonly index: number;
  readonly count: number;
  /** How many of them are undamaged. */
  readonly fine: number;
}
