/** A shop's stock, and what it buys. */

import shopsSource from '../../../data/tables/shops.csv?raw';
import { BUILDING } from '../../core/codes/places';
import { pick, pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { type Cell, list, oneOf, readTable, span, text, whole } from '../../core/table';
import { formula } from '../combat/registry';
import { takesHeartwood } from '../crafts/making';
import { recipesAt, sampleOf } from '../crafts/recipes';
import { stationsIn } from '../crafts/stations';
import { keepsCondition } from '../items/condition';
import { ITEM_GROUPS, type ItemGroup, type ItemRecord, mayPartWith } from '../items/item';
import { lightKind } from '../items/lights';
import { makeArrows, makeByName, makeItem } from '../items/makeItem';
import { addItemToList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import {
  drawArmour,
  drawClothing,
  drawFind,
  drawOf,
  drawPotion,
  drawWeapon,
  type Find,
} from '../loot/drawItems';
import { makeRecipe } from '../magic/brewing';
import { makePotion, POTIONS } from '../magic/potions';
import { FOOD, foodOf } from '../survival/food';
import { switches } from '../switches';

const WARES = [
  'weapon',
  'armour',
  'clothing',
  'potion',
  'recipe',
  'ingredient',
  'drug',
  'book',
  'paper',
  'gem',
  'jewellery',
  'goods',
  'religious',
  'magic',
  'food',
] as const;
type Ware = (typeof WARES)[number];

const ware: Cell<{ readonly ware: Ware; readonly odds: number }> = (cell) => {
  const [name = '', odds = ''] = cell.split(':');
  return { ware: oneOf(WARES)(name), odds: whole(odds) };
};

const SHOPS = readTable('shops', shopsSource, {
  building: whole,
  name: text,
  stock: span,
  sells: list(ware),
  buys: (cell): readonly (ItemGroup | 'food')[] | 'all' =>
    cell === 'all' ? cell : list(oneOf([...ITEM_GROUPS, 'food']))(cell),
});

/** An item by its kind and material. */
const kindOf = ({ templateIndex, material }: Pick<ItemRecord, 'templateIndex' | 'material'>): string =>
  `${templateIndex}/${material ?? ''}`;

const HEARTWOOD = { templateIndex: templateNamed('Heartwood').index };

/** What the crafting stations of each kind of shop use and make. */
const WORKED_ON: ReadonlyMap<number, ReadonlySet<string>> = new Map(
  SHOPS.map(({ building }) => [
    building,
    new Set(
      stationsIn(building)
        .flatMap(({ station }) => recipesAt(station))
        .flatMap((recipe) => {
          const made = sampleOf(recipe);
          const needs = recipe.needs.map(({ index }) => kindOf({ templateIndex: index }));
          if (takesHeartwood(recipe)) needs.push(kindOf(HEARTWOOD));
          return made ? [...needs, kindOf(made)] : needs;
        }),
    ),
  ]),
);

function drawWare(kind: Ware, find: Find, random: RandomSource): ItemRecord {
  switch (kind) {
    case 'weapon':
      return drawWeapon(find, random);
    case 'armour':
      return drawArmour(find, random);
    case 'clothing':
      return drawClothing(random);
    case 'potion':
      return drawPotion(find, random);
    case 'recipe':
      return makeRecipe(pick(random, POTIONS));
    case 'drug':
      return drawOf(['Drugs'], find, random);
    case 'paper':
      return makeByName('Parchment');
    case 'gem':
      return drawOf(['Gems'], find, random);
    case 'jewellery':
      return drawOf(['Jewellery'], find, random);
    case 'religious':
      return drawOf(['ReligiousItems'], find, random);
    case 'food':
      return makeByName(FOOD[Math.floor(random() * FOOD.length)] ?? 'Bread');
    default:
      return drawFind(kind, find, random);
  }
}

/** The loot level that fits a shop's quality. */
const levelOfQuality = (quality: number) => 1 + quality * 0.6;
const ARROWS_ON_SALE = 40;
const BANDAGES_ON_SALE = 10;
const TORCHES_ON_SALE = 10;
const OATS_ON_SALE = 10;
const ALES_ON_SALE = 6;
const HEALING_ON_SALE = 3;
const WEAPON_SHOPS = [9, 13];
const TRANSPORT = ['Horse', 'Cart', 'Wagon Repair Kit'];
/** General stores always have these. */
const TOOLS = ['Wood-Axe', 'Pick-Axe', 'Sickle', 'Fishing-Net', 'Basket', 'Skinning Knife', 'Tinderbox'];

/** Condition of goods by shop quality, as a fraction of the maximum. */
const wareCondition = formula('wareCondition', (_quality: number): number => 1);

/** Draws a shop's stock. With a random source seeded by shop and day, the stock stays the same all day. */
export function stockShop(building: number, quality: number, random: RandomSource): ItemRecord[] {
  const shop = SHOPS.find((candidate) => candidate.building === building);
  if (!shop) return [];
  const items: ItemRecord[] = [];
  const find = { level: levelOfQuality(quality) };
  const isSold = (kind: Ware) =>
    kind !== 'potion' || building !== BUILDING.Alchemist || switches.alchemistPotions;
  const wares = shop.sells.filter(({ ware: kind }) => isSold(kind));
  for (let left = rollBetween(random, shop.stock.min, shop.stock.max); left > 0; left--) {
    const { ware: kind } = pickWeighted(random, wares, ({ odds }) => odds);
    addItemToList(items, drawWare(kind, find, random));
  }
  // Weapon shops always have arrows, general stores oats, torches and bandages, and alchemists a healing potion.
  if (building === BUILDING.Alchemist && isSold('potion'))
    addItemToList(items, { ...makePotion('healing'), stackCount: HEALING_ON_SALE });
  if (WEAPON_SHOPS.includes(building)) addItemToList(items, makeArrows(ARROWS_ON_SALE));
  if (building === BUILDING.GeneralStore) {
    for (const name of [...TRANSPORT, ...TOOLS, ...(switches.spades ? ['Spade'] : [])])
      addItemToList(items, makeByName(name));
    addItemToList(items, makeItem(templateNamed('Oats').index, OATS_ON_SALE));
    addItemToList(items, makeItem(templateNamed('Torch').index, TORCHES_ON_SALE));
    if (switches.bandaging) addItemToList(items, makeItem(templateNamed('Bandage').index, BANDAGES_ON_SALE));
  }
  if (building === BUILDING.Tavern) {
    addItemToList(items, makeItem(templateNamed('Bottle of Ale').index, ALES_ON_SALE));
    addItemToList(items, makeByName('Waterskin'));
  }
  const kept = wareCondition(quality);
  for (const item of items) {
    delete item.unidentified;
    if (keepsCondition(item) && item.maxCondition)
      item.currentCondition = Math.max(1, Math.round(item.maxCondition * kept));
  }
  // Lights are not sold if dark places need none.
  return switches.torches ? items : items.filter(({ templateIndex }) => !lightKind(templateIndex));
}

/** Whether a kind of shop buys an item: what it deals in, and what its crafting stations use and make. */
export function shopBuys(building: number, item: ItemRecord): boolean {
  if (!mayPartWith(item) || item.group === 'Currency') return false;
  const buys = SHOPS.find((candidate) => candidate.building === building)?.buys ?? [];
  if (buys === 'all' || buys.includes(item.group)) return true;
  return (
    (buys.includes('food') && foodOf(item) !== undefined) ||
    WORKED_ON.get(building)?.has(kindOf(item)) === true
  );
}

/** The kinds of shops that buy an item. Those that buy everything are only named if there is no other. */
export function buyersOf(item: ItemRecord): readonly number[] {
  const buyers = SHOPS.filter(({ building }) => shopBuys(building, item));
  const dealers = buyers.filter(({ buys }) => buys !== 'all');
  return (dealers.length > 0 ? dealers : buyers).map(({ building }) => building);
}
