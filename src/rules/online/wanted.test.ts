/*
 * Checks which items may fill a buy order, and that the wares offered for ordering are usable. The
 * first test runs a table of orders and items through fits, with helpers that lay changed fields
 * over an item made by name. The second passes each ware through readItemRecord before matching it
 * with itself, so a ware that the reader rejects fails too.
 */
import { expect, test } from 'vitest';
import { powerType } from '../items/artifacts';
import { ITEM_GROUPS, type ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { readItemRecord } from '../items/readItem';
import { fits, type Wanted, wantedOf, waresOf } from './wanted';

const sword = (more: Partial<ItemRecord> = {}, name = 'Steel:Longsword'): ItemRecord => ({
  ...makeByName(name),
  ...more,
});
const strong = (param: number) => ({ enchantments: [{ type: powerType('Strength'), param }] });
/**
 * Here param picks a spell, not a strength, so 5 does not satisfy an order for 4, while Strength 6
 * does.
 */
const bolt = (param: number) => ({ enchantments: [{ type: powerType('CastWhenStrikes'), param }] });
const bread = makeByName('Bread');
const made = (quality: number) => ({ made: { by: 'Cid', quality }, enchantmentPoints: 90 });
/**
 * The power sits in customEnchantments and leaves enchantments empty, which is all that a plain
 * order demands.
 */
const masterwork = { ...made(3), customEnchantments: strong(4).enchantments };

test('an order takes what is as good as it asks for, and nothing else', () => {
  const order = (item: ItemRecord, more: Partial<Wanted> = {}): Wanted => ({
    item,
    quality: 0,
    condition: 0,
    ...more,
  });
  const plain = order(sword());
  // Bread has no quality, so a minimum of 3 could never be met; wantedOf turns 3 and 75 into 0 and
  // 0.
  const cases: [string, Wanted, ItemRecord, boolean][] = [
    ['the same', plain, sword(), true],
    ['another metal', plain, sword({}, 'Iron:Longsword'), false],
    ['another kind', plain, sword({}, 'Steel:Broadsword'), false],
    ['an enchanted one for a plain order', plain, sword(strong(4)), false],
    ['a rare one for a plain order', plain, sword({ rarity: 'rare' }), false],
    ['a crafted one', plain, sword(made(2)), true],
    ['a Masterwork with its own power', order(sword(), { quality: 3 }), sword(masterwork), true],
    ['an enchanted Masterwork', plain, sword({ ...masterwork, ...strong(4) }), false],
    ['unknown powers', plain, sword({ unidentified: true }), false],
    ['a stronger power', order(sword(strong(4))), sword(strong(6)), true],
    ['a weaker power', order(sword(strong(4))), sword(strong(3)), false],
    ['another spell', order(sword(bolt(4))), sword(bolt(5)), false],
    ['lower quality', order(sword(), { quality: 2 }), sword(made(1)), false],
    ['spoilt food', order(bread), { ...bread, foodStage: 2 }, false],
    ['a kind without qualities, chosen after a sword', wantedOf(bread, 3, 75), bread, true],
    ['broken', order(sword(), { condition: 50 }), sword({ currentCondition: 10 }), false],
  ];
  for (const [name, wanted, item, does] of cases) expect(fits(wanted, item), name).toBe(does);
});

test('every ware that can be ordered is a valid item, and fits its own order', () => {
  for (const item of ITEM_GROUPS.flatMap(waresOf)) {
    const read = readItemRecord(item);
    // A null from the reader is not true either, and the message names the ware that failed.
    expect(read && fits({ item: read, quality: 0, condition: 100 }, read), item.name).toBe(true);
  }
});
