/** What keys, buttons and wheel mean just now. */

import { answeredBy } from '../../core/query';
import type { Thing } from '../../scenes/things';
import type { Sea } from './sea';

export class Hands {
  /** The player carries furniture about: buttons set it down, and nobody strikes or opens anything. */
  full = false;
  /** Meanwhile the player rises to roofs and high shelves. */
  floats = false;

  constructor(private readonly sea: Sea) {}

  /** At a helm, at guns and with furniture in hand, keys do other things than on foot. */
  get keysTaken(): boolean {
    return this.sea.steers() || this.sea.atGuns() || this.full;
  }

  /** The player is at some work in the wild: the button that uses things belongs to it. */
  readonly atWork = answeredBy<[], boolean>()('gathering');
  /** Whether the button that uses things means a blow. */
  readonly strikesInstead = answeredBy<[], boolean>()('weapon');
  /** Whether the wheel turns something else than the view. */
  readonly wheelTaken = answeredBy<[], boolean>()('quickLoot');
  /** Whether the wheel draws the eye back, so that the player sees themselves. */
  readonly eyeLeaves = answeredBy<[], boolean>()('playerBody');
  /** Whether the player takes things away rather than uses them. */
  readonly takesThings = answeredBy<[], boolean>()('thieving');
  /** What the player does with things instead of using them, beside the crosshair; empty for a player who uses them. */
  readonly manner = answeredBy<[], string>()('thieving');
  /** The player uses a thing. */
  readonly touch = answeredBy<[thing: Thing], void>()('thieving');
}
