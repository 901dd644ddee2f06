/** Gems set into affixes: the gem's effect replaces that of the affix. */

import gemsSource from '../../../data/tables/gems.csv?raw';
import { oneOf, readTable, whole } from '../../core/table';
import { POWERS, powerType } from '../items/artifacts';
import { type Enchantment, type ItemRecord, mayPartWith } from '../items/item';

export const GEMS = readTable('gems', gemsSource, {
  gem: whole,
  power: oneOf(POWERS.map((power) => power.key)),
  magic: whole,
  rare: whole,
  legendary: whole,
});

/** Quests still need their gems. */
export const isSettable = (item: ItemRecord): boolean =>
  item.group === 'Gems' && mayPartWith(item) && GEMS.some(({ gem }) => gem === item.templateIndex);

/** The effect of a gem in an item of a rarity. */
export function gemPower(gem: number, rarity: 'magic' | 'rare' | 'legendary'): Enchantment | null {
  const row = GEMS.find((candidate) => candidate.gem === gem);
  return row ? { type: powerType(row.power), param: row[rarity] } : null;
}
