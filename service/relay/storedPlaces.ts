/**
 * Last state of dungeons and houses. Players who were there find them as they were, even if they are the first to
 * come back or the service has restarted; for others the place begins fresh.
 */

import { FORGOTTEN_DAYS } from '../../src/core/clock';
import { isRecord, type UnknownRecord } from '../../src/core/loose';
import type { Room as PlaceInWorld } from '../../src/rules/online/rooms';
import { DAY_MS } from '../../src/rules/online/worldTime';
import type { Database } from '../database/database';

export interface LeftPlace {
  readonly state: UnknownRecord;
  readonly seenBy: readonly string[];
  readonly stateBy: string;
}

const PLACE_TTL_MS = FORGOTTEN_DAYS * DAY_MS;
/** Places that are stored for one host. The oldest give way. */
const MAX_PLACES_PER_HOST = 100;

export const storesPlace = (room: PlaceInWorld | null): boolean =>
  room !== null && room.kind !== 'land' && room.kind !== 'party';

export class StoredPlaces {
  /** Writes run one after the other, and reads wait for them: a player may come back at once. */
  #lastWrite: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** Called when the last player has left the room, and from time to time before that. */
  store({
    name,
    lastState,
    stateBy,
    seenBy,
  }: {
    readonly name: string;
    readonly lastState: UnknownRecord | null;
    /** The character whose game has sent the state. */
    readonly stateBy: string;
    readonly seenBy: ReadonlySet<string>;
  }): void {
    if (!lastState) return;
    const { database } = this;
    const now = this.now();
    this.#lastWrite = this.#lastWrite
      .then(async () => {
        await database`delete from kept_places where at < ${now - PLACE_TTL_MS}`;
        await database`
          insert into kept_places (room, seen_by, state, state_by, at)
          values (${name}, ${[...seenBy]}, ${database.typed.json(lastState)}, ${stateBy}, ${now})
          on conflict (room) do update set seen_by = excluded.seen_by, state = excluded.state,
            state_by = excluded.state_by, at = excluded.at`;
        await database`
          delete from kept_places where room in (
            select room from kept_places where state_by = ${stateBy} order by at desc offset ${MAX_PLACES_PER_HOST})`;
      })
      .catch((error: unknown) => console.error('[relay] the state of a place could not be stored:', error));
  }

  /** Resolves when everything is written. */
  async settled(): Promise<void> {
    await this.#lastWrite;
  }

  async find(name: string, character: string): Promise<LeftPlace | null> {
    await this.#lastWrite;
    const [left] = await this.database<LeftPlace[]>`
      select state, seen_by, state_by from kept_places
      where room = ${name} and ${character} = any(seen_by) and at > ${this.now() - PLACE_TTL_MS}`;
    return left && isRecord(left.state) ? left : null;
  }
}
