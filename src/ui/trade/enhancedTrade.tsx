/** A counter: the shop's things at one side, one's own at the other, and what it all comes to. */

import { useSignal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import { planCarryTransfer } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { addItemToList, countOf, takeFromList } from '../../rules/items/stacks';
import { basketPrice, buyingPrice, sellingPrice } from '../../rules/shops/prices';
import { type Shop, takesOver, trade } from '../../rules/shops/trade';
import { askAmount } from '../inventory/askAmount';
import { ItemRow, itemId } from '../inventory/itemRow';
import { sorted } from '../inventory/itemTabs';
import { itemLines, itemName } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { KeyButton } from '../parts/keyPrompt';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import '../inventory/inventory.css';
import './trade.css';

export interface TradeHost {
  readonly title: string;
  readonly customer: Entity;
  readonly shop: Shop;
}

/** Stacks that were parted for the basket become one again when it is emptied. */
function mergeStacks(items: ItemRecord[]): void {
  for (const item of [...items]) {
    if (typeof item.equipSlot === 'number') continue;
    items.splice(items.indexOf(item), 1);
    addItemToList(items, item);
  }
}

function Trade({ host, close }: { readonly host: TradeHost; readonly close: () => void }) {
  const { customer, shop } = host;
  const redraw = useSignal(0);
  const notice = useSignal('');
  const staged = useSignal<ReadonlySet<ItemRecord>>(new Set());
  const lit = useSignal<ItemRecord | null>(null);
  void redraw.value;

  const own = sorted(customer.items).filter(
    (item) =>
      typeof item.equipSlot !== 'number' &&
      takesOver(shop, item) &&
      sellingPrice(customer, item, shop.quality) > 0,
  );
  const shelves = sorted(shop.shelves);
  const basket = {
    buy: shop.shelves.filter((item) => staged.value.has(item)),
    sell: customer.items.filter((item) => staged.value.has(item)),
  };
  const sum = basketPrice(customer, basket, shop.quality);

  const toggle = (item: ItemRecord) => {
    const next = new Set(staged.value);
    if (!next.delete(item)) next.add(item);
    staged.value = next;
    notice.value = '';
  };
  const clear = () => {
    staged.value = new Set();
    mergeStacks(shop.shelves);
    mergeStacks(customer.items);
    redraw.value++;
  };
  const some = () => {
    const item = lit.value;
    if (!item) return;
    const list = shop.shelves.includes(item) ? shop.shelves : customer.items;
    if (staged.value.has(item) || countOf(item) === 1) {
      toggle(item);
      return;
    }
    askAmount(itemName(item), countOf(item), (wished) => {
      const part = takeFromList(list, item, wished);
      if (!part) return;
      // A part that is the whole stack comes back as the stack itself.
      if (!list.includes(part)) list.push(part);
      toggle(part);
    });
  };
  const deal = () => {
    const tooHeavy = basket.buy.some((item) => planCarryTransfer(customer, item).short);
    if (tooHeavy) {
      notice.value = t('gear.tooHeavy');
      return;
    }
    const refusal = trade(customer, shop, basket);
    if (refusal) {
      notice.value = t(`trade.refuse.${refusal}`);
      return;
    }
    playUiSound('PickUp');
    clear();
    notice.value = t('trade.done');
  };
  const row = (item: ItemRecord, price: number, first: boolean) => (
    <ItemRow
      key={itemId(item)}
      item={item}
      first={first}
      staged={staged.value.has(item)}
      value={t('trade.price', { gold: price * countOf(item) })}
      onLight={() => (lit.value = item)}
      onPress={() => toggle(item)}
    />
  );
  return (
    <Window
      title={host.title}
      size="large"
      onClose={() => {
        clear();
        close();
      }}
      footer={
        <>
          <Button main disabled={staged.value.size === 0} onPress={deal}>
            {t(sum > 0 ? 'trade.pay' : 'trade.get', { gold: Math.abs(sum) })}
          </Button>
          <KeyButton code="KeyF" pad="Pad3" label={t('gear.some')} onPress={some} />
          <KeyButton
            code="KeyE"
            pad="Pad10"
            label={t('trade.all')}
            disabled={own.length === 0}
            onPress={() => {
              const all = own.every((item) => staged.value.has(item));
              const bought = basket.buy;
              staged.value = new Set(all ? bought : [...bought, ...own]);
            }}
          />
          <KeyButton
            code="KeyR"
            pad="Pad2"
            label={t('trade.deal')}
            disabled={staged.value.size === 0}
            onPress={deal}
          />
          <span class="trouble">{notice.value}</span>
        </>
      }
    >
      <div class="trade">
        <div class="list">
          <header>
            <h3>{t('trade.theirs')}</h3>
          </header>
          <div class="rows">
            {shelves.map((item, place) => row(item, buyingPrice(customer, item, shop.quality), place === 0))}
            {shelves.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
          </div>
        </div>
        <div class="list">
          <header>
            <h3>{t('trade.yours')}</h3>
            <span>{t('gear.gold', { gold: customer.gold })}</span>
          </header>
          <div class="rows">
            {own.map((item) => row(item, sellingPrice(customer, item, shop.quality), false))}
            {own.length === 0 && <p class="nothing">{t('trade.nothingForThem')}</p>}
          </div>
        </div>
        <p class="wares">
          {lit.value && `${itemName(lit.value)}: ${itemLines(lit.value, customer).join(' · ')}`}
        </p>
      </div>
    </Window>
  );
}

export const mountEnhancedTrade = (host: TradeHost, onClose?: () => void): (() => void) =>
  showWindow((close) => <Trade host={host} close={close} />, onClose);
