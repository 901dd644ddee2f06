/** Work with tools, and by fires. */

import { answeredBy, query } from '../../core/query';
import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';

export class Crafts {
  /** The player uses a tool: what they read afterwards. */
  readonly useTool = query<[item: ItemRecord], string>()('ownFire', 'boat', 'work', 'foraging');
  /** Fires in the open, by which the player can cook and keep warm. */
  readonly fires = query<[], readonly Vec3[]>()('places', 'openFires');
  /** Percent that a player who knows enchanting pays less for it. */
  readonly enchantersDiscount = answeredBy<[], number>()('work');
}
