/** What the market deals in, and on which of its pages a piece hangs. */

import { ITEM_GROUPS, type ItemGroup, type ItemRecord } from '../items/item';
import { templateNamed } from '../items/templates';

/** What the boards keep of a price that players pay each other. */
export const MARKET_TAX = 0.05;
/** Pieces that one order may ask for. */
export const MOST_ORDERED = 100;
export const afterTax = (price: number): number => Math.floor(price * (1 - MARKET_TAX));
/** Commissions that a character has hanging at once. */
export const MOST_ASKED = 5;

export const MARKET_VIEWS = ['goods', 'crafted', 'materials', 'orders', 'auctions', 'mine'] as const;
export type MarketView = (typeof MARKET_VIEWS)[number];

const CRAFTED: readonly ItemGroup[] = [
  'Weapons',
  'Armor',
  'MensClothing',
  'WomensClothing',
  'Jewellery',
  'Artifacts',
];
const MATERIALS: readonly ItemGroup[] = [
  'Herbs',
  'Gems',
  'SmallPlants',
  'LargePlants',
  'Organs',
  'Skins',
  'MythicParts',
  'Metals',
  'Minerals',
];

export function viewOf({ group }: Pick<ItemRecord, 'group'>): 'goods' | 'crafted' | 'materials' {
  if (CRAFTED.includes(group)) return 'crafted';
  return MATERIALS.includes(group) ? 'materials' : 'goods';
}

/** Families of goods on a page. */
export const familiesOf = (view: MarketView): readonly ItemGroup[] =>
  view === 'mine' ? [] : ITEM_GROUPS.filter((group) => viewOf({ group }) === view && group !== 'Currency');

// --- Kinds that are never listed: they are money, or belong to one person alone

const ANYWHERE: readonly string[] = ['Letter of Credit', 'Gold Pieces', 'Guild Badge'];
const BY_GROUP: Readonly<Partial<Record<ItemGroup, readonly string[]>>> = {
  Deeds: ['House Deed', 'Ship Deed', 'Galleon Deed'],
  Transportation: ['Horse', 'Cart'],
};

let unlisted: ReadonlySet<string> | null = null;

function collect(): ReadonlySet<string> {
  const any = ANYWHERE.map((name) => `*:${templateNamed(name).index}`);
  const own = Object.entries(BY_GROUP).flatMap(([group, names]) =>
    names.map((name) => `${group}:${templateNamed(name).index}`),
  );
  return new Set([...any, ...own]);
}

/** Whether a thing is of a kind that no market takes. */
export function inItemSet(
  item: Partial<Pick<ItemRecord, 'group' | 'templateIndex'>> | null | undefined,
): boolean {
  unlisted ??= collect();
  return unlisted.has(`${item?.group}:${item?.templateIndex}`) || unlisted.has(`*:${item?.templateIndex}`);
}
