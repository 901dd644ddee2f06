/** Heaps, chests and remains. */

import { answeredBy, query } from '../../core/query';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';

export class Loot {
  /** Shows what is in a pile; `changed` is called after something was taken or put in. */
  readonly open = answeredBy<[pile: ItemPile, changed: () => void], void>()('windows');
  /** Before a pile opens: true from the feature that watches over it and has dealt with the player's hand. */
  readonly guarded = query<[pile: ItemPile, changed: () => void], true>()(
    'otherPlayers',
    'torch',
    'thieving',
    'hunting',
  );
  /** What the player reads on the remains of a foe of this name. */
  readonly remainsSign = answeredBy<[foe: Foe, name: string], string>()('hunting');
}
