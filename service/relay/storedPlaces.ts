/**
 * Last state of dungeons and houses that all players have left. Players who were there find them as they
 * were, even if they are the first to come back; for others the place begins fresh.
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

const PLACE_TTL_MS = FORGOTTEN_DAYS * DAY_MS;

export const storesPlace = (room: PlaceInWorld | null): boolean =>
  room !== null && room.kind !== 'land' && room.kind !== 'party';

export class StoredPlaces {
  /** Writes run one after the other, and reads wait for them: a player may come back at once. */
  #lastWrite: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** Called when the last player has left the room. */
  store({
    name,
    lastState,
    seenBy,
  }: {
    readonly name: string;
    readonly lastState: UnknownRecord | null;
    readonly seenBy: ReadonlySet<string>;
  }): void {
    if (!lastState) return;
    const { database } = this;
    const now = this.now();
    this.#lastWrite = this.#lastWrite
      .then(async () => {
        await database`delete from kept_places where at < ${now - PLACE_TTL_MS}`;
        await database`
          insert into kept_places (room, seen_by, state, at)
          values (${name}, ${[...seenBy]}, ${database.typed.json(lastState)}, ${now})
          on conflict (room) do update set seen_by = excluded.seen_by, state = excluded.state, at = excluded.at`;
      })
      .catch((error: unknown) => console.error('[relay] the state of a place could not be stored:', error));
  }

  async find(name: string, character: string): Promise<LeftPlace | null> {
    await this.#lastWrite;
    const [left] = await this.database<LeftPlace[]>`
      select state, seen_by from kept_places
      where room = ${name} and ${character} = any(seen_by) and at > ${this.now() - PLACE_TTL_MS}`;
    return left && isRecord(left.state) ? left : null;
  }
}
