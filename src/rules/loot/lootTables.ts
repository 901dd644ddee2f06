/** Loot of foes and containers. */

import lootSource from '../../../data/tables/loot.csv?raw';
import { pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { type Cell, number, readTable, span, text, whole } from '../../core/table';
import { attributeOf } from '../character/attributes';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { foeRow, mightOf } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { makeGold, makeItem } from '../items/makeItem';
import { addItemToList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { switches } from '../switches';
import type { LootRarity } from './affixes';
import { drawArmour, drawArms, drawFind, drawJewel, type Find, type FindKind } from './drawItems';
import { rollLootItem, wearFound } from './lootRoll';
import {
  applyRarity,
  exalt,
  leastRarity,
  lootRarityOn,
  makeLegendary,
  makeMarvel,
  rollRarity,
} from './rarity';
import { seenPiece } from './reforge';

interface OwnThing {
  readonly index: number;
  readonly chance: number;
}

/** Items with their chances in percent: Rat Pelt 50; Fang 15 */
const ownThings: Cell<readonly OwnThing[]> = (cell) =>
  cell === '-'
    ? []
    : cell.split(';').map((part) => {
        const words = part.trim().split(' ');
        const chance = number(words.pop() ?? '');
        return { index: templateNamed(words.join(' ')).index, chance };
      });

const LOOT = readTable('loot', lootSource, {
  key: text,
  might: whole,
  gold: span,
  weapon: number,
  armour: number,
  clothing: number,
  potion: number,
  ingredient: number,
  treasure: number,
  book: number,
  goods: number,
  magic: number,
  things: ownThings,
});

const KINDS: readonly FindKind[] = [
  'weapon',
  'armour',
  'clothing',
  'potion',
  'ingredient',
  'treasure',
  'book',
  'goods',
  'magic',
];

/** Percent that each point of a place's danger adds to the chance of an extra item. */
const EXTRA_ITEM_PER_DANGER = 12;
/** Fraction of legendary items that belong to no set, and of rare items that are aetheric or gilded. */
const NO_SET_CHANCE = 0.25;
const MARVEL_CHANCE = 0.12;
/** Fraction of rare weapons that are sealed, in the shared world. */
const SEAL_CHANCE = 0.2;
/** Odds that the best piece is a jewel, beside the chances of the row for weapons and armour. */
const JEWEL_ODDS = 40;
const MAY_BE_RARE: readonly FindKind[] = ['weapon', 'armour', 'treasure'];

/** A found item: worn down, and sometimes magic, rare or legendary. */
function drawOne(kind: FindKind, find: Find, random: RandomSource): ItemRecord {
  const item = wearFound(drawFind(kind, find, random), find.level);
  if (!lootRarityOn() || !MAY_BE_RARE.includes(kind)) return item;
  return withRarity(item, rollRarity(find, random), find, random);
}

/** Gives a new item a rarity. Most legendary ones are replaced by a piece of a set. */
function withRarity(
  given: ItemRecord,
  rarity: LootRarity | null,
  { seen }: Find,
  random: RandomSource,
): ItemRecord {
  if (!rarity) return given;
  let item = given;
  if (rarity === 'legendary') {
    // Most legendary items belong to a set. A foreseen piece always comes first.
    item = !seen && random() < NO_SET_CHANCE ? exalt(item, random) : makeLegendary(random, seen);
  } else if (rarity === 'rare' && random() < MARVEL_CHANCE)
    item = makeMarvel(item, random() < 0.5 ? 'aetheric' : 'gilded');
  else item = applyRarity(item, rarity, random);
  // In the shared world, a weapon may be sealed.
  if (switches.renown > 0 && item.rarity && item.group === 'Weapons' && random() < SEAL_CHANCE)
    item.sealed = true;
  return item;
}

/** Great foes and the best chests always have a piece above plain, others sometimes. */
function addBest(items: ItemRecord[], row: (typeof LOOT)[number], find: Find, random: RandomSource): void {
  const least = lootRarityOn() ? leastRarity(find, random) : null;
  if (!least || items.some(({ rarity }) => rarity && (least === 'magic' || rarity !== 'magic'))) return;
  // Beasts and spirits have no weapons, but jewels of their victims.
  const kinds = [
    { draw: drawArms, odds: row.weapon },
    { draw: drawArmour, odds: row.armour },
    { draw: drawJewel, odds: JEWEL_ODDS },
  ];
  const { draw } = pickWeighted(random, kinds, ({ odds }) => odds);
  const item = wearFound(draw(find, random), find.level);
  addItemToList(items, withRarity(item, rollRarity(find, random, least), find, random));
}

/** Number of items for a chance in percent: 140 means one, and another one with 40 percent. */
function countFor(chance: number, random: RandomSource): number {
  const sure = Math.floor(chance / 100);
  return sure + (random() * 100 < chance - sure * 100 ? 1 : 0);
}

/** Whether a loot table has any kind of item. Those of animals only have their own parts. */
const hasBelongings = (row: (typeof LOOT)[number]): boolean => KINDS.some((kind) => row[kind] > 0);

/** The level for which a find is drawn. */
const levelOfFind = formula('levelOfFind', ({ level }: Find): number => level);

/** Draws everything from a row of the loot table for a level. Gold is included as an item. */
export function rollLoot(key: string, given: Find, random: RandomSource = Math.random): ItemRecord[] {
  const row = LOOT.find((candidate) => candidate.key === key);
  if (!row) throw new Error(`there is no loot "${key}"`);
  const find = { might: row.might, ...given, level: levelOfFind(given) };
  const items: ItemRecord[] = [];
  // Mods can make the level a fraction.
  const gold = Math.round(rollBetween(random, row.gold.min, row.gold.max) * Math.max(1, find.level));
  if (gold > 0) items.push(makeGold(gold));
  for (const kind of KINDS) {
    for (let left = countFor(row[kind], random); left > 0; left--) {
      addItemToList(items, drawOne(kind, find, random));
    }
  }
  // In dangerous places there may be an extra item, drawn for a higher level.
  const { danger = 0, level } = find;
  if (random() * 100 < danger * EXTRA_ITEM_PER_DANGER && hasBelongings(row)) {
    const extra = rollLootItem(level + danger, { rolls: random, rarityOn: false });
    addItemToList(items, lootRarityOn() ? withRarity(extra, rollRarity(find, random), find, random) : extra);
  }
  for (const thing of row.things) {
    if (random() * 100 < thing.chance) addItemToList(items, makeItem(thing.index));
  }
  addBest(items, row, find, random);
  return items;
}

/** The row of the loot table for a foe. */
const lootRowOf = formula('lootRowOf', ({ careerIndex }: Entity): string => foeRow(careerIndex).loot);

/** What the finder's level and luck bring to a find in a place. */
export const findFor = (finder: Entity, danger = 0): Find => ({
  level: finder.level,
  luck: attributeOf(finder, 'luck'),
  danger,
});

/** The loot of a dead foe: what it wore and carried, and the loot of its kind. Drawn once, when it dies. */
export function lootOfFoe(
  foe: Entity,
  finder: Entity,
  random: RandomSource = Math.random,
  danger = 0,
): ItemRecord[] {
  const seen = seenPiece(finder, random);
  const find: Find = {
    ...findFor(finder, danger),
    level: foe.level,
    might: mightOf(foe),
    carried: true,
    seen,
  };
  const own = foe.items.map((item) => wearFound({ ...item, equipSlot: null }, foe.level));
  const found = rollLoot(lootRowOf(foe), find, random);
  // The foreseen piece was found.
  if (seen && found.some(({ legendary }) => legendary?.startsWith(`${seen.set}/`))) delete finder.forge?.kin;
  return [...own, ...found];
}
