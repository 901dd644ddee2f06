/** Magic, rare and legendary items: how often they are found, and how they are made. */

import { pick, type RandomSource } from '../../core/random';
import { AVERAGE_LUCK } from '../items/drawMaterial';
import type { ItemRecord, Rarity } from '../items/item';
import { makeByName } from '../items/makeItem';
import { materialOf } from '../items/materials';
import { templateOf } from '../items/templates';
import { switches } from '../switches';
import { AFFIXES, type AffixRow, affixRow, type LootRarity } from './affixes';
import type { Find } from './drawItems';
import { ITEM_SETS, type SetPiece } from './itemSets';
import type { Marvel } from './marvels';

export const lootRarityOn = (): boolean => switches.lootRarity;

/** Number of affixes of each rarity, and factor on the value. */
const LINES: Readonly<Record<LootRarity, number>> = { magic: 1, rare: 2, legendary: 3 };
const MARVEL_VALUE_FACTOR = 6;
const VALUE_FACTORS: Readonly<Record<LootRarity, number>> = { magic: 2, rare: 4, legendary: 10 };

/** Factor on the value of a kind for each rarity. */
export const priceFactor = (rarity: Rarity | undefined): number => {
  if (!rarity) return 1;
  return rarity === 'aetheric' || rarity === 'gilded' ? MARVEL_VALUE_FACTOR : VALUE_FACTORS[rarity];
};

type Bearer = AffixRow['on'];

/** Which affixes an item can have; null if it can never be rare. */
function bearerOf(item: ItemRecord): Exclude<Bearer, 'all'> | null {
  if (item.group === 'Weapons') return materialOf(item) ? 'weapon' : null;
  if (item.group === 'Armor') return 'armour';
  return item.group === 'Jewellery' ? 'jewellery' : null;
}

/** "Keen Steel Dagger of the Bear". */
export function rarityName(base: string, affixes: readonly { readonly id: string }[]): string {
  const words = affixes.flatMap(({ id }) => affixRow(id)?.word ?? []);
  const before = words.find((word) => !word.startsWith('of '));
  const after = words.find((word) => word.startsWith('of '));
  return [before, base, after].filter(Boolean).join(' ');
}

/** The material, which comes before the name of the kind. */
export function namePrefix(item: ItemRecord): string {
  const material = materialOf(item);
  return material ? `${material.name} ` : '';
}

/** Material and kind, without affixes. */
export const plainName = (item: ItemRecord): string =>
  `${namePrefix(item)}${templateOf(item.templateIndex)?.name ?? item.name}`;

/** The affixes that an item of a rarity can have. */
export function openLines(item: ItemRecord, rarity = item.rarity): readonly AffixRow[] {
  const bearer = bearerOf(item);
  if (!bearer || !rarity || rarity === 'aetheric' || rarity === 'gilded') return [];
  return AFFIXES.filter((row) => (row.on === bearer || row.on === 'all') && row[rarity] > 0);
}

/** Makes a new item magic, rare or legendary. If its kind cannot be, it stays unchanged. */
export function applyRarity(item: ItemRecord, rarity: LootRarity, random: RandomSource): ItemRecord {
  const open = openLines(item, rarity);
  if (open.length === 0) return item;
  const affixes: { id: string }[] = [];
  for (let left = LINES[rarity]; left > 0; left--) {
    const { id } = pick(
      random,
      open.filter((row) => !affixes.some((taken) => taken.id === row.id)),
    );
    affixes.push({ id });
  }
  const base = plainName(item);
  Object.assign(item, {
    rarity,
    affixes,
    name: rarityName(base, affixes),
    value: item.value * VALUE_FACTORS[rarity],
  });
  // Rare and legendary items are unidentified at first.
  if (rarity !== 'magic') item.unidentified = true;
  return item;
}

/** First word of the English name. `thingName` translates it. */
export const MARVEL_WORDS = { aetheric: 'Aetheric', gilded: 'Gilded', exalted: 'Exalted' } as const;

/** Makes a new item aetheric or gilded. If its kind cannot be, it stays unchanged. */
export function makeMarvel(item: ItemRecord, rarity: Marvel): ItemRecord {
  if (!bearerOf(item)) return item;
  const name = `${MARVEL_WORDS[rarity]} ${plainName(item)}`;
  return Object.assign(item, { rarity, name, value: item.value * MARVEL_VALUE_FACTOR, unidentified: true });
}

/** Makes an item a legendary one of no set, with its full strength. */
export function exalt(item: ItemRecord, random: RandomSource): ItemRecord {
  if (applyRarity(item, 'legendary', random).rarity !== 'legendary') return item;
  return Object.assign(item, { exalted: true, name: `${MARVEL_WORDS.exalted} ${item.name}` });
}

/** A random set piece, or the one that the finder has foreseen. */
export function makeLegendary(random: RandomSource, seen?: SetPiece): ItemRecord {
  const set = ITEM_SETS.find(({ key }) => key === seen?.set) ?? pick(random, ITEM_SETS);
  const place = seen?.place ?? Math.floor(random() * set.pieces.length);
  const item = applyRarity(makeByName(set.pieces[place] ?? ''), 'legendary', random);
  item.legendary = `${set.key}/${place}`;
  item.name = `${templateOf(item.templateIndex)?.name} of the ${set.name.replace(/^The /, '')}`;
  return item;
}

/** Might from which loot always has a magic item, and a rare one. */
const GREAT = { magic: 10, rare: 20 } as const;
/** From this might on, a weaker foe may have a magic piece too: one percent for each point. */
const STRONG = 5;

/** The rarity that the best piece of a find has at least; null if all may be plain. */
export function leastRarity({ might = 0 }: Find, random: RandomSource): 'magic' | 'rare' | null {
  if (might >= GREAT.rare) return 'rare';
  const isMagic = might >= GREAT.magic || (might >= STRONG && random() * 100 < might);
  return isMagic ? 'magic' : null;
}

/** Each point of a place's danger adds this much might. */
const MIGHT_PER_DANGER = 3;
/** Chance of each rarity for one piece, in percent per point of might. */
const CHANCES = { legendary: 0.03, rare: 0.3, magic: 1.5 } as const;
/** The same for the best piece of a find, which is magic at least. */
const BEST_CHANCES = { legendary: 0.1, rare: 0.8, magic: 0 } as const;

/** Draws a rarity by what had the item, where, and the finder's luck. No level counts. */
export function rollRarity(
  { might = 0, danger = 0, luck = AVERAGE_LUCK }: Find,
  random: RandomSource,
  least: LootRarity | null = null,
): LootRarity | null {
  const reach = (might + danger * MIGHT_PER_DANGER) * (0.5 + luck / (2 * AVERAGE_LUCK));
  const chances = least ? BEST_CHANCES : CHANCES;
  const roll = random() * 100;
  if (roll < reach * chances.legendary) return 'legendary';
  if (roll < reach * (chances.legendary + chances.rare)) return 'rare';
  if (roll < reach * (chances.legendary + chances.rare + chances.magic)) return 'magic';
  return least;
}

/**
 * Adds the material to the names of magic and rare items of older saves. Returns the number of items changed.
 */
export function renameRarityItems(items: unknown): number {
  if (!Array.isArray(items)) return 0;
  let renamed = 0;
  for (const item of items as (ItemRecord | null)[]) {
    if (!item || (item.rarity !== 'magic' && item.rarity !== 'rare')) continue;
    if (!Array.isArray(item.affixes) || Object.isFrozen(item)) continue;
    const prefix = namePrefix(item);
    const bare = templateOf(item.templateIndex)?.name;
    if (!prefix || !bare || item.name !== rarityName(bare, item.affixes)) continue;
    item.name = rarityName(prefix + bare, item.affixes);
    renamed += 1;
  }
  return renamed;
}
