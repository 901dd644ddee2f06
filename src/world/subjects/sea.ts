/** The player's boats. */

import { answeredBy, query } from '../../core/query';
import type { MapPixel } from '../../core/units';
import type { Destination } from '../landings';

/** Where a journey by the player's own boat is interrupted. */
export interface Halt extends Destination {
  /** Fraction of the way. */
  readonly share: number;
}

export class Sea {
  readonly steers = answeredBy<[], boolean>()('helm');
  /** Yaw of the boat in which the player sits, at the helm or as a passenger. */
  readonly heading = query<[], number>()('helm', 'passenger');
  /** The player lets go of the helm. False if they were not steering. */
  readonly leaveHelm = answeredBy<[], boolean>()('helm');
  /** The player leaves the deck under them, for the shore if there is one. False if they stand on none. */
  readonly climbOver = answeredBy<[], boolean>()('helm');
  /** The player aims a ship's guns, so the weapon in hand must not attack. */
  readonly atGuns = answeredBy<[], boolean>()('gunDeck');
  /** Players with a ship pay no fares. */
  readonly ownsShip = answeredBy<[], boolean>()('fleet');
  /** The boat under the player sails to this harbour with them. False if there is none, or no harbour. */
  readonly sailsTo = answeredBy<[harbour: MapPixel], boolean>()('sailing');
  /**
   * She is sent there, and moored when the player arrives. If pirates are after her cargo, she only comes as far as
   * returned.
   */
  readonly sail = answeredBy<[harbour: MapPixel], Halt | null>()('sailing');
  /** Leads a journey aboard the player's boat that lies at sea there. Null if there is none. */
  readonly boatAt = answeredBy<[pixel: MapPixel], Destination | null>()('sailing');
  /** Uid of the player's boat that they stand on or steer at sea. Null if there is none. */
  readonly aboard = answeredBy<[], number | null>()('sailing');
  /** True on any boat at sea, also on another player's, and on the ship of an interrupted voyage. */
  readonly afloat = query<[], true>()('deck', 'passenger', 'voyage');
  /** Leads back to that boat, wherever she is. Null if she is no longer the player's. */
  readonly wayAboard = answeredBy<[uid: number], Destination | null>()('sailing');
  /** Whether all decks exist on which people stood in a save. They are placed only then. */
  readonly footing = answeredBy<[], boolean>()('sailing');
  /** Pirates board the player's boat. True if a quest handles the raid. */
  readonly raidByQuest = answeredBy<[], boolean>()('quest');
  /** Ends a raid that a quest handles, and removes its foes. */
  readonly endQuestRaid = answeredBy<[], void>()('quest');
  /** The player is on a boat of their own, or swims beside her. */
  readonly isAtOwnBoat = answeredBy<[], boolean>()('sailing');
  /** The player travels by ship, without friends. Resolves to true if they are kept from arriving. */
  readonly waylaid = answeredBy<[to: MapPixel], Promise<boolean>>()('quest');
}
