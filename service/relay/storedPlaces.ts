/**
 * Last states of dungeons and houses. Players who were there find them as they were, even if strangers came in the
 * meantime or the service has restarted; for others the place begins fresh. So a place has one state for each group
 * that was there together, and a player belongs to the latest one.
 */

import { FORGOTTEN_DAYS } from '../../src/core/clock';
import { isRecord, type UnknownRecord } from '../../src/core/loose';
import { type Room as PlaceInWorld, parseRoom } from '../../src/rules/online/rooms';
import { DAY_MS } from '../../src/rules/online/worldTime';
import type { Database } from '../database/database';

export interface LeftPlace {
  readonly id: string;
  readonly state: UnknownRecord;
  readonly seenBy: readonly string[];
  readonly stateBy: string;
}

const PLACE_TTL_MS = FORGOTTEN_DAYS * DAY_MS;
/**
 * Places that are stored for one host. The oldest give way. Anybody can make characters, so one that was hardly played
 * has room for the first number only, and for one more with each minute.
 */
const [MIN_PLACES_PER_HOST, MAX_PLACES_PER_HOST] = [10, 100];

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
    placeId,
    name,
    lastState,
    stateBy,
    seenBy,
  }: {
    readonly placeId: string;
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
          insert into kept_places (id, room, seen_by, state, state_by, at)
          values (${placeId}, ${name}, ${[...seenBy]}, ${database.typed.json(lastState)}, ${stateBy}, ${now})
          on conflict (id) do update set seen_by = excluded.seen_by, state = excluded.state,
            state_by = excluded.state_by, at = excluded.at`;
        await database`
          update kept_places set seen_by = array(select unnest(seen_by) except select unnest(${[...seenBy]}::text[]))
          where room = ${name} and id <> ${placeId} and seen_by && ${[...seenBy]}::text[]`;
        await database`
          delete from kept_places where room = ${name} and seen_by = '{}' or id in (
            select id from kept_places where state_by = ${stateBy} order by at desc offset (
              select least(${MAX_PLACES_PER_HOST}::int, ${MIN_PLACES_PER_HOST}::int + coalesce(max(minutes_played), 0))
              from characters where id = ${stateBy}))`;
      })
      .catch((error: unknown) => console.error('[relay] the state of a place could not be stored:', error));
  }

  /** Resolves when everything is written. */
  async settled(): Promise<void> {
    await this.#lastWrite;
  }

  /** A private dungeon has one state for all who may enter. */
  async find(name: string, character: string): Promise<LeftPlace | null> {
    await this.#lastWrite;
    const isPrivate = parseRoom(name)?.kind === 'instance';
    const [left] = await this.database<LeftPlace[]>`
      select id, state, seen_by, state_by from kept_places
      where room = ${name} and (${isPrivate} or ${character} = any(seen_by)) and at > ${this.now() - PLACE_TTL_MS}
      order by at desc limit 1`;
    return left && isRecord(left.state) ? left : null;
  }
}
