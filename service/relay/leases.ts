/**
 * Which relay holds which room. Each relay renews its lease every second; after 5 seconds without a renewal
 * another relay may take its rooms. Only the database's clock counts, so clocks of machines may differ.
 */

import { catchErrors } from '../catchErrors';
import type { Database } from '../database/database';

const RENEW_INTERVAL_MS = 1000;
const LEASE_S = 5;
/** Time that a player has to reach the relay of their room. */
const UNUSED_S = 60;
/** A relay that cannot reach the database for this long gives up its rooms. */
const GIVE_UP_AFTER_MS = 4000;
/** Players that another relay must have less to be chosen for a new room. */
const MIN_DIFFERENCE = 20;
/** Players that a room is counted as when it was just given to a relay. */
const PLAYERS_PER_NEW_ROOM = 10;

export class Leases {
  readonly #held = new Set<string>();
  /** Rooms that are being given back. A claim waits, or it could lose its row to the older request. */
  readonly #releasing = new Map<string, Promise<unknown>>();
  #renewedAt = 0;
  #timer: ReturnType<typeof setInterval> | undefined;
  #renewing = false;

  constructor(
    private readonly database: Database,
    private readonly id: string,
    private readonly url: string,
    private readonly players: () => number,
    /** Called when the rooms may belong to another relay. */
    private readonly onLost: () => void,
  ) {}

  async begin(): Promise<void> {
    await this.#renew();
    this.#timer = setInterval(() => {
      void this.#renew().catch(() => catchErrors('the leases', () => this.#checkExpiry()));
    }, RENEW_INTERVAL_MS);
  }

  async #renew(): Promise<void> {
    this.#checkExpiry();
    if (this.#renewing) return;
    this.#renewing = true;
    const asked = performance.now();
    try {
      const [row] = await this.database<{ fresh: boolean }[]>`
        insert into relays (id, url, until, players)
        values (${this.id}, ${this.url}, now() + ${LEASE_S} * interval '1 second', ${this.players()})
        on conflict (id) do update set until = excluded.until, players = excluded.players
        returning xmax = 0 as fresh`;
      // The row was new: others have deleted the old one, and with it our rooms.
      if (row?.fresh) this.#giveUp();
      this.#renewedAt = asked;
    } finally {
      this.#renewing = false;
    }
  }

  #checkExpiry(): void {
    if (this.#held.size > 0 && performance.now() - this.#renewedAt > GIVE_UP_AFTER_MS) this.#giveUp();
  }

  #giveUp(): void {
    if (this.#held.size === 0) return;
    this.#held.clear();
    this.onLost();
  }

  /**
   * Claims the room if no live relay has it, for this relay or a much emptier one. Returns null if the room is ours,
   * otherwise the URL of the relay that has it.
   *
   * Must stay one statement: if two relays claim a room at once, the second insert waits for the first, runs into
   * `on conflict`, and returns the same relay.
   *
   * Throws if the database is unreachable. The caller closes the connection, and the client tries again.
   */
  async claimRoom(room: string): Promise<string | null> {
    await this.#releasing.get(room);
    if (this.#held.has(room)) return null;
    const [holder] = await this.database<{ id: string; url: string }[]>`
      with best as (
        select id from relays where until > now()
        order by players + ${PLAYERS_PER_NEW_ROOM} * (select count(*) from rooms where relay = id)
          + case when id = ${this.id} then 0 else ${MIN_DIFFERENCE} end limit 1
      ), taken as (
        insert into rooms (name, relay) values (${room}, coalesce((select id from best), ${this.id}))
        on conflict (name) do update set at = now(), relay =
          case when exists (select from relays where id = rooms.relay and until > now())
            then rooms.relay else excluded.relay end
        returning relay
      )
      select id, url from relays join taken on taken.relay = relays.id`;
    if (holder && holder.id !== this.id) return holder.url;
    this.#held.add(room);
    return null;
  }

  holds(room: string): boolean {
    return this.#held.has(room);
  }

  /** Call when a room is empty: the next relay that claims it may have it. */
  release(room: string): void {
    if (!this.#held.delete(room)) return;
    const released = this.database`delete from rooms where name = ${room} and relay = ${this.id}`
      .catch(() => {})
      .then(() => {
        if (this.#releasing.get(room) === released) this.#releasing.delete(room);
      });
    this.#releasing.set(room, released);
  }

  /** Gives back rooms that another relay claimed for this one, if the player never came. */
  async releaseUnused(): Promise<void> {
    await this.database`
      delete from rooms where relay = ${this.id} and at < now() - ${UNUSED_S} * interval '1 second'
        and name <> all(${[...this.#held]})`;
  }

  async end(): Promise<void> {
    clearInterval(this.#timer);
    this.#held.clear();
    await this.database`delete from relays where id = ${this.id}`.catch(() => {});
    await this.database.end({ timeout: 1 });
  }
}
