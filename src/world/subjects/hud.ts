/** Data for the compass, the maps and the quest tracker. */

import type { LocationRecord } from '../../assets/records';
import { query } from '../../core/query';
import type { CompassMark } from '../../ui/hud/compass';
import type { PartyMember } from '../../ui/hud/partyPanel';
import type { MapPlace } from '../../ui/map/mapPlaces';

/** A task that comes before any quest, such as a cargo or a sentence. */
export interface Duty {
  readonly name: string;
  readonly task: string;
  /** Game minutes left. Null without a deadline. */
  readonly timeLeft: number | null;
  /** The destination. Null if it is done here. */
  readonly to: LocationRecord | null;
}

export class HudFacts {
  /** In scene metres. Called ten times per second. */
  readonly compassMarks = query<[], readonly CompassMark[]>()(
    'town',
    'sea',
    'serpent',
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
  /** On the travel map, besides its places. */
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
  /** Companions and party members. */
  readonly party = query<[], readonly PartyMember[]>()('company', 'players');
  /** Accepted work that is no quest, and goods to sell, for the journal. */
  readonly promised = query<[], readonly Duty[]>()('sea', 'wayfarers', 'work');
  /** Shown on the quest tracker instead of a quest. */
  readonly duty = query<[], Duty>()('voyage', 'arena', 'raid', 'guildBattle', 'wayfarers');
}
