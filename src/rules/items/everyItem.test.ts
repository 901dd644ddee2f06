/*
 * Makes items through many of the game's own ways of creating them and checks that the records
 * survive a save and a trade without change. SOURCES maps a label to a function, so nothing is
 * made until a test calls it. The item tests do that through a helper that sets the switches for
 * the time of the call. The random sources get fixed seeds, so that a failure can be repeated.
 */
import { describe, expect, it } from 'vitest';
import lootSource from '../../../data/tables/loot.csv?raw';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { loadCharacter, writeCharacter } from '../character/savedCharacter';
import { type Hand, make } from '../crafts/making';
import { levelOfRank, PROFESSIONS, xpAt } from '../crafts/professions';
import { RECIPES } from '../crafts/recipes';
import { put } from '../crafts/stores';
import { newWork } from '../crafts/workRecord';
import { rollLoot } from '../loot/lootTables';
import { makeRecipe } from '../magic/brewing';
import { GIFTS, makeGift } from '../magic/gifts';
import { drinkable, makePotion, POTION_TEMPLATE, POTIONS } from '../magic/potions';
import { accountOf, buyLetter } from '../property/accounts';
import { stockShop } from '../shops/stock';
import { switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { ARTIFACTS } from './artifacts';
import { drawBook } from './books';
import { ITEM_GROUPS, type ItemRecord } from './item';
import { makeArtifact, makeItem } from './makeItem';
import { registerModItems } from './modItems';
import { readItemRecord } from './readItem';
import { templatesOf } from './templates';

/**
 * Works each recipe once, with a new maker at rank 8 in the professions and stores that hold
 * exactly what the recipe needs.
 */
function crafted(hand: Hand): ItemRecord[] {
  return RECIPES.flatMap((recipe, index) => {
    const work = newWork();
    for (const { id } of PROFESSIONS) work.practice[id] = xpAt(levelOfRank(8));
    for (const need of recipe.needs) put(work.goods.stores, need.index, { own: need.count });
    const maker = testCharacter();
    // The list must be replaced before the bench is built, because the bench's pack has to be the
    // same array that is returned below.
    maker.items = [];
    const bench = { work, goods: work.goods, maker, pack: maker.items, nearStores: true, fee: 0 };
    make(recipe, bench, { hand }, seededRandom(index));
    return maker.items;
  });
}

function letter(): ItemRecord {
  const customer = testCharacter();
  const account = accountOf([], 17);
  account.accountGold = 60_000;
  return buyLetter(customer, account, 50_000)!;
}

/**
 * A row counts only if a digit follows its first comma: 'A,3' gives 'A', while a heading such as
 * 'name,gold' and an empty line give nothing.
 */
const LOOT_ROWS = lootSource.split('\n').flatMap((row) => /^(\w+),(?=\d)/.exec(row)?.[1] ?? []);

const SOURCES: Readonly<Record<string, () => readonly ItemRecord[]>> = {
  'every kind': () => {
    registerModItems(() => true);
    const kinds = ITEM_GROUPS.filter((group) => group !== 'Artifacts').flatMap(templatesOf);
    return kinds.map(({ index }) => makeItem(index));
  },
  'the main story': () => GIFTS.map(({ name }) => makeGift(name)),
  artifacts: () => ARTIFACTS.map(({ index }) => makeArtifact(index)),
  'potions, recipes and books': () => [
    ...POTIONS.map(({ key }) => makePotion(key)),
    ...POTIONS.map(makeRecipe),
    ...Array.from({ length: 40 }, (_, seed) => drawBook(seededRandom(seed))),
  ],
  // Levels run from 1 to 25 and dangers from 0 to 3. As 25 and 4 share no factor, 200 seeds cover
  // each of the 100 pairs twice; seed 27 gives level 3 and danger 3.
  loot: () =>
    LOOT_ROWS.flatMap((row) =>
      Array.from({ length: 200 }, (_, seed) =>
        rollLoot(row, { level: 1 + (seed % 25), danger: seed % 4 }, seededRandom(seed)),
      ).flat(),
    ),
  shops: () =>
    Object.values(BUILDING).flatMap((building) =>
      [1, 10, 20].flatMap((quality) => stockShop(building, quality, seededRandom(quality))),
    ),
  workshops: () => [...crafted('quick'), ...crafted('clean')],
  'a bank': () => [letter()],
};

describe.each(Object.entries(SOURCES))('items from %s', (_, source) => {
  const was = { ...switches };
  // The switches are one shared object, so they are changed in place and put back from the copy
  // before anything is compared.
  const items = () => {
    Object.assign(switches, { lootRarity: true, renown: 5 });
    const made = source();
    Object.assign(switches, was);
    // Without this, a source that makes nothing would pass the trade test, whose loop would not
    // run.
    expect(made.length).toBeGreaterThan(0);
    return made;
  };
  const plain = (item: unknown) => JSON.parse(JSON.stringify(item));

  it('are unchanged after saving and loading', () => {
    const owner = testCharacter();
    owner.items = [...items()];
    expect(loadCharacter(plain(writeCharacter(owner)))?.items).toEqual(plain(owner.items));
  });

  // A trade refuses quest items and lent gear and drops the equip slot, so a source whose items
  // carry any of these fails here.
  it('are unchanged after a trade', () => {
    for (const item of items()) expect(readItemRecord(plain(item)), item.name).toEqual(plain(item));
  });
});

// Calls the sources directly, so the switches keep their normal values. Comparing with an empty
// list makes a failure show the potions concerned.
it('every potion that is found or sold has an effect', () => {
  const potions = [...SOURCES['loot']!(), ...SOURCES['shops']!()].filter(
    ({ templateIndex }) => templateIndex === POTION_TEMPLATE,
  );
  expect(potions.filter((potion) => !drinkable(potion))).toEqual([]);
});
