/*
 * Draws batches of sixty quest items from a seeded random source and filters each batch for what
 * must not occur, so a rule has to hold for the whole batch and failures repeat.
 */
import { expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import { ITEM_GROUPS } from '../../rules/items/item';
import { registerModItems } from '../../rules/items/modItems';
import { templateOf } from '../../rules/items/templates';
import { QuestTables } from '../script/tables';
import { makeQuestItem } from './questItems';

it('creates items that can be found: no crafted ones, melee weapons, full bottles, identified magic', () => {
  registerModItems(() => true);
  const random = seededRandom(1);
  const tables = new QuestTables();
  // Place -1 lets the group draw a kind by itself, while 1 asks for one fixed template, as the
  // bottle check does.
  const things = (group: (typeof ITEM_GROUPS)[number], place = -1) =>
    Array.from({ length: 60 }, () => {
      const item = { by: 'number', group: ITEM_GROUPS.indexOf(group), place } as const;
      return makeQuestItem(item, tables, 3, random).record;
    });
  const kinds = (['Metals', 'UselessItems2'] as const).flatMap((group) => things(group));
  expect(kinds.filter(({ templateIndex }) => templateOf(templateIndex)!.rarity >= 20)).toEqual([]);
  expect(things('Weapons').filter(({ name }) => /arrow/i.test(name))).toEqual([]);
  expect(things('MagicItems').filter(({ unidentified }) => unidentified)).toEqual([]);
  expect(things('UselessItems1', 1).filter(({ message }) => !message)).toEqual([]);
});

it('gives experienced players precious gems', () => {
  const gem = { by: 'name', name: 'gem' } as const;
  // gemsFor cuts floor(n / 2 * level / 20) kinds off the cheap end: nothing at level 1 for fewer
  // than 40 kinds, half at level 20. That lifts the minimum from 40 to 200.
  const cheapest = [1, 20].map((level) => {
    const random = seededRandom(1);
    const gems = Array.from({ length: 60 }, () => makeQuestItem(gem, new QuestTables(), level, random));
    return Math.min(...gems.map(({ record }) => record.value));
  });
  expect(cheapest).toEqual([40, 200]);
});
