/** Repairs at a smith: worn pieces are paid for and left there, and fetched when they are done. */

import { useSignal } from '@preact/signals';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import {
  fetchRepaired,
  finishRepairs,
  leaveForRepair,
  piecesWith,
  repairable,
  repairDone,
  repairMinutes,
  type Smith,
} from '../../rules/shops/repairs';
import { repairPrice } from '../../rules/shops/services';
import { sorted } from '../inventory/itemTabs';
import { itemName } from '../inventory/itemWords';
import { useNotice } from '../parts/notice';
import { playUiSound } from '../skin/uiSounds';
import { t } from '../words';
import type { Desk } from './desk';
import { repairText } from './repairText';

export interface RepairHost {
  readonly title: string;
  readonly smith: Smith;
  readonly customer: Entity;
  /** The game minute. */
  now(): number;
}

/**
 * Builds a new desk on each redraw from the customer's items and the smith. The minute is read
 * once and used throughout, so lists, labels and fetching agree on what is done. Pieces to be
 * repaired are staged and paid for together, while pieces already at the smith are fetched at once
 * and never enter the basket.
 */
export function useRepairs({ title, smith, customer, now }: RepairHost, close: () => void): Desk {
  const notice = useNotice();
  const staged = useSignal<ReadonlySet<ItemRecord>>(new Set());
  const focused = useSignal<ItemRecord | null>(null);
  const minute = now();
  // Set again whenever a piece changes hands.
  void notice.text;
  // Must come before the two lists, so that they are built after due repairs are completed. It
  // runs on every redraw and so has to bear being repeated.
  finishRepairs(customer, minute);
  const own = sorted(repairable(customer, smith.quality));
  const shelves = sorted(piecesWith(customer, smith, minute));
  const priceOf = (item: ItemRecord) => repairPrice(customer, item, smith.quality);
  // Rounds up to whole hours: 60 minutes give 1, 61 give 2.
  const hoursFor = (item: ItemRecord) => Math.ceil(repairMinutes(item) / 60);
  // Filtered from `own`, so a staged piece that can no longer be repaired adds nothing to the sum
  // and is not handed over.
  const wanted = own.filter((item) => staged.value.has(item));
  const isLeft = (item: ItemRecord) => shelves.includes(item);

  const fetch = (items: readonly ItemRecord[]) => {
    // Every piece is tried, even after one is refused; null means it was fetched. With one fetched
    // and one too heavy, the sound plays and the refusal is shown. If several are refused, the
    // first reason is given.
    const refusals = items.map((item) => fetchRepaired(customer, item, minute));
    const refusal = refusals.find((one) => one !== null);
    if (refusals.includes(null)) playUiSound('PickUp');
    if (refusal) notice.refuse(t(refusal === 'tooHeavy' ? 'gear.tooHeavy' : 'repair.inWork'));
    else notice.say(t('repair.fetched', { things: items.map(itemName) }));
  };
  const toggle = (item: ItemRecord) => {
    if (isLeft(item)) {
      fetch([item]);
      return;
    }
    // Copied because the signal would not notice a change inside the same set. delete() returns
    // false for an item that was not in it, and then the item is added.
    const next = new Set(staged.value);
    if (!next.delete(item)) next.add(item);
    staged.value = next;
    notice.say();
  };
  const deal = () => {
    // The longest piece decides, not the total: pieces of 90 and 200 minutes take 2 and 4 hours,
    // so 4 is told. At least one piece must be wanted, since Math.max of nothing is -Infinity.
    const hours = Math.max(...wanted.map(hoursFor));
    // On a refusal the basket is kept, so the player can take pieces out and try again.
    if (!leaveForRepair(customer, wanted, smith, minute)) {
      notice.refuse(t('trade.refuse.tooPoor'));
      return;
    }
    playUiSound('PickUp');
    staged.value = new Set();
    notice.say(t('repair.left', { hours }));
  };
  return {
    title,
    customer,
    notice,
    staged,
    focused,
    own,
    nothingText: t('serve.nothingBroken'),
    theirs: t('repair.theirs'),
    shelves,
    first: own[0] ?? shelves[0],
    sum: wanted.reduce((sum, item) => sum + priceOf(item), 0),
    valueText: (item) =>
      isLeft(item)
        ? repairText(item, minute)
        : `${t('trade.price', { gold: priceOf(item) })} · ${t('repair.hours', { hours: hoursFor(item) })}`,
    // The empty text for a piece still in work means that no prompt is shown for it.
    pressText: (item) => {
      if (isLeft(item)) return repairDone(item, minute) ? t('repair.fetch') : '';
      return t(staged.value.has(item) ? 'trade.putBack' : 'keys.window.choose');
    },
    toggle,
    allText: t('repair.all'),
    all: () => {
      // With 3 of 5 pieces staged, this stages all 5; with all 5 staged, it empties the basket.
      staged.value = new Set(wanted.length === own.length ? [] : own);
    },
    some: null,
    clearText: t('repair.fetchAll'),
    canClear: shelves.some((item) => repairDone(item, minute)),
    // Leaves out pieces still in work, which would otherwise bring a refusal along with those that
    // are ready.
    clear: () => fetch(shelves.filter((item) => repairDone(item, minute))),
    deal,
    leave: close,
  };
}
