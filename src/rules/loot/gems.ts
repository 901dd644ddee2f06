/** Gems in the lines of rare things: a line that holds one does what the gem does, and not what it did before. */

import gemsSource from '../../../data/tables/gems.csv?raw';
import { oneOf, readTable, whole } from '../../core/table';
import { POWERS, powerType } from '../items/artifacts';
import type { Enchantment, ItemRecord } from '../items/item';

export const GEMS = readTable('gems', gemsSource, {
  gem: whole,
  power: oneOf(POWERS.map((power) => power.key)),
  magic: whole,
  rare: whole,
  legendary: whole,
});

export const isSettable = (item: ItemRecord): boolean =>
  item.group === 'Gems' && GEMS.some(({ gem }) => gem === item.templateIndex);

/** What a gem does in a thing of a rarity. */
export function gemPower(gem: number, rarity: 'magic' | 'rare' | 'legendary'): Enchantment | null {
  const row = GEMS.find((candidate) => candidate.gem === gem);
  return row ? { type: powerType(row.power), param: row[rarity] } : null;
}
