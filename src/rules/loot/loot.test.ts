/*
 * Checks loot from the value of a single affix up to whole shops and the remains of a rat. Random
 * draws mostly come from seeded sources, so a failure can be repeated. Many expected numbers and
 * names come from the data tables, so a change there can break a test without any change of code.
 * The switches are shared by all tests here, so a test that turns one on must turn it back.
 */
import { describe, expect, it, onTestFinished } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { equipItem } from '../items/equip';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { powersOf } from '../magic/wornEffects';
import { buyingPrice, sellingPrice } from '../shops/prices';
import { stockShop } from '../shops/stock';
import { type Shop, trade } from '../shops/trade';
import { switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { affixTierValue } from './affixes';
import { ITEM_SETS, setBonusLines } from './itemSets';
import { rollLootItem } from './lootRoll';
import { rollLoot } from './lootTables';
import { applyRarity, renameRarityItems } from './rarity';

/**
 * A new object each time, so a test can change its sword without touching another one.
 */
const sword = (fields: Partial<ItemRecord>): ItemRecord => ({ ...makeByName('Steel:Longsword'), ...fields });

// Each row has a label, the sword's fields, the index of the affix and the value expected. Null
// for a legendary item means that linePower falls back to the rare value. The threshold is 1 and
// needs at least two affixes: in the exalted sword with bear and cat, only index 1 gets its
// legendary value.
it.each<[string, Partial<ItemRecord>, number, number | null]>([
  ['a rare line', { rarity: 'rare', affixes: [{ id: 'bear' }] }, 0, 6],
  ['an affix with a gem', { rarity: 'rare', affixes: [{ id: 'bear', gem: 1 }] }, 0, null],
  ['an unknown affix', { rarity: 'rare', affixes: [{ id: 'dodo' }] }, 0, null],
  ['an item without affixes', { rarity: 'rare' }, 0, null],
  [
    'the technique affix of a legendary item at any position',
    { rarity: 'legendary', affixes: [{ id: 'technique' }] },
    0,
    6,
  ],
  [
    'a legendary item that is not exalted',
    { rarity: 'legendary', affixes: [{ id: 'bear' }, { id: 'cat' }] },
    1,
    null,
  ],
  ['an exalted one', { rarity: 'legendary', exalted: true, affixes: [{ id: 'bear' }, { id: 'cat' }] }, 1, 10],
  [
    'an exalted item before the threshold',
    { rarity: 'legendary', exalted: true, affixes: [{ id: 'bear' }, { id: 'cat' }] },
    0,
    null,
  ],
  [
    'an exalted item without a threshold',
    { rarity: 'legendary', exalted: true, affixes: [{ id: 'bear' }] },
    0,
    null,
  ],
])('values %s', (_, fields, index, value) => {
  expect(affixTierValue(sword(fields), index)).toBe(value);
});

it('magic items of older saves get the material in their name, once', () => {
  const affixes = [{ id: 'bear' }];
  const old = sword({ name: 'Longsword of the Bear', rarity: 'magic', affixes });
  const own = sword({ name: 'Grandmother', rarity: 'magic', affixes });
  const legend = sword({ name: 'Longsword of the Bear', rarity: 'legendary', affixes });
  // The frozen copy still has the old name, and writing to it would throw. The null stands for an
  // empty place in the list.
  const items = [old, own, legend, Object.freeze({ ...old }), null];
  // The first call renames one item, the second finds nothing left to do.
  expect([renameRarityItems(items), renameRarityItems(items)]).toEqual([1, 0]);
  expect([old.name, own.name]).toEqual(['Steel Longsword of the Bear', 'Grandmother']);
});

it('describes the bonuses of a set, the missing pieces and why it is inactive', () => {
  // Chosen by its position in sets.json, so reordering the sets breaks the texts below.
  const set = ITEM_SETS[1]!;
  const ada = testCharacter();
  const pieces = set.pieces.map((name, place) => ({ ...makeByName(name), legendary: `${set.key}/${place}` }));
  ada.items.push(...pieces);
  // The fourth piece stays in the pack, yet it can still describe the set.
  for (const piece of pieces.slice(0, 3)) equipItem(ada, piece);
  expect(setBonusLines(pieces[3]!, ada)).toEqual([
    "The Magpie's Wardrobe: 3 of 4 worn, Quick Eye",
    '2 pieces - Quick Eye: +8 luck',
    '4 pieces - Light Wing: +12 speed, +15 stealth (1 more)',
  ]);
  // The character sheet lists effects by name.
  expect(ada.activeEffects).toMatchObject([{ stat: 'luck', magnitude: 8, name: set.name }]);
  // An unidentified piece no longer counts. Two are left, which is just enough for the first tier.
  pieces[1]!.unidentified = true;
  expect(setBonusLines(pieces[3]!, ada)[0]).toBe("The Magpie's Wardrobe: 2 of 4 worn, Quick Eye");
  expect(setBonusLines(pieces[1]!, ada)).toEqual([]);
  delete pieces[1]!.unidentified;
  pieces[0]!.currentCondition = 0;
  // Compares the last nine characters of each line. The first ending has only eight, so it is
  // padded with the s that precedes it. The tier at 4 still names the missing piece, not the
  // broken one.
  expect(setBonusLines(pieces[3]!, ada).map((line) => line.slice(-9))).toEqual(
    [' broken)', ' (asleep)', ' (1 more)'].map((end) => end.padStart(9, 's')),
  );
  expect(setBonusLines(makeByName('Dagger'), ada)).toEqual([]);
});

it("a sealed weapon does more damage the higher its owner's renown", () => {
  const blade = sword({ rarity: 'magic', sealed: true });
  // The sword has no affixes, so its list is empty at renown 0. The powers are read inside the
  // loop, while the switch has the value in question.
  const sharpness = [0, 1, 12].map((renown) => {
    switches.renown = renown;
    return powersOf(blade).map(({ param }) => param);
  });
  // Reset before the check, so that a failure leaves no renown behind for later tests.
  switches.renown = 0;
  expect(sharpness).toEqual([[], [1], [3]]);
});

describe('a found item', () => {
  it('is worn down by the level of its place, and magic only while that rule is on', () => {
    for (let seed = 0; seed < 200; seed++) {
      const plain = rollLootItem(3, { rolls: seededRandom(seed), rarityOn: false });
      expect(plain.rarity).toBeUndefined();
      const full = plain.maxCondition ?? 0;
      // Level 3 gives 0.4 + 0.6 * 2 / 20 = 0.46. The tolerance of 0.05 leaves room for rounding to
      // whole points.
      if (full > 0) expect(plain.currentCondition! / full).toBeCloseTo(0.46, 1);
    }
    // At level 20 the chance is 20 * 0.008 = 0.16, so about 48 of 300 rolls should turn magic.
    const rarities = Array.from(
      { length: 300 },
      (_, seed) => rollLootItem(20, { rolls: seededRandom(seed), rarityOn: true }).rarity,
    );
    expect(new Set(rarities)).toEqual(new Set([undefined, 'magic']));
  });

  it('stays ordinary if its kind cannot be rare', () => {
    const loaf = makeByName('Bread');
    // Passes a copy, so the loaf stays a true comparison even if the argument is changed in place.
    expect(applyRarity({ ...loaf }, 'rare', Math.random)).toEqual(loaf);
  });
});

describe('a shop', () => {
  it('sells nothing worthless, such as letters without a word in them', () => {
    const stock = Array.from({ length: 100 }, (_, seed) =>
      stockShop(BUILDING.GeneralStore, 10, seededRandom(seed)),
    );
    // Catches a value of 0 as well as a missing one.
    expect(stock.flat().filter(({ value }) => !value)).toEqual([]);
  });

  it('never pays more than it asks, at any Mercantile skill', () => {
    const ada = testCharacter();
    for (const building of [BUILDING.GeneralStore, BUILDING.PawnShop, BUILDING.WeaponSmith]) {
      for (const quality of [1, 20]) {
        // Pairs the highest skill with the poorest shop, and no skill with the best one.
        ada.skills.Mercantile = quality === 1 ? 200 : 0;
        for (const item of stockShop(building, quality, seededRandom(quality))) {
          expect(buyingPrice(ada, item, quality)).toBeGreaterThan(sellingPrice(ada, item, quality));
        }
      }
    }
  });

  it('trades the whole basket or nothing', () => {
    const shop: Shop = {
      building: BUILDING.WeaponSmith,
      quality: 10,
      shelves: [makeByName('Mithril:Greatsword')],
    };
    const dagger = makeByName('Dagger');
    const ada = testCharacter({ gold: 50, items: [dagger] });
    equipItem(ada, dagger);
    // Copies the shelves, because the list is compared again after the trade has changed them.
    const wish = { buy: [...shop.shelves], sell: [dagger] };
    // The trade runs first, and the other entries then show that gold, items and shelves are
    // untouched.
    expect([trade(ada, shop, wish), ada.gold, ada.items, shop.shelves]).toEqual([
      'tooPoor',
      50,
      [dagger],
      wish.buy,
    ]);
    ada.gold = 100_000;
    const total = ada.gold;
    expect([trade(ada, shop, wish), ada.items, shop.shelves, dagger.equipSlot]).toEqual([
      null,
      wish.buy,
      [dagger],
      null,
    ]);
    expect(ada.gold).toBeLessThan(total);
    // The same wish fails now, since both items have changed hands.
    expect(trade(ada, shop, wish)).toBe('gone');
    expect(trade(ada, shop, { buy: [], sell: [{ ...dagger, questItem: true }] })).toBe('gone');
  });

  it('sells one wagon at a time, and a new one is not worn down', () => {
    const [old, fresh] = [makeByName('Cart'), makeByName('Cart')];
    const shop: Shop = { building: BUILDING.PawnShop, quality: 10, shelves: [fresh] };
    const ada = testCharacter({ gold: 1e6, items: [old], upkeep: { fedAt: 0, bond: 0, wear: 90 } });
    expect(trade(ada, shop, { buy: [fresh], sell: [] })).toBe('secondWagon');
    // Taken while the switch is off, so the wear of 90 does not lower it.
    const full = sellingPrice(ada, old, 10);
    switches.wornWagonsCheaper = true;
    onTestFinished(() => {
      switches.wornWagonsCheaper = false;
    });
    expect(sellingPrice(ada, old, 10)).toBeLessThan(full / 2);
    // Selling the old cart in the same trade makes room for the new one and sets the wear to 0.
    expect([trade(ada, shop, { buy: [fresh], sell: [old] }), ada.upkeep?.wear]).toEqual([null, 0]);
    expect(sellingPrice(ada, fresh, 10)).toBe(full);
  });
});

it('rats have no armour and potions, however dangerous the place is', () => {
  const find = { level: 5, danger: 5 };
  // Danger 5 gives a 60 percent chance of an extra item, so many of the 50 seeds would show one if
  // hasBelongings did not rule it out for this row.
  const found = Array.from({ length: 50 }, (_, seed) => rollLoot('pelt', find, seededRandom(seed))).flat();
  expect(new Set(found.map(({ name }) => name))).toEqual(new Set(['Rat Pelt', 'Fang']));
});
