/** Gifts of the main story: named jewellery with a power that is not for sale. */

import giftsSource from '../../../data/tables/gifts.csv?raw';
import { list, readTable, text } from '../../core/table';
import { power } from '../items/artifacts';
import type { ItemRecord } from '../items/item';
import { makeItem } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { powerPoints } from './enchanting';
import { FOUND_GOLD_PER_POINT } from './magicItems';

export const GIFTS = readTable('gifts', giftsSource, { name: text, like: text, powers: list(power) });

const giftNamed = (name: string) => GIFTS.find((row) => row.name === name.replaceAll('_', ' '));

/** Whether quest scripts can name it, with _ for a blank. */
export const hasGift = (name: string): boolean => giftNamed(name) !== undefined;

export function makeGift(name: string): ItemRecord {
  const gift = giftNamed(name);
  if (!gift) throw new Error(`there is no gift "${name}"`);
  const item = makeItem(templateNamed(gift.like).index);
  const points = gift.powers.reduce((sum, one) => sum + powerPoints(one), 0);
  return {
    ...item,
    name: gift.name,
    value: item.value + points * FOUND_GOLD_PER_POINT,
    enchantments: gift.powers,
  };
}
