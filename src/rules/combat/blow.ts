/** One blow or shot, as the rules see it. */

import type { ItemRecord } from '../items/item';

/** How a weapon is swung. */
export const SWINGS = {
  /** From side to side: nothing given, nothing taken. */
  side: { hit: 0, damage: 0 },
  /** Straight down: hard, and easy to step away from. */
  down: { hit: -10, damage: 4 },
  /** Upwards, from below a guard. */
  up: { hit: -5, damage: 2 },
  /** A thrust: finds the gap, with less behind it. */
  thrust: { hit: 10, damage: -2 },
} as const;
export type Swing = keyof typeof SWINGS;

export interface Blow {
  /** What strikes; null for bare hands, teeth and claws. */
  readonly weapon: ItemRecord | null;
  readonly swing?: Swing;
  /** The target faces away. */
  readonly behind?: boolean;
  /** An aimed shot: how far the bow was drawn, 0 to 1. */
  readonly draw?: number;
  /** Percent by which it finds its target more easily than another blow. */
  readonly aim?: number;
  /** The critical roll has come up; not rolled yet when absent. */
  readonly critical?: boolean;
  /** Part of the body it lands on, once that is settled. */
  readonly part?: number;
}
