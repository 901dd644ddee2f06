/** What keys, buttons and the mouse wheel do at the moment. */

import { answeredBy } from '../../core/query';
import type { Vec3 } from '../../core/units';
import type { ItemRecord } from '../../rules/items/item';
import type { Thing } from '../../scenes/things';
import type { Sea } from './sea';

export class Hands {
  /** The player is placing furniture: buttons move it, and attacks and doors are off. */
  full = false;
  /** While placing furniture, the player can float up to roofs and high shelves. */
  floats = false;

  constructor(private readonly sea: Sea) {}

  /** While steering, at the guns or placing furniture, keys have other functions than on foot. */
  get keysTaken(): boolean {
    return this.sea.steers() || this.sea.atGuns() || this.full;
  }

  /** The player is gathering, which takes over the use button. */
  readonly atWork = answeredBy<[], boolean>()('gathering');
  /** Whether an item lies on a quick key. */
  readonly onQuickKey = answeredBy<[item: ItemRecord], boolean>()('quickSlots');
  /** Whether the use button attacks. */
  readonly strikesInstead = answeredBy<[], boolean>()('weapon');
  /** Whether the wheel controls something other than the camera distance. */
  readonly wheelTaken = answeredBy<[], boolean>()('quickLoot');
  /** Whether the wheel can switch to third person. */
  readonly eyeLeaves = answeredBy<[], boolean>()('playerBody');
  /** Where the player is and faces, to place the light that they carry. */
  readonly lightFrom = answeredBy<[], { readonly position: Vec3; readonly yaw: number }>()('playerBody');
  /** Whether using a thing steals it. */
  readonly takesThings = answeredBy<[], boolean>()('thieving');
  /** What happens to a thing instead of using it, for the crosshair. Empty for normal use. */
  readonly manner = answeredBy<[], string>()('thieving');
  /** The player uses a thing. */
  readonly touch = answeredBy<[thing: Thing], void>()('thieving');
}
