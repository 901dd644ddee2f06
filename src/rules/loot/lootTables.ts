/** What foes carry and containers hold. */

import lootSource from '../../../data/tables/loot.csv?raw';
import { type RandomSource, rollBetween } from '../../core/random';
import { type Cell, number, readTable, span, text } from '../../core/table';
import { attributeOf } from '../character/attributes';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import type { ItemRecord } from '../items/item';
import { makeGold, makeItem } from '../items/makeItem';
import { addItemToList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { switches } from '../switches';
import { drawFind, type Find, type FindKind } from './drawItems';
import { rollLootItem, wearFound } from './lootRoll';
import { applyRarity, exalt, lootRarityOn, makeLegendary, makeMarvel, rollRarity } from './rarity';
import { seenPiece } from './reforge';

interface OwnThing {
  readonly index: number;
  readonly chance: number;
}

/** Things with their chances: Rat Pelt 50; Fang 15 */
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

const AVERAGE_LUCK = 50;
/** Percent that each step of a place's danger adds to the chance of one thing more. */
const MORE_BY_DANGER = 12;
/** Shares of the legends that are of no set, and of rare finds that are aetheric or gilded. */
const ALONE = 0.25;
const MARVELLOUS = 0.12;
/** Share of the rarer weapons of the shared world that bear a seal. */
const SEALED = 0.2;
/** Kinds of finds that may be more than they seem. */
const MAY_BE_RARE: readonly FindKind[] = ['weapon', 'armour', 'treasure'];

/** Among others a blade may be sworn to whoever makes a name for themselves. */
function drawOne(kind: FindKind, find: Find, random: RandomSource): ItemRecord {
  const item = drawFound(kind, find, random);
  if (switches.renown > 0 && item.rarity && item.group === 'Weapons' && random() < SEALED) item.sealed = true;
  return item;
}

/** A find as it lies there: worn, and now and then magic, rare or a piece of a legend. */
function drawFound(kind: FindKind, find: Find, random: RandomSource): ItemRecord {
  const item = wearFound(drawFind(kind, find, random), find.level);
  if (!lootRarityOn() || !MAY_BE_RARE.includes(kind)) return item;
  const rarity = rollRarity(find.level, find.danger ?? 0, find.luck ?? AVERAGE_LUCK, random);
  if (rarity === 'legendary') {
    // Most legends are of a set; a few stand alone, and whoever has looked into the smoke finds what they saw.
    return !find.seen && random() < ALONE ? exalt(item, random) : makeLegendary(random, find.seen);
  }
  if (rarity === 'rare' && random() < MARVELLOUS)
    return makeMarvel(item, random() < 0.5 ? 'aetheric' : 'gilded');
  return rarity ? applyRarity(item, rarity, random) : item;
}

/** How many a chance brings: 140 is one for sure and a 40 percent chance for another. */
function countFor(chance: number, random: RandomSource): number {
  const sure = Math.floor(chance / 100);
  return sure + (random() * 100 < chance - sure * 100 ? 1 : 0);
}

/** The level of danger by which a find is drawn. */
const levelOfFind = formula('levelOfFind', ({ level }: Find): number => level);

/** Rolls everything that a row of the loot table gives at a level of danger, gold included as an item. */
export function rollLoot(key: string, given: Find, random: RandomSource = Math.random): ItemRecord[] {
  const find = { ...given, level: levelOfFind(given) };
  const row = LOOT.find((candidate) => candidate.key === key);
  if (!row) throw new Error(`there is no loot "${key}"`);
  const items: ItemRecord[] = [];
  // Mods change the level, also to a fraction.
  const gold = Math.round(rollBetween(random, row.gold.min, row.gold.max) * Math.max(1, find.level));
  if (gold > 0) items.push(makeGold(gold));
  for (const kind of KINDS) {
    for (let left = countFor(row[kind], random); left > 0; left--) {
      addItemToList(items, drawOne(kind, find, random));
    }
  }
  // A dangerous place hides one thing more, as good as its danger.
  const { danger = 0, level } = find;
  if (random() * 100 < danger * MORE_BY_DANGER)
    addItemToList(items, rollLootItem(level + danger, { rolls: random }));
  for (const thing of row.things) {
    if (random() * 100 < thing.chance) addItemToList(items, makeItem(thing.index));
  }
  return items;
}

/** The row of the table of loot that tells what a foe has on it. */
const lootRowOf = formula('lootRowOf', ({ careerIndex }: Entity): string => foeRow(careerIndex).loot);

/** Everything that a slain foe leaves: what it wore and carried, and what its kind has on it. Rolled once, as it falls. */
export function lootOfFoe(
  foe: Entity,
  finder: Entity,
  random: RandomSource = Math.random,
  danger = 0,
): ItemRecord[] {
  const seen = seenPiece(finder, random);
  const find: Find = { level: foe.level, luck: attributeOf(finder, 'luck'), danger, seen };
  const own = foe.items.map((item) => wearFound({ ...item, equipSlot: null }, foe.level));
  const found = rollLoot(lootRowOf(foe), find, random);
  // What the smoke has shown has come true.
  if (seen && found.some(({ legendary }) => legendary?.startsWith(`${seen.set}/`))) delete finder.forge?.kin;
  return [...own, ...found];
}
