/** What accompanies the player on long journeys, whatever they travel by. */

import { answeredBy, query } from '../../core/query';
import type { MapPixel } from '../../core/units';

export interface Luggage {
  /** As it is named to the player: "your horse", a boat's or a companion's name. */
  readonly name: string;
  readonly comes: boolean;
}

/** Where the people go whom the player guards on the road. */
export interface Guarded {
  readonly name: string;
  readonly pixel: MapPixel;
  /** Their speed in metres per second. */
  readonly speed: number;
  /** Share of the player's speed, 0 to 1, that keeps them a little behind the party. */
  readonly share: number;
  /** They are in a fight. */
  readonly fights: boolean;
  /** They camp beside the road, and the player is with them. */
  readonly rests: boolean;
}

export class Journeys {
  /** Whether the player walks along a road automatically. The journey has its own camera. */
  readonly isWalking = answeredBy<[], boolean>()('journey');
  /** Journeys there end this many metres south of its middle, which is dangerous. */
  readonly keepAwayM = query<[to: MapPixel], number>()('breach');
  readonly guarded = query<[], Guarded>()('wayfarers');
  /**
   * What is with the player now. Things that wait elsewhere are left out: the map shows them. `sailsTo` is where the
   * player's own boat could take them; null if they travel by other means.
   */
  readonly luggage = query<[sailsTo: MapPixel | null], readonly Luggage[]>()('company', 'riding', 'sailing');
}
