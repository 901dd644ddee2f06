/**
 * How dungeons and houses were left that nobody is in any more. Whoever was there finds them so, also when they are the
 * first to come back; for everybody else others have moved in.
 */

import { FORGOTTEN_DAYS } from '../../src/core/clock';
import { isRecord, type UnknownRecord } from '../../src/core/loose';
import type { Room as PlaceInWorld } from '../../src/rules/online/rooms';
import { DAY_MS } from '../../src/rules/online/worldTime';
import type { Database } from '../database/database';

export interface LeftPlace {
  readonly state: UnknownRecord;
  readonly seenBy: readonly string[];
}

const KEPT_FOR = FORGOTTEN_DAYS * DAY_MS;

export const keepsPlace = (room: PlaceInWorld | null): boolean =>
  room !== null && room.kind !== 'land' && room.kind !== 'party';

export class KeptPlaces {
  /** Whoever leaves and comes back at once is not quicker than this. */
  #written: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** The last one has left. */
  keep({
    name,
    kept,
    seenBy,
  }: {
    readonly name: string;
    readonly kept: UnknownRecord | null;
    readonly seenBy: ReadonlySet<string>;
  }): void {
    if (!kept) return;
    const { database } = this;
    const now = this.now();
    this.#written = this.#written
      .then(async () => {
        await database`delete from kept_places where at < ${now - KEPT_FOR}`;
        await database`
          insert into kept_places (room, seen_by, state, at)
          values (${name}, ${[...seenBy]}, ${database.typed.json(kept)}, ${now})
          on conflict (room) do update set seen_by = excluded.seen_by, state = excluded.state, at = excluded.at`;
      })
      .catch((error: unknown) => console.error('[relay] a place could not be kept as it was left:', error));
  }

  async find(name: string, character: string): Promise<LeftPlace | null> {
    await this.#written;
    const [left] = await this.database<LeftPlace[]>`
      select state, seen_by from kept_places
      where room = ${name} and ${character} = any(seen_by) and at > ${this.now() - KEPT_FOR}`;
    return left && isRecord(left.state) ? left : null;
  }
}
