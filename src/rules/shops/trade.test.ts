/*
 * Runs trades, buying rules and drawn stock against the real item and shop tables, without mocks.
 * The trade tests hand a seller, a shop with empty shelves and a Materials Bag to the trade code,
 * then check the refusal, the gold and what is left in the bag. The stock tests draw from seeded
 * random sources, so their results repeat. The switches are one object shared by all tests here,
 * so a test that changes one must set it back.
 */
import { expect, it, onTestFinished } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { STATIONS } from '../crafts/stations';
import { heldOn, put, type Shelf } from '../crafts/stores';
import { priceOfGoods } from '../crafts/writs';
import type { ItemRecord } from '../items/item';
import { makeByName, makeItem } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { recipeOn } from '../magic/brewing';
import { switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { sellingPrice } from './prices';
import { buyersOf, shopBuys, stockShop } from './stock';
import { itemsOfBag, neededItems, type Shop, trade } from './trade';

const PINE = templateNamed('Pine Log').index;
const store = (): Shop => ({ building: BUILDING.GeneralStore, quality: 8, shelves: [] });
const bagWith = (own: number): Shelf => {
  const bag: Shelf = new Map();
  put(bag, PINE, { own });
  return bag;
};

it('sells from the Materials Bag: all of a material, or a part', () => {
  const seller = testCharacter({ gold: 0 });
  const [bag, shop] = [bagWith(30), store()];
  // A new record that is not in the seller's pack, so the trade takes its 10 logs from the bag: 30
  // - 10 leaves 20.
  const part: ItemRecord = makeItem(PINE, 10);
  expect(trade(seller, shop, { buy: [], sell: [part] }, bag)).toBeNull();
  expect([heldOn(bag, PINE), seller.gold > 0]).toEqual([20, true]);
  const { gold } = seller;
  expect(trade(seller, shop, { buy: [], sell: itemsOfBag(bag) }, bag)).toBeNull();
  expect([bag.size, seller.gold > gold]).toEqual([0, true]);
  // The 10 logs sold first and the 20 sold after them merge into one stack on the shelves.
  expect(shop.shelves).toMatchObject([{ templateIndex: PINE, stackCount: 30 }]);
});

it('refuses more than is in the bag, also in several parts', () => {
  const seller = testCharacter({ gold: 0 });
  const bag = bagWith(15);
  // Each part alone would fit into the 15 logs held. Only the sum per material, 20, shows that too
  // much is sold.
  const sell = [makeItem(PINE, 10), makeItem(PINE, 10)];
  expect(trade(seller, store(), { buy: [], sell }, bag)).toBe('gone');
  expect([heldOn(bag, PINE), seller.gold]).toEqual([15, 0]);
});

it('selling all leaves tools, lights and bandages, and arrows only to archers', () => {
  const names = ['Wood-Axe', 'Torch', 'Bandage', 'Horse', 'Arrow', 'Dagger', 'Linen Shirt'];
  const keptBy = (...own: string[]) => {
    const customer = testCharacter({ items: [...own, ...names].map((name) => makeByName(name)) });
    return customer.items.filter(neededItems(customer)).map(({ name }) => name);
  };
  expect(keptBy()).toEqual(['Wood-Axe', 'Torch', 'Bandage', 'Horse']);
  // The bow only makes the arrows needed; it is not kept itself, and neither are the dagger and
  // the shirt.
  expect(keptBy('Short Bow')).toEqual(['Wood-Axe', 'Torch', 'Bandage', 'Horse', 'Arrow']);
});

it.each([
  ['Pine Log', BUILDING.FurnitureStore, true],
  ['Iron', BUILDING.WeaponSmith, true],
  ['Iron:Helm', BUILDING.WeaponSmith, true],
  ['Clover', BUILDING.Alchemist, true],
  ['Raw Fish', BUILDING.Tavern, true],
  ['Rat Pelt', BUILDING.ClothingStore, true],
  ['Iron:Boots', BUILDING.ClothingStore, false],
  ['Raw Stone', BUILDING.GeneralStore, true],
  ['Pine Log', BUILDING.Bookseller, false],
])('%s: shop %i buys it: %s', (name, building, buys) => {
  expect(shopBuys(building, makeByName(name))).toBe(buys);
  // Shops that buy everything are left out here when a dealer wants the item too, so a row for
  // such a shop could pass the first check and fail this one.
  expect(buyersOf(makeByName(name)).includes(building)).toBe(buys);
});

it('no shop pays as much for the materials of a station as they cost there', () => {
  const skilled = testCharacter();
  skilled.skills.Mercantile = 100;
  skilled.attributes.personality = 100;
  // Keeps the materials that could be bought at a station and sold at a gain, so a failure lists
  // their indexes.
  const profits = STATIONS.flatMap(({ sells }) => sells).filter(
    (index) => sellingPrice(skilled, makeItem(index, 100), 1) > priceOfGoods(index) * 100,
  );
  expect(profits).toEqual([]);
});

it('alchemists sell recipes for potions', () => {
  // One source runs on through all 20 draws, so the stocks differ; a single one may hold no
  // recipe.
  const random = seededRandom(1);
  const stocks = Array.from({ length: 20 }, () => stockShop(BUILDING.Alchemist, 10, random));
  expect(stocks.flat().some(recipeOn)).toBe(true);
});

it.each([true, false])('every general store sells torches while dungeons need a light: %s', (torches) => {
  // Registered before the switch changes, so that it is reset even if an expectation fails.
  onTestFinished(() => {
    switches.torches = true;
  });
  switches.torches = torches;
  // The seed is also the shop's quality, from 0 to 19.
  const stocks = Array.from({ length: 20 }, (_, seed) =>
    stockShop(BUILDING.GeneralStore, seed, seededRandom(seed)),
  );
  const names = stocks.map((stock) => stock.map(({ name }) => name));
  expect(names.filter((stock) => stock.includes('Torch'))).toHaveLength(torches ? stocks.length : 0);
});

it('general stores sell oats for their horses, and repair kits for their wagons', () => {
  for (let seed = 0; seed < 20; seed++) {
    const names = stockShop(BUILDING.GeneralStore, seed, seededRandom(seed)).map(({ name }) => name);
    expect(names).toEqual(expect.arrayContaining(['Horse', 'Oats', 'Cart', 'Wagon Repair Kit']));
  }
});
