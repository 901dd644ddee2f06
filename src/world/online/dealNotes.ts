/** Lines about goods that came without a request, such as the money for a sale. */

import type { Deal } from '../../rules/online/trade';
import { t } from '../../text/textManager';
import { itemLabel } from '../../ui/inventory/itemWords';
import { moneyText } from '../../ui/online/money';

/** Empty for a deal that the player has just asked for. */
export function dealText({ gets, note }: Deal, regionName: (region: string) => string): string {
  if (!note) return '';
  const { why, item, gold = 0, region = '' } = note;
  const money = [
    gets.silver > 0 ? moneyText(gets.silver, 'silver') : '',
    gets.gold > 0 ? moneyText(gets.gold, 'gold') : '',
  ].filter((sum) => sum !== '');
  const what = [...gets.items.map(itemLabel), ...money].join(', ');
  if (why === 'came') return what === '' ? '' : t('market.news.came', { what });
  const name = item ? itemLabel(item) : '';
  if (why === 'waits')
    return t('market.news.waits', { name, money: moneyText(gold, 'gold'), region: regionName(region) });
  return t(`market.news.${why}`, { name, money: money.join(', ') });
}
