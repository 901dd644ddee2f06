/** What the trade window shows, in both skins: trading with a shop, or repairs at a smith. */

import type { ReadonlySignal, Signal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { Notice } from '../parts/notice';

export interface Desk {
  readonly title: string;
  readonly customer: Entity;
  readonly notice: Notice;
  readonly staged: ReadonlySignal<ReadonlySet<ItemRecord>>;
  readonly focused: Signal<ItemRecord | null>;
  /** The player's items that can be staged. */
  readonly own: readonly ItemRecord[];
  /** Shown if `own` is empty. */
  readonly nothingText: string;
  readonly theirs: string;
  readonly shelves: readonly ItemRecord[];
  /** Focused when the window opens. */
  readonly first: ItemRecord | undefined;
  /** The player pays this, or gets it if it is negative. */
  readonly sum: number;
  /** Beside an item: its price, or when it is done. */
  valueText(item: ItemRecord): string;
  /** What a press on an item does; empty if nothing. */
  pressText(item: ItemRecord): string;
  toggle(item: ItemRecord): void;
  readonly allText: string;
  all(): void;
  /** Null if stacks cannot be split here. */
  readonly some: (() => void) | null;
  /** Empties the basket; at a smith, takes back what is ready. */
  readonly clearText: string;
  readonly canClear: boolean;
  clear(): void;
  deal(): void;
  leave(): void;
}
