/** What rare things do beside their lines: an edge that was honed, and the finds that carry one gift of their own. */

import { powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { switches } from '../switches';

const power = (key: string, param: number): Enchantment => ({ type: powerType(key), param });

/** Aetheric things are steeped in magic, gilded ones in the favour of the great. */
const MARVELS = {
  aetheric: [power('ExtraSpellPoints', 25), power('Intelligence', 8), power('Willpower', 8)],
  gilded: [power('Personality', 12), power('Luck', 6), power('Mercantile', 15)],
} as const;
export type Marvel = keyof typeof MARVELS;

/** A blade is honed to cut deeper, armour to cover better, a jewel to lend strength to spells. */
function honed({ group, honed: times = 0 }: ItemRecord): readonly Enchantment[] {
  if (times === 0) return [];
  if (group === 'Weapons') return [power('Sharp', times)];
  return [group === 'Armor' ? power('Strengthens', times) : power('ExtraSpellPoints', 5 * times)];
}

/** Renown for each point of harm that a seal adds. */
const RENOWN_A_POINT = 5;

const seal = ({ sealed }: ItemRecord): readonly Enchantment[] =>
  sealed && switches.renown > 0 ? [power('Sharp', 1 + Math.floor(switches.renown / RENOWN_A_POINT))] : [];

export function marvelPowers(item: ItemRecord): readonly Enchantment[] {
  if (!switches.lootRarity) return [];
  const gift = item.rarity === 'aetheric' || item.rarity === 'gilded' ? MARVELS[item.rarity] : [];
  return [...gift, ...honed(item), ...seal(item)];
}
