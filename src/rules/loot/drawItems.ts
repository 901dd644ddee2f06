/** Draws single items of random loot: weapons, armour, clothes, potions, treasure. */

import { pick, pickWeighted, type RandomSource, rollBetween } from '../../core/random';
import { drawBook } from '../items/books';
import { drawMaterial } from '../items/drawMaterial';
import type { ItemGroup, ItemRecord, ItemTemplate } from '../items/item';
import { makeArmour, makeArrows, makeClothing, makeItem, makeWeapon } from '../items/makeItem';
import { NEVER_FOUND, templateNamed, templatesOf } from '../items/templates';
import { weaponKind } from '../items/weapons';
import { makeMagicItem } from '../magic/magicItems';
import { makePotion, potionsAt } from '../magic/potions';
import { switches } from '../switches';
import type { SetPiece } from './itemSets';

export interface Find {
  /** Level of the place or foe: for materials, gold and kinds, never for the rarity. */
  readonly level: number;
  /** The finder's luck. */
  readonly luck?: number;
  /** The place's danger: see encounters.csv. */
  readonly danger?: number;
  /** How great the foe is (`mightOf`); for containers it is in loot.csv. */
  readonly might?: number;
  /** A foe has it on its body, so it is small. */
  readonly carried?: boolean;
  /** A set piece that the finder has foreseen. */
  readonly seen?: SetPiece | undefined;
}

/** A rarity is found from level `rarity - OPEN_FROM` on. */
const OPEN_FROM = 5;

const BANDAGE = templateNamed('Bandage').index;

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

/** Fine clothes are rare outside shops. */
const drawWornClothing = ({ level }: Find, random: RandomSource): ItemRecord =>
  makeClothing(
    drawKind([...templatesOf('MensClothing'), ...templatesOf('WomensClothing')], level, random).index,
    random,
  );

export function drawClothing(random: RandomSource): ItemRecord {
  const group: ItemGroup = random() < 0.5 ? 'MensClothing' : 'WomensClothing';
  return makeClothing(pick(random, templatesOf(group)).index, random);
}

export function drawPotion({ level }: Find, random: RandomSource): ItemRecord {
  return makePotion(pick(random, potionsAt(level)));
}

export function drawOf(
  groups: readonly ItemGroup[],
  { level }: Find,
  random: RandomSource,
  maxKg = Infinity,
): ItemRecord {
  const kinds = groups.flatMap(templatesOf).filter(({ baseWeight }) => baseWeight <= maxKg);
  return makeItem(drawKind(kinds, level, random).index);
}

export const drawJewel = (find: Find, random: RandomSource): ItemRecord =>
  drawOf(['Jewellery'], find, random);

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

/** Weight limit in kilograms for what foes carry: an imp has no bear pelt. */
const CARRIED_KG = { ingredient: 0.5, treasure: 0.5, goods: 2 } as const;

/** Draws an item of a kind for a level. */
export function drawFind(kind: FindKind, find: Find, random: RandomSource): ItemRecord {
  const maxKg = (what: keyof typeof CARRIED_KG) => (find.carried ? CARRIED_KG[what] : Infinity);
  switch (kind) {
    case 'weapon':
      return drawWeapon(find, random);
    case 'armour':
      return drawArmour(find, random);
    case 'clothing':
      return drawWornClothing(find, random);
    case 'potion':
      return drawPotion(find, random);
    case 'ingredient':
      return drawOf(INGREDIENTS, find, random, maxKg('ingredient'));
    case 'treasure':
      return drawOf(TREASURE, find, random, maxKg('treasure'));
    case 'book':
      return drawBook(random);
    case 'goods':
      return drawOf(GOODS, find, random, maxKg('goods'));
    case 'magic':
      return makeMagicItem(find.level, random);
  }
}
