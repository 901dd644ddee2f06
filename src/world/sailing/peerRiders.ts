/** Who sits in whose boat, at the helm or on deck: they are seen aboard, and not in her wake. */

import { recordsOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { boatKey, parseOwnershipKey } from '../../rules/online/ownership';

export interface Rider {
  /** Whose boat it is; their boats are told apart by number. */
  readonly owner: string;
  readonly uid: number;
  readonly steers: boolean;
}

/** The same as others are told of it. */
export const riderState = ({ owner, uid, steers }: Rider): Json => ({ boat: boatKey(owner, uid), steers });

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
    this.#riders.set(peer, { owner, uid, steers: state?.['steers'] === true, at: now });
  }

  riderOf(peer: string, now: number): Rider | null {
    const rider = this.#riders.get(peer);
    return rider && now - rider.at < GONE_AFTER ? rider : null;
  }

  forget(peer: string): void {
    this.#riders.delete(peer);
  }
}
