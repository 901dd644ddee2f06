/** What the crowd throws onto the sand. */

import { ITEM_WORLD_ARCHIVE } from '../../../core/codes/textures';
import type { Vec3 } from '../../../core/units';
import type { crowdReaction } from '../../../rules/arena/crowd';
import { makeItem } from '../../../rules/items/makeItem';
import { templateNamed } from '../../../rules/items/templates';
import type { FightStage } from '../../../scenes/foes/fightStage';
import { itemName } from '../../../ui/inventory/itemWords';

// Looked up when the module loads: a wrong name must not fail in the middle of a bout.
const REFUSE = ['Apple', 'Bandage', 'Torch'].map((name) => templateNamed(name).index);
const FLOWERS = templateNamed('Red Flowers').index;
const THROW_RANGE_M = 7;

/** Scatters the things around a point. */
export function throwFromStands(
  stage: FightStage,
  [x, y, z]: Vec3,
  { flowers, refuse }: ReturnType<typeof crowdReaction>,
): void {
  for (let n = 0; n < flowers + refuse; n++) {
    const item = makeItem(n < flowers ? FLOWERS : REFUSE[n % REFUSE.length]!);
    const angle = stage.random() * Math.PI * 2;
    const away = 1 + stage.random() * THROW_RANGE_M;
    stage.piles.seedPile([item], [x + Math.sin(angle) * away, y, z + Math.cos(angle) * away], {
      owner: 'arena',
      label: itemName(item),
      archive: ITEM_WORLD_ARCHIVE,
      record: item.templateIndex,
      unsaved: true,
    });
  }
}
