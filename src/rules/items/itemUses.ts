/** Uses of items that features register by template. */

import type { ItemRecord } from './item';

export interface UseAnswer {
  readonly kind: string;
  readonly text: string;
}

export interface ItemUse {
  use(item: ItemRecord, from: ItemRecord[]): UseAnswer | null;
  isUsable(): boolean;
}

const uses = new Map<number, ItemUse>();

/** Returns the function that removes the use again. */
export function registerItemUse(templateIndex: number, use: ItemUse): () => void {
  uses.set(templateIndex, use);
  return () => {
    if (uses.get(templateIndex) === use) uses.delete(templateIndex);
  };
}

/** Whether the player has turned off what items of this kind are for. */
export const isUseOff = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): boolean =>
  uses.get(templateIndex)?.isUsable() === false;

/** Uses an item from the list that contains it; null if its kind has no registered use, or none now. */
export function useRegistered(item: ItemRecord, from: ItemRecord[]): UseAnswer | null {
  const use = uses.get(item.templateIndex);
  return use?.isUsable() ? use.use(item, from) : null;
}
