/** Boats in the shared world: others see the player's boats, and can come aboard. */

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

/** Milliseconds between updates of the boat that the player is in, and of those at anchor. */
const [SAILING_INTERVAL_MS, ALL_BOATS_INTERVAL_MS] = [200, 4000];
/** Metres up to which boats are sent. */
const SEND_RANGE_M = 900;
/** Seconds to wait for the boat that the player was in when the game was saved. */
const BOAT_TIMEOUT_S = 12;
/** Metres between two seats. */
const MIN_SEAT_GAP_M = 0.6;

/** Another player's boat that the player sits in. */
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
  /** The boat that the player was in when the game was saved. */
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
    this.#stopHearing = client.on('boats', (from, told) => this.#receive(from, told));
    this.#peerBoats = new PeerBoats(sailing.fleet, (owner, uid, boat) => this.#board(owner, uid, boat));
  }

  #receive(from: string, { boats, rider }: Body<'boats'>): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    const now = performance.now();
    this.#peerBoats.applyOwner(from, boats, peer.name, now);
    if (rider) this.#riders.applyRider(from, rider, now);
  }

  /** Writes the position of a player aboard into `at`. Returns false if they are in no boat. */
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

  /** Seats for passengers: first beside the mast, then wherever there is room. */
  #seat(boat: Boat, seat: number): Vec3 {
    const { deck, helm } = boat.hull;
    let seats = this.#seats.get(boat.hull);
    if (!seats) {
      const isFree = ([x, , z]: Vec3) =>
        [deck, helm].every((taken) => Math.hypot(x - taken[0], z - taken[2]) > MIN_SEAT_GAP_M);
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

  /** In small boats players sit. */
  get sits(): boolean {
    return ((this.sailing.helm.boat ?? this.#passenger.passage?.boat)?.hull.seat ?? 0) > 0;
  }

  /** The boat that the player sits in, for the save. */
  get seat(): Seat | null {
    const passage = this.#passenger.passage ?? this.#comesBack;
    return passage && { owner: passage.owner, uid: passage.uid };
  }

  /** Puts the player back into a boat. Waits for her to be received. */
  comeBack(seat: Seat | null): void {
    this.#comesBack = seat;
    this.#waited = 0;
    if (this.#comesBack) this.sailing.helm.isWaiting = true;
  }

  #goBackAboard({ owner, uid }: Seat, seconds: number): void {
    const boat = this.#peerBoats.boatByUid(owner, uid);
    const isThere = boat !== null && this.sailing.fleet.isInScene(boat);
    this.#waited += seconds;
    if (!isThere && this.#waited < BOAT_TIMEOUT_S) return;
    this.#comesBack = null;
    this.sailing.helm.isWaiting = false;
    if (isThere) this.#board(owner, uid, boat);
    else this.#lendBoat();
  }

  /** The owner has left or sails elsewhere: lends the player a small boat. */
  #lendBoat(): void {
    const { world, sailing } = this;
    if (world.controller.mode !== 'exterior') return;
    const [x, z] = sailing.fleet.placeBeside(0, 0);
    const yaw = world.control.camera.yaw;
    if (sailing.fleet.obstacle(sailing.fleet.smallest, x, z, yaw) !== null) return;
    sailing.takeToBoat({ x, z, yaw }, world.clock.ownMinutes + MINUTES_PER_DAY);
    hudText(t('sea.lent'));
  }

  /** Call once a frame. */
  update(seconds: number): void {
    const now = performance.now();
    // At a border, players leave the room for a moment. So their boats stay until there was no update for a while.
    this.#peerBoats.update(seconds, now);
    if (this.#comesBack) this.#goBackAboard(this.#comesBack, seconds);
    if (this.world.controller.mode !== 'exterior' || this.client.peers.size === 0) return;
    const { fleet, helm } = this.sailing;
    if (now - this.#toldAllAt > ALL_BOATS_INTERVAL_MS) {
      this.#toldAllAt = now;
      this.#sendBoats(fleet.boats.filter((boat) => !boat.expected && fleet.distanceTo(boat) < SEND_RANGE_M));
    } else if ((helm.boat || this.#passenger.passage) && now - this.#toldAt > SAILING_INTERVAL_MS)
      this.#sendBoats(helm.boat ? [helm.boat] : []);
  }

  /** The player's seat, as others receive it. */
  get #ownSeat(): Rider | null {
    const { boat } = this.sailing.helm;
    const { passage } = this.#passenger;
    if (boat) return { owner: this.client.id, uid: boat.uid, steers: true, seat: 0 };
    return passage && { owner: passage.owner, uid: passage.uid, steers: false, seat: passage.seat };
  }

  #sendBoats(boats: readonly Boat[]): void {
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
