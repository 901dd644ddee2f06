/** Input of the combat rules for one blow or shot. */

import type { ItemRecord } from '../items/item';

export const SWINGS = {
  /** Sideways: no modifiers. */
  side: { hit: 0, damage: 0 },
  /** Downwards: strong, but easy to avoid. */
  down: { hit: -10, damage: 4 },
  up: { hit: -5, damage: 2 },
  /** Hits more easily, with less damage. */
  thrust: { hit: 10, damage: -2 },
} as const;
export type Swing = keyof typeof SWINGS;

export interface Blow {
  /** Null for bare hands, teeth and claws. */
  readonly weapon: ItemRecord | null;
  readonly swing?: Swing;
  /** The target faces away. */
  readonly behind?: boolean;
  /** Only for an aimed shot: how far the bow was drawn, 0 to 1. */
  readonly draw?: number;
  /** Percent added to the chance to hit. */
  readonly aim?: number;
  /** Result of the critical roll; absent if it was not rolled yet. */
  readonly critical?: boolean;
  /** Index of the body part that it hits, once known. */
  readonly part?: number;
}
