/** Uses that features give to kinds of things: what is registered for a kind happens when one of it is used. */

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

export function registerItemUse(templateIndex: number, use: ItemUse): void {
  uses.set(templateIndex, use);
}

/** Uses a thing from the list that holds it; null when nothing was registered for it, or not now. */
export function useRegistered(item: ItemRecord, from: ItemRecord[]): UseAnswer | null {
  const use = uses.get(item.templateIndex);
  return use?.isUsable() ? use.use(item, from) : null;
}
