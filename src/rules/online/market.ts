/** What the market accepts, and on which page an item is. */

import { ITEM_GROUPS, type ItemGroup, type ItemRecord } from '../items/item';
import { templateNamed } from '../items/templates';

/** The fraction of a price between players that the market keeps. */
export const MARKET_TAX = 0.05;
/** The most pieces in one buy order. */
export const MAX_ORDERED = 100;
export const afterTax = (price: number): number => Math.floor(price * (1 - MARKET_TAX));
/** The most open commissions of a character. */
export const MAX_COMMISSIONS = 5;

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

/** Item groups on a page. */
export const familiesOf = (view: MarketView): readonly ItemGroup[] =>
  view === 'mine' ? [] : ITEM_GROUPS.filter((group) => viewOf({ group }) === view && group !== 'Currency');

// --- Kinds that are never listed: money, and things that belong to one person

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

/** Whether the market never accepts this kind of item. */
export function isUnlisted(
  item: Partial<Pick<ItemRecord, 'group' | 'templateIndex'>> | null | undefined,
): boolean {
  unlisted ??= collect();
  return unlisted.has(`${item?.group}:${item?.templateIndex}`) || unlisted.has(`*:${item?.templateIndex}`);
}
