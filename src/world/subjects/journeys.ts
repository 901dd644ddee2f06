/** What accompanies the player on long journeys, whatever they travel by. */

import { query } from '../../core/query';
import type { MapPixel } from '../../core/units';

export interface Luggage {
  /** As it is named to the player: "your horse", a boat's or a companion's name. */
  readonly name: string;
  readonly comes: boolean;
}

export class Journeys {
  /**
   * What is with the player now. Things that wait elsewhere are left out: the map shows them. `sailsTo` is where the
   * player's own boat could take them; null if they travel by other means.
   */
  readonly luggage = query<[sailsTo: MapPixel | null], readonly Luggage[]>()('company', 'riding', 'sailing');
}
