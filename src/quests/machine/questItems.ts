/** Creates the items of a script's `Item` lines. */

import { pick, type RandomSource, rollBetween } from '../../core/random';
import { drawBook } from '../../rules/items/books';
import { ITEM_GROUPS, type ItemRecord, type ItemTemplate } from '../../rules/items/item';
import { makeArtifact, makeClothing, makeGold, makeItem } from '../../rules/items/makeItem';
import { foundKinds, templateAt } from '../../rules/items/templates';
import { drawArmour, drawArms, drawPotion } from '../../rules/loot/drawItems';
import { makeGift } from '../../rules/magic/gifts';
import { makeMagicItem } from '../../rules/magic/magicItems';
import { POTION_TEMPLATE } from '../../rules/magic/potions';
import type { ItemClass } from '../script/definition';
import type { QuestTables } from '../script/tables';

const RICHEST_LEVEL = 20;

/** Kinds of gems for rewards at this level. From RICHEST_LEVEL on, without the cheaper half. */
function gemsFor(level: number): readonly ItemTemplate[] {
  const kinds = foundKinds('Gems').toSorted((a, b) => a.value - b.value);
  return kinds.slice(Math.floor((kinds.length / 2) * Math.min(1, level / RICHEST_LEVEL)));
}

/** An item by group and number; -1 draws one of the group, weapons and armour by the player's level. */
function makeOfGroup(number: number, place: number, level: number, random: RandomSource): ItemRecord {
  const group = ITEM_GROUPS[number];
  if (!group) throw new Error(`there is no group ${number} of things`);
  if (group === 'Weapons') return drawArms({ level }, random);
  if (group === 'Armor') return drawArmour({ level }, random);
  if (group === 'MagicItems') {
    // Quest texts name it in full, so the inventory has to show the same name.
    const { unidentified: _, ...item } = makeMagicItem(level, random);
    return item;
  }
  if (group === 'Books' && place < 0) return drawBook(random);
  // An unknown number becomes a random item of the group. Items that mods add have the number -1, too.
  const known = place < 0 ? undefined : templateAt(group, place);
  const { index } = known ?? pick(random, group === 'Gems' ? gemsFor(level) : foundKinds(group));
  // Bottles are always full.
  if (index === POTION_TEMPLATE) return drawPotion({ level }, random);
  if (group === 'MensClothing' || group === 'WomensClothing') return makeClothing(index, random);
  return group === 'Artifacts' ? makeArtifact(index) : makeItem(index);
}

const GOLD_A_LEVEL = { min: 50, max: 100 };

/** The gold of a reward. Without a range in the script it rises with the player's level. */
export function rewardGold(
  range: readonly [least: number, most: number] | null,
  level: number,
  random: RandomSource,
): number {
  if (range) return rollBetween(random, ...range);
  return rollBetween(random, GOLD_A_LEVEL.min, GOLD_A_LEVEL.max) * Math.min(level, RICHEST_LEVEL);
}

export interface QuestThing {
  readonly record: ItemRecord;
  readonly gold: number | null;
}

export function makeQuestItem(
  item: ItemClass,
  tables: QuestTables,
  level: number,
  random: RandomSource,
): QuestThing {
  if (item.by === 'gold') {
    const amount = rewardGold(item.range, level, random);
    return { record: makeGold(amount), gold: amount };
  }
  if (item.by === 'gift') return { record: { ...makeGift(item.name), questItem: true }, gold: null };
  const [group = -1, place = -1] =
    item.by === 'number' ? [item.group, item.place] : (tables.row('items', item.name) ?? []);
  if (group < 0)
    throw new Error(`no table knows the thing "${item.by === 'number' ? item.group : item.name}"`);
  return { record: { ...makeOfGroup(group, place, level, random), questItem: true }, gold: null };
}
