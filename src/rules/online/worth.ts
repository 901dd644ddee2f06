/** What an item is worth by the game's rules. The service trusts neither the value nor the powers in a save. */

import { FOES } from '../foes/foeTable';
import { artifactOf, POWERS } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';
import { materialOf } from '../items/materials';
import { alike } from '../items/stacks';
import { templateOf } from '../items/templates';
import { priceFactor } from '../loot/rarity';
import { itemEnchantmentPower, powerPoints } from '../magic/enchanting';
import { FOUND_GOLD_PER_POINT } from '../magic/magicItems';
import { spellOf } from '../magic/spells';

/** Points that the strongest soul adds to an item. */
const MAX_SOUL_POINTS = Math.max(...FOES.map(({ soul }) => soul));
/** No goldsmith's work can hold more enchantment points. */
const MAX_CRAFTED_POINTS = 2000;
/** Found items have one power each. Its strength grows with the finder's level. */
const MAX_FOUND_STRENGTH = 60;
/** Gold for each point at the enchanter's. */
const MADE_GOLD_PER_POINT = Math.max(...POWERS.map(({ price }) => price ?? 0));

/** Spells that nobody sells are only in artifacts. */
const isForSale = ({ type, param }: Enchantment): boolean =>
  POWERS[type]?.kind !== 'cast' || (spellOf(param)?.price ?? 0) > 0;

function isFound([power, ...others]: readonly Enchantment[]): boolean {
  const kind = power && POWERS[power.type]?.kind;
  if (!kind || others.length > 0) return false;
  return kind === 'cast' || ((kind === 'attribute' || kind === 'skill') && power.param <= MAX_FOUND_STRENGTH);
}

function canBeMade(item: ItemRecord, powers: readonly Enchantment[]): boolean {
  const enchantmentPoints = Math.min(item.enchantmentPoints ?? 0, MAX_CRAFTED_POINTS);
  const { enchantmentPoints: claimed, ...plain } = item;
  const capacity = itemEnchantmentPower(claimed === undefined ? plain : { ...plain, enchantmentPoints });
  return powers.reduce((sum, power) => sum + powerPoints(power), 0) <= capacity + MAX_SOUL_POINTS;
}

/** Gold for one item; infinite if no rule of the game can make it. */
export function worthOf(item: ItemRecord): number {
  const { enchantments = [], customEnchantments: own = [] } = item;
  const powers = [...enchantments, ...own];
  const artifact = artifactOf(item);
  const base = templateOf(item.templateIndex)?.value ?? 0;
  // The value of an artifact already includes its material.
  if (artifact)
    return alike(powers, artifact.powers) ? Math.max(1, item.value, base) : Number.POSITIVE_INFINITY;
  const plain = base * (materialOf(item)?.price ?? 1);
  const found = isFound(powers);
  // A Masterwork's own enchantment takes nothing of its capacity.
  const isMade = canBeMade(item, enchantments) && (own.length === 0 || isFound(own));
  if (!powers.every(isForSale) || (!found && !isMade)) return Number.POSITIVE_INFINITY;
  const points = powers.reduce((sum, power) => sum + Math.max(0, powerPoints(power)), 0);
  const enchanted = points * (found ? FOUND_GOLD_PER_POINT : MADE_GOLD_PER_POINT);
  return Math.max(1, item.value, plain * priceFactor(item.rarity) + enchanted);
}
