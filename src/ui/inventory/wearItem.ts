/** Puts on an item of the pack, with the sounds of the set powers that begin with it. */

import type { Entity } from '../../rules/entity';
import { equipItem } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { activeTiers } from '../../rules/loot/itemSets';
import { playUiSound } from '../skin/uiSounds';

/**
 * Returns false if it is no longer there: in the shared world, the winner of a duel may claim it while the pack is open.
 */
export function wearItem(entity: Entity, item: ItemRecord): boolean {
  if (!entity.items.includes(item)) return false;
  const before = activeTiers(entity);
  equipItem(entity, item);
  for (const tier of activeTiers(entity)) if (!before.includes(tier)) playUiSound(tier.sound);
  return true;
}
