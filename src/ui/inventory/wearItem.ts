/** Puts on an item, with the sounds of the set powers that begin with it. */

import type { Entity } from '../../rules/entity';
import { equipItem } from '../../rules/items/equip';
import type { ItemRecord } from '../../rules/items/item';
import { activeTiers } from '../../rules/loot/itemSets';
import { playUiSound } from '../skin/uiSounds';

export function wearItem(entity: Entity, item: ItemRecord): void {
  const before = activeTiers(entity);
  equipItem(entity, item);
  for (const tier of activeTiers(entity)) if (!before.includes(tier)) playUiSound(tier.sound);
}
