/**
 * Players aboard boats, at the helm or as passengers. They are drawn on the boat, not at their own position,
 * which lags behind.
 */

import type { Body } from '../../rules/online/messages';
import { boatKey, parseOwnershipKey } from '../../rules/online/ownership';

type RiderState = NonNullable<Body<'boats'>['rider']>;

export interface Rider {
  /** Owner of the boat, and her uid among the owner's boats. */
  readonly owner: string;
  readonly uid: number;
  readonly steers: boolean;
  /** Seat number, for passengers. */
  readonly seat: number;
}

/** The same as a network message. */
export const riderState = ({ owner, uid, steers, seat }: Rider): RiderState => ({
  boat: boatKey(owner, uid),
  steers,
  seat,
});

/** Milliseconds without a report after which a player counts as ashore. */
const TIMEOUT_MS = 1500;

export class PeerRiders {
  readonly #riders = new Map<string, Rider & { readonly at: number }>();

  applyRider(peer: string, { boat, steers, seat }: RiderState, now: number): void {
    const owned = parseOwnershipKey(boat);
    if (!owned || !('boatUid' in owned)) {
      this.#riders.delete(peer);
      return;
    }
    const { character: owner, boatUid: uid } = owned;
    this.#riders.set(peer, { owner, uid, steers, seat, at: now });
  }

  riderOf(peer: string, now: number): Rider | null {
    const rider = this.#riders.get(peer);
    return rider && now - rider.at < TIMEOUT_MS ? rider : null;
  }

  /** Occupied passenger seats of a boat, and who sits there. */
  taken(owner: string, uid: number, now: number): ReadonlyMap<number, string> {
    const seats = new Map<number, string>();
    // The lowest id counts: two who have boarded at the same moment may have the same seat.
    for (const peer of [...this.#riders.keys()].sort().reverse()) {
      const rider = this.riderOf(peer, now);
      if (rider && !rider.steers && rider.owner === owner && rider.uid === uid) seats.set(rider.seat, peer);
    }
    return seats;
  }
}
