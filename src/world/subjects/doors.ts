/** Who may go in and out: doors, their locks, and what stands on them. */

import { answeredBy, query } from '../../core/query';
import type { DoorLock, LockWork } from '../../rules/character/locks';
import type { BuildingSite } from '../../scenes/scene';

/** A line that tells the player why not. */
export type Refusal = { readonly why: string };

export class Doors {
  /** Whether the player is let in. A door of which no feature knows anything is open. */
  readonly admits = query<[site: BuildingSite], 'open' | Refusal>()(
    'owner',
    'quest',
    'giant',
    'openingHours',
  );
  readonly buildingName = query<[site: BuildingSite], string>()('owner', 'quest', 'neighbour', 'sign');
  /** What the player reads on the door of a building of this name. */
  readonly doorName = answeredBy<[site: BuildingSite, name: string], string>()('thieving');
  /** What the player reads on a locked door inside. */
  readonly lockName = answeredBy<[lock: DoorLock], string>()('locks');
  /**
   * The player goes at a closed door, with a blow or spell (`work`) or as they go about things just now. Returns null
   * once they are in, or what keeps them out.
   */
  readonly breakIn = answeredBy<[site: BuildingSite, closed: Refusal, work?: LockWork], Refusal | null>()(
    'thieving',
  );
  /** The player goes at a lock by hand, blow or spell: true if it is open now. */
  readonly tryLock = query<[lock: DoorLock, work: LockWork], true>()('locks', 'nightWatch');
  /** Why the player cannot leave the place that they are in. */
  readonly barredIn = query<[], string>()('wounded', 'arena');
  /** The player goes at a way out that is barred: null if it opens, otherwise what they read. */
  readonly tryBarredWay = answeredBy<[why: string], string | null>()('arena');

  /** Why the player is not let in; null for an open door. */
  refusal(site: BuildingSite): Refusal | null {
    const answer = this.admits.first(site) ?? 'open';
    return answer === 'open' ? null : answer;
  }
}
