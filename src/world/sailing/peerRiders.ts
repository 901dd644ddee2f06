/** Who sits in whose boat, at the helm or on deck: they are seen aboard, and not in her wake. */

import { recordsOf, wholeUpTo } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { boatKey, parseOwnershipKey } from '../../rules/online/ownership';

export interface Rider {
  /** Whose boat it is; their boats are told apart by number. */
  readonly owner: string;
  readonly uid: number;
  readonly steers: boolean;
  /** Which of the seats for passengers. */
  readonly seat: number;
}

/** The same as others are told of it. */
export const riderState = ({ owner, uid, steers, seat }: Rider): Json => ({
  boat: boatKey(owner, uid),
  steers,
  seat,
});

/** Milliseconds after which somebody of whom nobody tells has gone ashore. */
const GONE_AFTER = 1500;

export class PeerRiders {
  readonly #riders = new Map<string, Rider & { readonly at: number }>();

  applyRider(peer: string, states: unknown, now: number): void {
    const [state] = recordsOf(states);
    const owned = parseOwnershipKey(state?.['boat']);
    if (!owned || !('boatUid' in owned)) {
      this.#riders.delete(peer);
      return;
    }
    const { character: owner, boatUid: uid } = owned;
    const seat = wholeUpTo(state?.['seat'], 99) ?? 0;
    this.#riders.set(peer, { owner, uid, steers: state?.['steers'] === true, seat, at: now });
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
