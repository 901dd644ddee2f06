/** Quick loot: the content of the heap or chest under the crosshair, without opening a window. */

import { signal } from '@preact/signals';
import { render } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { ItemRecord } from '../../rules/items/item';
import { itemWeight } from '../../rules/items/weight';
import { ItemPicture, itemId } from '../inventory/itemRow';
import { itemLabel, kilograms, rarityShown } from '../inventory/itemWords';
import { ActionPrompt } from '../parts/keyPrompt';
import { t } from '../words';
import './lootList.css';

export interface LootView {
  readonly items: readonly ItemRecord[];
  readonly lit: number;
}

/** Most rows shown at once; the list scrolls with the selection. */
const ROWS = 6;

function List({ items, lit, onTouch }: LootView & { onTouch(index: number): void }) {
  const rows = useRef<HTMLDivElement>(null);
  const from = Math.max(0, Math.min(lit - Math.floor(ROWS / 2), items.length - ROWS));
  // In a low window and with larger letters not all rows fit above the bars.
  useLayoutEffect(() => {
    const list = rows.current!;
    const row = list.children[lit - from] as HTMLElement | undefined;
    if (!row) return;
    const before = Math.floor(list.clientHeight / row.offsetHeight / 2);
    list.scrollTop = row.offsetTop - before * row.offsetHeight;
  });
  return (
    <div class="loot-list">
      <div ref={rows}>
        {items.slice(from, from + ROWS).map((item, place) => (
          <button
            type="button"
            tabIndex={-1}
            key={itemId(item)}
            class={from + place === lit ? 'lit' : undefined}
            data-rarity={rarityShown(item)}
            onClick={() => onTouch(from + place)}
          >
            <ItemPicture item={item} />
            <span class="name">{itemLabel(item)}</span>
            <i>{t('gear.weight', { kg: kilograms(itemWeight(item)) })}</i>
          </button>
        ))}
      </div>
      <footer>
        <ActionPrompt action="activate" label={t('gear.take')} />
        <ActionPrompt action="takeAll" label={t('gear.takeAll')} />
        <ActionPrompt action="inventory" label={t('gear.open')} />
      </footer>
    </div>
  );
}

export class LootList {
  readonly #view = signal<LootView | null>(null);
  readonly #element = document.createElement('div');

  /** `onTouch` gets the place of an item that a finger touched. */
  constructor(stage: HTMLElement, onTouch: (index: number) => void) {
    this.#element.classList.add('skin', 'hud');
    stage.append(this.#element);
    const Shown = () => this.#view.value && <List {...this.#view.value} onTouch={onTouch} />;
    render(<Shown />, this.#element);
  }

  show(view: LootView | null): void {
    this.#view.value = view;
  }

  end(): void {
    render(null, this.#element);
    this.#element.remove();
  }
}
