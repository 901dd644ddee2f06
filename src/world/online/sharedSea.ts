/** At sea together: others see one's boats, come aboard, and are seen there. */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { type Body, MAX_BOATS } from '../../rules/online/messages';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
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
/** Seconds that one waits for the boat in which one sat when the game was saved. */
const PATIENCE = 12;
/** Metres between two who sit in a boat. */
const ELBOW = 0.6;

/** Somebody's boat, in which the player sits. */
interface Seat {
  readonly owner: string;
  readonly uid: number;
}

export class SharedSea {
  readonly #peerBoats: PeerBoats;
  readonly #riders = new PeerRiders();
  readonly #stopHearing: () => void;
  readonly #passenger: Passenger;
  readonly #seats = new Map<Boat['hull'], readonly Vec3[]>();
  #toldAt = 0;
  #toldAllAt = 0;
  /** The boat in which the player sat when the game was saved. */
  #comesBack: Seat | null = null;
  #waited = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly sailing: Sailing,
    private readonly client: RareziSessionClient,
  ) {
    sailing.fleet.passengersAboard = ({ uid }) =>
      this.#riders.taken(this.client.id, uid, performance.now()).size;
    this.#passenger = new Passenger(world, sailing.fleet, () => this.#lendBoat());
    this.#stopHearing = client.on('boats', (from, told) => this.#hear(from, told));
    this.#peerBoats = new PeerBoats(sailing.fleet, (owner, uid, boat) => this.#board(owner, uid, boat));
  }

  #hear(from: string, { boats, rider }: Body<'boats'>): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    const now = performance.now();
    this.#peerBoats.applyOwner(from, boats, peer.name, now);
    if (rider) this.#riders.applyRider(from, rider, now);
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
    if (!boat || !fleet.isInScene(boat)) return false;
    fleet.pointOf(boat, rider.steers ? boat.hull.helm : this.#seat(boat, rider.seat), at);
    return true;
  }

  /** Where the passengers sit: first beside the mast, then wherever there is room. */
  #seat(boat: Boat, seat: number): Vec3 {
    const { deck, helm } = boat.hull;
    let seats = this.#seats.get(boat.hull);
    if (!seats) {
      const isFree = ([x, , z]: Vec3) =>
        [deck, helm].every((taken) => Math.hypot(x - taken[0], z - taken[2]) > ELBOW);
      seats = [deck, ...this.sailing.fleet.deckOf(boat).filter(isFree)];
      this.#seats.set(boat.hull, seats);
    }
    return seats[seat % seats.length] ?? deck;
  }

  #board(owner: string, uid: number, boat: Boat): void {
    const taken = this.#riders.taken(owner, uid, performance.now());
    let seat = 0;
    while (taken.has(seat)) seat++;
    this.#passenger.board({ owner, uid, boat, seat, at: this.#seat(boat, seat) });
  }

  /** In a small boat one sits, at the oars and beside them. */
  get sits(): boolean {
    return ((this.sailing.helm.boat ?? this.#passenger.passage?.boat)?.hull.seat ?? 0) > 0;
  }

  /** Whose boat the player sits in, for a save. */
  get seat(): Seat | null {
    const passage = this.#passenger.passage ?? this.#comesBack;
    return passage && { owner: passage.owner, uid: passage.uid };
  }

  /** The player was in that boat; until she is heard of, they wait for her. */
  comeBack(seat: Seat | null): void {
    this.#comesBack = seat;
    this.#waited = 0;
    if (this.#comesBack) this.sailing.helm.waits = true;
  }

  #goBackAboard({ owner, uid }: Seat, seconds: number): void {
    const boat = this.#peerBoats.boatByUid(owner, uid);
    const isThere = boat !== null && this.sailing.fleet.isInScene(boat);
    this.#waited += seconds;
    if (!isThere && this.#waited < PATIENCE) return;
    this.#comesBack = null;
    this.sailing.helm.waits = false;
    if (isThere) this.#board(owner, uid, boat);
    else this.#lendBoat();
  }

  /** Her owner has left, or sails elsewhere by now. */
  #lendBoat(): void {
    const { world, sailing } = this;
    if (world.controller.mode !== 'exterior') return;
    const [x, z] = sailing.fleet.placeBeside(0, 0);
    const yaw = world.control.camera.yaw;
    if (sailing.fleet.obstacle(sailing.fleet.smallest, x, z, yaw) !== null) return;
    sailing.takeToBoat({ x, z, yaw }, world.clock.ownMinutes + MINUTES_PER_DAY);
    hudText(t('sea.lent'));
  }

  /** Once a frame. */
  update(seconds: number): void {
    const now = performance.now();
    // Whoever crosses a border is out of the room for a moment; their boats go when nobody has told of them for long.
    this.#peerBoats.update(seconds, now);
    if (this.#comesBack) this.#goBackAboard(this.#comesBack, seconds);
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
    if (boat) return { owner: this.client.id, uid: boat.uid, steers: true, seat: 0 };
    return passage && { owner: passage.owner, uid: passage.uid, steers: false, seat: passage.seat };
  }

  #tell(boats: readonly Boat[]): void {
    this.#toldAt = performance.now();
    const seat = this.#ownSeat;
    if (boats.length === 0 && !seat) return;
    this.client.send('boats', {
      boats: boats.slice(0, MAX_BOATS).map(boatState),
      rider: seat && riderState(seat),
    });
  }

  end(): void {
    this.#stopHearing();
    this.#passenger.end();
    this.#peerBoats.end();
  }
}
