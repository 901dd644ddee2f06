/** The item under the mouse: a window shows its details instead of those of the focused item. */

import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import type { ItemRecord } from '../../rules/items/item';
import { input } from '../../systems/input/input';
import { getPref } from '../../systems/settings/uiPrefs';
import { itemId } from './itemRow';

/** Null without a mouse, and if the player has turned this off. */
export function useHoveredItem(items: readonly ItemRecord[]): ItemRecord | null {
  const hovered = useSignal<ItemRecord | null>(null);
  const known = useRef(items);
  known.current = items;
  useEffect(() => {
    if (!getPref('itemHover')) return;
    const stop = new AbortController();
    const hide = () => {
      hovered.value = null;
    };
    const follow = ({ target, pointerType, buttons }: PointerEvent) => {
      const id = (target as Element).closest?.<HTMLElement>('[data-item]')?.dataset['item'];
      const isFree = pointerType !== 'touch' && buttons === 0;
      hovered.value = (isFree && known.current.find((item) => String(itemId(item)) === id)) || null;
    };
    window.addEventListener('pointermove', follow, { signal: stop.signal });
    const unsubscribe = input.deviceChanged.on(hide);
    return () => {
      stop.abort();
      unsubscribe();
    };
  }, []);
  const { value: item } = hovered;
  return item && items.includes(item) ? item : null;
}
