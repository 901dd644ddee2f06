/** Doors: who may enter and leave, locks, and names on doors. */

import { answeredBy, query } from '../../core/query';
import type { DoorLock, LockWork } from '../../rules/character/locks';
import type { BuildingSite } from '../../scenes/scene';

/** A message that says why not. */
export type Refusal = { readonly why: string };

export class Doors {
  /** Whether the player may enter. Open if no feature answers. */
  readonly admits = query<[site: BuildingSite], 'open' | Refusal>()(
    'owner',
    'household',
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
   * The player tries to open a closed door, with `work` or by hand. Returns null once they are in, otherwise
   * why not.
   */
  readonly breakIn = answeredBy<[site: BuildingSite, closed: Refusal, work?: LockWork], Refusal | null>()(
    'thieving',
  );
  /** The player tries to open a lock. True if it is open now. */
  readonly tryLock = query<[lock: DoorLock, work: LockWork], true>()('locks', 'nightWatch');
  /** Why the player cannot leave the place that they are in. */
  readonly barredIn = query<[], string>()('wounded', 'law', 'arena');
  /** The player tries a barred exit. Returns null if it opens, otherwise the message. */
  readonly tryBarredWay = answeredBy<[why: string], string | null>()('arena');

  /** Why the player may not enter. Null if the door is open. */
  refusal(site: BuildingSite): Refusal | null {
    const answer = this.admits.first(site) ?? 'open';
    return answer === 'open' ? null : answer;
  }
}
