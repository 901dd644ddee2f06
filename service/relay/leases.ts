/**
 * Which relay holds which room. A relay says every second that it lives; one that is silent for five has lost its
 * rooms, and whoever asks next takes them over. The database's clock decides, nobody else's.
 */

import { contain } from '../contain';
import type { Database } from '../database/database';

const BEATS_EVERY = 1000;
const LASTS = 5;
/** Milliseconds without an answer after which this relay itself believes no longer that it holds anything. */
const DOUBTS_AFTER = 4000;
/** So many players fewer make another relay the better place for a new room. */
const SPREAD = 20;
/** Players whom a room that was just given away will soon have. */
const A_ROOM = 10;

export class Leases {
  readonly #held = new Set<string>();
  #beatAt = 0;
  #timer: ReturnType<typeof setInterval> | undefined;
  #beating = false;

  constructor(
    private readonly database: Database,
    private readonly id: string,
    private readonly url: string,
    private readonly players: () => number,
    /** The rooms are somebody else's now. */
    private readonly lost: () => void,
  ) {}

  async begin(): Promise<void> {
    await this.#beat();
    this.#timer = setInterval(() => {
      void this.#beat().catch(() => contain('the leases', () => this.#doubt()));
    }, BEATS_EVERY);
  }

  async #beat(): Promise<void> {
    this.#doubt();
    if (this.#beating) return;
    this.#beating = true;
    const asked = performance.now();
    try {
      const [row] = await this.database<{ fresh: boolean }[]>`
        insert into relays (id, url, until, players)
        values (${this.id}, ${this.url}, now() + ${LASTS} * interval '1 second', ${this.players()})
        on conflict (id) do update set until = excluded.until, players = excluded.players
        returning xmax = 0 as fresh`;
      // Somebody has cleared us away while we slept.
      if (row?.fresh) this.#drop();
      this.#beatAt = asked;
    } finally {
      this.#beating = false;
    }
  }

  #doubt(): void {
    if (this.#held.size > 0 && performance.now() - this.#beatAt > DOUBTS_AFTER) this.#drop();
  }

  #drop(): void {
    if (this.#held.size === 0) return;
    this.#held.clear();
    this.lost();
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
    if (this.#held.has(room)) return null;
    const [holder] = await this.database<{ id: string; url: string }[]>`
      with best as (
        select id from relays where until > now()
        order by players + ${A_ROOM} * (select count(*) from rooms where relay = id)
          + case when id = ${this.id} then 0 else ${SPREAD} end limit 1
      ), taken as (
        insert into rooms (name, relay) values (${room}, coalesce((select id from best), ${this.id}))
        on conflict (name) do update set relay =
          case when exists (select from relays where id = rooms.relay and until > now())
            then rooms.relay else excluded.relay end
        returning relay
      )
      select id, url from relays join taken on taken.relay = relays.id`;
    if (holder && holder.id !== this.id) return holder.url;
    this.#held.add(room);
    return null;
  }

  /** Nobody is there any more: the next relay that is asked may have it. */
  release(room: string): void {
    if (!this.#held.delete(room)) return;
    void this.database`delete from rooms where name = ${room} and relay = ${this.id}`.catch(() => {});
  }

  async end(): Promise<void> {
    clearInterval(this.#timer);
    this.#held.clear();
    await this.database`delete from relays where id = ${this.id}`.catch(() => {});
  }
}
