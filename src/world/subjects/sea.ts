/** The player's boats. */

import { answeredBy } from '../../core/query';
import type { MapPixel } from '../../core/units';

export class Sea {
  readonly steers = answeredBy<[], boolean>()('helm');
  /** Where the boat that the player steers is heading; null for a player who steers none. */
  readonly heading = answeredBy<[], number | null>()('helm');
  /** The player lets go of the helm: false if they hold none. */
  readonly leaveHelm = answeredBy<[], boolean>()('helm');
  /** The player lays a ship's guns: the weapon in hand strikes nobody meanwhile. */
  readonly atGuns = answeredBy<[], boolean>()('gunDeck');
  /** A player who has a ship pays for no passage. */
  readonly ownsShip = answeredBy<[], boolean>()('fleet');
  /** Whether all decks float again on which people stood in a save: before that nobody comes back. */
  readonly footing = answeredBy<[], boolean>()('sailing');
  /** Pirates board the player's own boat: true if a quest tells of it, and sends them. */
  readonly raidByQuest = answeredBy<[], boolean>()('quest');
  /** A ship carries the player somewhere: true if they are kept from arriving. */
  readonly waylaid = answeredBy<[to: MapPixel], Promise<boolean>>()('quest');
}
