/** What the market accepts, and on which page an item is. */

import { MASTERWORK } from '../crafts/professions';
import { MATERIALS_OF_WORK } from '../crafts/stores';
import { ITEM_GROUPS, type ItemGroup, type ItemRecord } from '../items/item';
import { materialOf } from '../items/materials';
import { ITEM_TEMPLATES, templateNamed, templateOf } from '../items/templates';

/** The first is the usual one. Silver can only be held by registered accounts. */
export const CURRENCIES = ['silver', 'gold'] as const;
export type Currency = (typeof CURRENCIES)[number];

/** The fraction of a price between players that the market keeps. */
export const MARKET_TAX = 0.05;
export const afterTax = (price: number): number => price - Math.floor(price * MARKET_TAX);
export const MAX_PRICE = 10_000_000;
/** Rows that the service sends at a time. */
export const MARKET_PAGE_ROWS = 40;
/** The most pieces in one buy order. */
export const MAX_ORDERED = 100;

/** The factor by which a bid must exceed the last one. */
const MIN_RAISE = 1.05;
/** `price` is the highest bid, or the seller's least price if there is none. */
export const leastBid = (price: number, hasBid: boolean): number =>
  hasBid ? Math.ceil(price * MIN_RAISE) : price;

/** Only these are sold at auction. */
export const isMasterwork = ({ made }: Pick<ItemRecord, 'made'>): boolean => made?.quality === MASTERWORK;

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

export function viewOf({
  group,
  templateIndex,
}: Pick<ItemRecord, 'group' | 'templateIndex'>): 'goods' | 'crafted' | 'materials' {
  if (CRAFTED.includes(group)) return 'crafted';
  return MATERIALS.includes(group) || MATERIALS_OF_WORK.has(templateIndex) ? 'materials' : 'goods';
}

/** Item groups on a page. No order can ask for what only quests hand out. */
export function familiesOf(view: MarketView): readonly ItemGroup[] {
  if (view === 'mine') return [];
  if (view === 'auctions') return CRAFTED.filter((group) => group !== 'Artifacts');
  const listed = ITEM_TEMPLATES.map(({ group, index }) => ({ group, templateIndex: index })).filter(
    (item) => !isUnlisted(item) && (view === 'orders' ? item.group !== 'QuestItems' : viewOf(item) === view),
  );
  return ITEM_GROUPS.filter((group) => listed.some((item) => item.group === group));
}

/** The text that a search finds an item by. It gives away nothing about unknown powers. */
export function searchedName(item: ItemRecord): string {
  const kind = templateOf(item.templateIndex)?.name ?? '';
  const name = item.unidentified ? `${materialOf(item)?.name ?? ''} ${kind}` : item.name;
  return name.toLowerCase();
}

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
