/** What compass, maps and the cards on the screen show. */

import type { LocationRecord } from '../../assets/records';
import { query } from '../../core/query';
import type { CompassMark } from '../../ui/hud/compass';
import type { PartyMember } from '../../ui/hud/partyPanel';
import type { MapPlace } from '../../ui/map/mapPlaces';

/** What cannot wait for any quest: a cargo aboard, a term to be served. */
export interface Duty {
  readonly name: string;
  readonly task: string;
  /** Game minutes until it is too late; null when nothing presses. */
  readonly timeLeft: number | null;
  /** The town that it leads to; null for what is done on the spot. */
  readonly to: LocationRecord | null;
}

export class HudFacts {
  /** In metres of the scene. Asked ten times a second. */
  readonly compassMarks = query<[], readonly CompassMark[]>()(
    'town',
    'sea',
    'arena',
    'horse',
    'fires',
    'ownMark',
    'quest',
    'bed',
    'keenEars',
    'bands',
    'breach',
    'party',
    'pointing',
  );
  /** On the map of the land, beside its places. */
  readonly mapMarks = query<[], readonly MapPlace[]>()(
    'sea',
    'ownPlaces',
    'horse',
    'quest',
    'wildPlaces',
    'bands',
    'breach',
    'party',
    'players',
    'pointing',
  );
  /** Who goes with the player. */
  readonly party = query<[], readonly PartyMember[]>()('company', 'players');
  /** On the card, before all quests. */
  readonly duty = query<[], Duty>()('voyage', 'raid', 'guildBattle', 'arena', 'wayfarers');
}
