/** At sea together: others see one's boats, come aboard, and are seen there. */

import type { Loose } from '../../core/loose';
import type { MutableVec3 } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Boat } from '../sailing/boat';
import { Passenger } from '../sailing/passenger';
import { boatState, PeerBoats } from '../sailing/peerBoats';
import { PeerRiders, type Rider, riderState } from '../sailing/peerRiders';
import type { Sailing } from '../sailing/sailing';
import type { WorldRuntime } from '../worldRuntime';

/** Milliseconds between two tellings of the boat that one is in, and of those that lie about. */
const [SAILS_EVERY, LIES_EVERY] = [200, 4000];
/** Metres from which a boat is told of. */
const SEEN = 900;

export class SharedSea {
  readonly #peerBoats: PeerBoats;
  readonly #riders = new PeerRiders();
  readonly #passenger: Passenger;
  #toldAt = 0;
  #toldAllAt = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly sailing: Sailing,
    private readonly client: RareziSessionClient,
  ) {
    this.#passenger = new Passenger(world, sailing.fleet);
    this.#peerBoats = new PeerBoats(sailing.fleet, (owner, uid, boat) =>
      this.#passenger.board({ owner, uid, boat }),
    );
    this.#undo = [
      client.peerLeft.on(({ id }) => {
        this.#peerBoats.forget(id);
        this.#riders.forget(id);
      }),
    ];
  }

  hear(from: string, { sa, ab }: Loose): void {
    const peer = this.client.peers.get(from);
    const now = performance.now();
    if (peer && sa !== undefined) this.#peerBoats.applyOwner(from, sa, peer.name, now);
    if (peer && ab !== undefined) this.#riders.applyRider(from, ab, now);
  }

  /** Where somebody sits aboard, written into `at`; false for whoever is on their own feet. */
  placeOf(peer: string, at: MutableVec3): boolean {
    const { fleet } = this.sailing;
    const rider = this.#riders.riderOf(peer, performance.now());
    const boat =
      rider &&
      (rider.owner === this.client.id
        ? fleet.boats.find(({ uid }) => uid === rider.uid)
        : this.#peerBoats.boatByUid(rider.owner, rider.uid));
    if (!boat || !fleet.isUp(boat)) return false;
    fleet.pointOf(boat, rider.steers ? boat.hull.helm : boat.hull.deck, at);
    return true;
  }

  /** Once a frame. */
  update(seconds: number): void {
    const now = performance.now();
    this.#peerBoats.update(seconds, now);
    if (this.world.controller.mode !== 'exterior' || this.client.peers.size === 0) return;
    const { fleet, helm } = this.sailing;
    if (now - this.#toldAllAt > LIES_EVERY) {
      this.#toldAllAt = now;
      this.#tell(fleet.boats.filter((boat) => !boat.expected && fleet.distanceTo(boat) < SEEN));
    } else if ((helm.boat || this.#passenger.passage) && now - this.#toldAt > SAILS_EVERY)
      this.#tell(helm.boat ? [helm.boat] : []);
  }

  /** The boat that the player is in, as others know her. */
  get #ownSeat(): Rider | null {
    const { boat } = this.sailing.helm;
    const { passage } = this.#passenger;
    if (boat) return { owner: this.client.id, uid: boat.uid, steers: true };
    return passage && { owner: passage.owner, uid: passage.uid, steers: false };
  }

  #tell(boats: readonly Boat[]): void {
    this.#toldAt = performance.now();
    const seat = this.#ownSeat;
    if (boats.length === 0 && !seat) return;
    const told = {
      ...(boats.length > 0 ? { sa: boats.map(boatState) } : {}),
      ...(seat ? { ab: [riderState(seat)] } : {}),
    };
    this.client.sendFoes({ k: this.client.room, ...told });
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#passenger.end();
    this.#peerBoats.end();
  }
}
