/** Lines about goods that came or went without a request, such as the money for a sale. */

import type { Deal, DealNote } from '../../rules/online/trade';
import { sentences } from '../../text/compose';
import { listText, t } from '../../text/textManager';
import { itemLabel } from '../../ui/inventory/itemWords';
import { moneyText } from '../../ui/online/money';

/**
 * The Record type demands an entry for every reason, so a new one does not compile without its
 * text. Each key becomes one sentence, which is why claimed gives two.
 */
const TEXTS: Readonly<Record<DealNote['why'], readonly string[]>> = {
  came: ['market.news.came'],
  sold: ['market.news.sold'],
  waits: ['market.news.waits'],
  filled: ['market.news.filled'],
  won: ['market.news.won'],
  outbid: ['market.news.outbid'],
  unsold: ['market.news.unsold'],
  claimed: ['wild.escrow.deathHeld', 'wild.escrow.heldNote'],
  taken: ['wild.escrow.heldTaken'],
  back: ['wild.escrow.heldBack'],
};

/** Empty for a deal that the player has just asked for. */
export function dealText({ gets, note }: Deal, regionName: (region: string) => string): string {
  if (!note) return '';
  const { why, item, gold = 0, region = '', who = '', minutes = 0 } = note;
  // Gold from the deal and gold from the note are shown as one sum: 30 and 20 give 50. Sums of
  // zero are left out.
  const money = [
    gets.silver > 0 ? moneyText(gets.silver, 'silver') : '',
    gets.gold + gold > 0 ? moneyText(gets.gold + gold, 'gold') : '',
  ].filter((sum) => sum !== '');
  const what = listText([...gets.items.map(itemLabel), ...money]);
  // Goods that came need something to name. The other reasons give a line even when nothing was
  // received.
  if (why === 'came' && what === '') return '';
  const args = {
    item: item ? itemLabel(item) : '',
    money: listText(money),
    region: regionName(region),
    name: who,
    min: minutes,
    what,
  };
  // All keys of a reason get the same values, and each text uses those it needs.
  return sentences(...TEXTS[why].map((key) => t(key, args)));
}
