/** Arrows that missed and stuck, which can be collected. */

import { MISSILES_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import { thingName } from '../../rules/tableNames';
import type { ItemPile, ItemPiles } from './itemPiles';
import { ARROW_RECORD, STUCK_REACH } from './missileSprites';

const STUCK_OWNER = 'stuck missiles';
/** Maximum number; older ones are removed. */
export const MAX_STUCK = 40;

export function stuckMissilePile(
  piles: ItemPiles,
  position: Vec3,
  direction: Vec3,
  missile: ItemRecord,
): ItemPile {
  const length = Math.hypot(...direction) || 1;
  const pile = piles.seedPile([missile], [position[0], position[1] - STUCK_REACH, position[2]], {
    owner: STUCK_OWNER,
    label: thingName(missile.name),
    // The scene's save lists them separately.
    unsaved: true,
    archive: MISSILES_ARCHIVE,
    record: ARROW_RECORD,
    stuckDir: [direction[0] / length, direction[1] / length, direction[2] / length],
    radius: 0.2,
    height: 2 * STUCK_REACH,
  });
  for (const old of piles.ofOwner(STUCK_OWNER).slice(0, -MAX_STUCK)) piles.removePile(old);
  return pile;
}
