/** Extra powers of rare items: honing, seals, and the bonuses of aetheric and gilded ones. */

import { powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { switches } from '../switches';

const power = (key: string, param: number): Enchantment => ({ type: powerType(key), param });

/** Aetheric items help magic, gilded ones luck and charm. */
const MARVELS = {
  aetheric: [power('ExtraSpellPoints', 25), power('Intelligence', 8), power('Willpower', 8)],
  gilded: [power('Personality', 12), power('Luck', 6), power('Mercantile', 15)],
} as const;
export type Marvel = keyof typeof MARVELS;

/** Honing makes weapons sharper, armour stronger, and gives jewellery spell points. */
function honed({ group, honed: times = 0 }: ItemRecord): readonly Enchantment[] {
  if (times === 0) return [];
  if (group === 'Weapons') return [power('Sharp', times)];
  return [group === 'Armor' ? power('Strengthens', times) : power('ExtraSpellPoints', 5 * times)];
}

/** Renown for each extra point of damage of a sealed weapon. */
const RENOWN_PER_DAMAGE = 5;

const seal = ({ sealed }: ItemRecord): readonly Enchantment[] =>
  sealed && switches.renown > 0 ? [power('Sharp', 1 + Math.floor(switches.renown / RENOWN_PER_DAMAGE))] : [];

export function marvelPowers(item: ItemRecord): readonly Enchantment[] {
  if (!switches.lootRarity) return [];
  const gift = item.rarity === 'aetheric' || item.rarity === 'gilded' ? MARVELS[item.rarity] : [];
  return [...gift, ...honed(item), ...seal(item)];
}
