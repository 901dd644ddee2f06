/** Draws single items of random loot: weapons, armour, clothes, potions, treasure. */

import { pick, pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { drawBook } from '../items/books';
import { drawMaterial } from '../items/drawMaterial';
import type { ItemGroup, ItemRecord, ItemTemplate } from '../items/item';
import { makeArmour, makeArrows, makeClothing, makeItem, makeWeapon } from '../items/makeItem';
import { templateNamed, templatesOf } from '../items/templates';
import { weaponKind } from '../items/weapons';
import { makeMagicItem } from '../magic/magicItems';
import { makePotion, potionsAt } from '../magic/potions';
import { switches } from '../switches';
import type { SetPiece } from './rarity';

export interface Find {
  /** Level of the place or foe. */
  readonly level: number;
  readonly luck?: number;
  /** The place's danger: see encounters.csv. */
  readonly danger?: number;
  /** A set piece that the finder has foreseen. */
  readonly seen?: SetPiece | undefined;
}

/** A rarity is found from level `rarity - OPEN_FROM` on. */
const OPEN_FROM = 5;
const NEVER_FOUND = 20;

const BANDAGE = templateNamed('Bandage').index;

/** Kinds of a group that can be random loot. Others, such as bars and planks, can only be made. */
export const foundKinds = (group: ItemGroup): readonly ItemTemplate[] =>
  templatesOf(group).filter(({ rarity }) => rarity < NEVER_FOUND);

/** Common kinds are drawn more often. */
function drawKind(kinds: readonly ItemTemplate[], level: number, random: RandomSource): ItemTemplate {
  const open = kinds.filter(
    ({ rarity, index }) =>
      rarity < NEVER_FOUND && rarity <= OPEN_FROM + level && (switches.bandaging || index !== BANDAGE),
  );
  return pickWeighted(random, open, ({ rarity }) => 1 / rarity);
}

const ARROW_CHANCE = 0.12;

export function drawWeapon(find: Find, random: RandomSource): ItemRecord {
  return random() < ARROW_CHANCE ? makeArrows(rollBetween(random, 5, 25)) : drawArms(find, random);
}

/** A weapon, never arrows. */
export function drawArms({ level, luck }: Find, random: RandomSource): ItemRecord {
  const kinds = templatesOf('Weapons').filter(({ index }) => weaponKind(makeItem(index)));
  const kind = drawKind(kinds, level, random);
  return makeWeapon(kind.index, drawMaterial('weapon', level, random, luck));
}

export function drawArmour({ level, luck }: Find, random: RandomSource): ItemRecord {
  const kind = drawKind(templatesOf('Armor'), level, random);
  return makeArmour(kind.index, drawMaterial('armour', level, random, luck));
}

export function drawClothing(random: RandomSource): ItemRecord {
  const group: ItemGroup = random() < 0.5 ? 'MensClothing' : 'WomensClothing';
  return makeClothing(pick(random, templatesOf(group)).index, random);
}

export function drawPotion({ level }: Find, random: RandomSource): ItemRecord {
  return makePotion(pick(random, potionsAt(level)));
}

export function drawOf(groups: readonly ItemGroup[], { level }: Find, random: RandomSource): ItemRecord {
  return makeItem(drawKind(groups.flatMap(templatesOf), level, random).index);
}

export const INGREDIENTS: readonly ItemGroup[] = [
  'Herbs',
  'SmallPlants',
  'LargePlants',
  'Organs',
  'Skins',
  'MythicParts',
  'HolyThings',
  'Metals',
  'Minerals',
];
export const TREASURE: readonly ItemGroup[] = ['Gems', 'Jewellery', 'ReligiousItems', 'Paintings'];
export const GOODS: readonly ItemGroup[] = ['UselessItems2', 'UselessItems1', 'Drugs'];

export type FindKind =
  'weapon' | 'armour' | 'clothing' | 'potion' | 'ingredient' | 'treasure' | 'book' | 'goods' | 'magic';

/** Draws an item of a kind for a level. */
export function drawFind(kind: FindKind, find: Find, random: RandomSource): ItemRecord {
  switch (kind) {
    case 'weapon':
      return drawWeapon(find, random);
    case 'armour':
      return drawArmour(find, random);
    case 'clothing':
      return drawClothing(random);
    case 'potion':
      return drawPotion(find, random);
    case 'ingredient':
      return drawOf(INGREDIENTS, find, random);
    case 'treasure':
      return drawOf(TREASURE, find, random);
    case 'book':
      return drawBook(random);
    case 'goods':
      return drawOf(GOODS, find, random);
    case 'magic':
      return makeMagicItem(find.level, random);
  }
}
