/** Piles, chests and remains of foes. */

import { answeredBy, query } from '../../core/query';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';

export class Loot {
  /** Opens the window of a pile. `changed` is called after something was taken or put in. */
  readonly open = answeredBy<[pile: ItemPile, changed: () => void], void>()('windows');
  /**
   * Called before a pile opens. True if a feature has handled it, for example because the pile is guarded.
   */
  readonly guarded = query<[pile: ItemPile, changed: () => void], true>()(
    'otherPlayers',
    'torch',
    'thieving',
    'hunting',
  );
  /** The crosshair text for the remains of a foe with this name. */
  readonly remainsSign = answeredBy<[foe: Foe, name: string], string>()('hunting');
}
