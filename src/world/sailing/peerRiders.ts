/** Who sits in whose boat, at the helm or on deck: they are seen aboard, and not in her wake. */

import type { Body } from '../../rules/online/messages';
import { boatKey, parseOwnershipKey } from '../../rules/online/ownership';

type RiderState = NonNullable<Body<'boats'>['rider']>;

export interface Rider {
  /** Whose boat it is; their boats are told apart by number. */
  readonly owner: string;
  readonly uid: number;
  readonly steers: boolean;
  /** Which of the seats for passengers. */
  readonly seat: number;
}

/** The same as others are told of it. */
export const riderState = ({ owner, uid, steers, seat }: Rider): RiderState => ({
  boat: boatKey(owner, uid),
  steers,
  seat,
});

/** Milliseconds after which somebody of whom nobody tells has gone ashore. */
const GONE_AFTER = 1500;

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
    return rider && now - rider.at < GONE_AFTER ? rider : null;
  }

  /** Seats of a boat in which somebody sits. */
  taken(owner: string, uid: number, now: number): ReadonlySet<number> {
    const riders = [...this.#riders.keys()].flatMap((peer) => this.riderOf(peer, now) ?? []);
    return new Set(
      riders.filter((one) => !one.steers && one.owner === owner && one.uid === uid).map(({ seat }) => seat),
    );
  }
}
