/** Work with tools, and by fires; and the materials from it. */

import { answeredBy, query } from '../../core/query';
import type { Vec3 } from '../../core/units';
import type { Shelf } from '../../rules/crafts/stores';
import type { ItemRecord } from '../../rules/items/item';

export class Crafts {
  /** The player uses a tool, or another item that is for one feature only. Returns the message, or an empty one. */
  readonly useTool = query<[item: ItemRecord], string>()('ownFire', 'boat', 'work', 'foraging', 'maps');
  /** Fires in the scene, for cooking and warmth. Those nearby are heard. */
  readonly fires = query<[], readonly Vec3[]>()('places', 'openFires');
  /** The player's Materials Bag. */
  readonly bag = answeredBy<[], Shelf>()('work');
  /** Where gathered materials are: the bag, or the Stores of a player who does not carry them. */
  readonly gathered = answeredBy<[], Shelf>()('work');
  /** Discount in percent for players who can enchant. */
  readonly enchantersDiscount = answeredBy<[], number>()('work');
}
