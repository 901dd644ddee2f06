/** Items with their numbers, as the crafting tables write them: `Pine Log*2-3;Heartwood`. */

import type { RandomSource } from '../../core/random';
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

/** Additional yield for each rank above the one that the work needs, as a fraction. */
export const SKILLED_GAIN = 0.2;

/** A number of units with the gain of a skilled hand. Fractions are a chance for another one. */
export const skilledCount = (count: number, ranksAbove: number, random: RandomSource): number =>
  Math.floor(count * (1 + SKILLED_GAIN * ranksAbove) + random());

/** How gathering was done. */
export interface Hand {
  readonly isClean: boolean;
  /** The gatherer's ranks above the one that the work needs. */
  readonly ranksAbove: number;
}

/** The result of gathering. */
export interface Yield {
  readonly index: number;
  readonly count: number;
  /** How many of them are undamaged. */
  readonly fine: number;
}
