/**
 * Boats in the shared world: others see the player's boats, and can come aboard. They also see the ships that the
 * player's game sails, their shots, and fight beside the player when one is boarded.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { type Body, MAX_BOATS, MAX_SHIPS } from '../../rules/online/messages';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Boat } from '../sailing/boat';
import { Passenger } from '../sailing/passenger';
import { boatState, PeerBoats } from '../sailing/peerBoats';
import { PeerRiders, type Rider, riderState } from '../sailing/peerRiders';
import type { Sailing } from '../sailing/sailing';
import type { WorldRuntime } from '../worldRuntime';

/** Milliseconds between updates of the boat that the player is in, of ships seen from the shore, and of all boats. */
const [SAILING_INTERVAL_MS, SHIPS_INTERVAL_MS, ALL_BOATS_INTERVAL_MS] = [200, 600, 4000];
/** Metres up to which boats are sent. */
const SEND_RANGE_M = 900;
/** Seconds to wait for the boat that the player was in when the game was saved. */
const BOAT_TIMEOUT_S = 12;
/** Accuracy of shots that another game has aimed: only that game calculates what they do to boats of players. */
const SHOWN_ACCURACY = 0.6;
/** Metres from a boat up to which a passenger sits down again after a fight. */
const RETURN_RANGE_M = 60;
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
  readonly #undo: (() => void)[];
  /** The seat that the player has left for a fight on deck. */
  #leftFor: Seat | null = null;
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
    const { fleet, ships } = sailing;
    const peerBoats = new PeerBoats(fleet, (owner, uid, boat) => this.#board(owner, uid, boat));
    this.#peerBoats = peerBoats;
    ships.shipsOfOthers = () => peerBoats.shipNames();
    ships.isFriends = (boat) => peerBoats.ownerOf(boat) !== null;
    this.#undo = [
      client.on('boats', (from, told) => this.#receive(from, told)),
      client.on('broadside', (from, { uid, side, yaw, range, shot }) => {
        const by = peerBoats.boatByUid(from, uid);
        const spares = (boat: Boat) => fleet.boats.includes(boat) || peerBoats.ownerOf(boat) !== null;
        if (by) ships.guns.fire(by, side, { yaw, range }, shot, SHOWN_ACCURACY, spares);
      }),
      client.on('shipLost', (from, lost) => this.#loseShip(from, lost)),
      ships.beaten.on(({ uid }, how) => void client.send('shipLost', { uid, ...how })),
      ships.guns.broadsides.on((by, side, { yaw, range }, shot) => {
        // Not those that others have fired.
        if (fleet.boats.includes(by) || ships.shipOf(by))
          client.send('broadside', { uid: by.uid, side, yaw, range, shot });
      }),
    ];
  }

  #receive(from: string, { boats, ships, rider }: Body<'boats'>): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    const now = performance.now();
    this.#peerBoats.applyOwner(from, [...boats, ...ships], peer.name, now);
    if (rider) this.#riders.applyRider(from, rider, now);
  }

  /** She sinks here, too. A prize is shown again as a boat of the player who has taken her. */
  #loseShip(from: string, { uid, sunk, won }: Body<'shipLost'>): void {
    const { desk, fleet, ships } = this.sailing;
    const { boat, ship } = this.#peerBoats.release(from, uid) ?? {};
    if (!boat || !ship) return;
    if (sunk) {
      ships.wrecks.sink(boat);
      hudText(t('sea.ship.sinks', { name: ship }));
    } else fleet.removeStranger(boat);
    if (won) desk.recordFriendsVictory(ship);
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

  #freeSeat(owner: string, uid: number): number {
    const taken = this.#riders.taken(owner, uid, performance.now());
    let seat = 0;
    while (taken.has(seat)) seat++;
    return seat;
  }

  #board(owner: string, uid: number, boat: Boat): void {
    const seat = this.#freeSeat(owner, uid);
    this.#passenger.board({ owner, uid, boat, seat, at: this.#seat(boat, seat) });
  }

  /** Friends who board at the same moment, as after a fight on deck, have the same seat: the lowest id keeps it. */
  #shareOutSeats(now: number): void {
    const { passage } = this.#passenger;
    if (!passage) return;
    const { owner, uid, boat, seat } = passage;
    const other = this.#riders.taken(owner, uid, now).get(seat);
    if (other === undefined || other > this.client.id) return;
    const free = this.#freeSeat(owner, uid);
    this.#passenger.changeSeat(free, this.#seat(boat, free));
  }

  /** In small boats players sit. */
  get sits(): boolean {
    return ((this.sailing.helm.boat ?? this.#passenger.passage?.boat)?.hull.seat ?? 0) > 0;
  }

  /** The boat that the player sits in or stands on, for the save. */
  get seat(): Seat | null {
    const passage = this.#passenger.passage ?? this.#leftFor ?? this.#comesBack;
    if (passage) return { owner: passage.owner, uid: passage.uid };
    const deck = this.sailing.fleet.underfoot();
    return deck && this.#peerBoats.ownerOf(deck);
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
    const { fleet, helm, boarding, ships } = this.sailing;
    const deck = fleet.underfoot();
    // At a border, players leave the room for a moment. So their boats stay until there was no update for a while.
    this.#peerBoats.update(seconds, now);
    if (deck && !fleet.isInScene(deck)) this.#lendBoat();
    if (this.#comesBack) this.#goBackAboard(this.#comesBack, seconds);
    this.#joinFights();
    this.#shareOutSeats(now);
    if (this.world.controller.mode !== 'exterior' || this.client.peers.size === 0) return;
    const isNear = (boat: Boat) => !boat.expected && fleet.distanceTo(boat) < SEND_RANGE_M;
    const isAtSea = helm.boat || this.#passenger.passage || boarding.on;
    const interval = isAtSea ? SAILING_INTERVAL_MS : SHIPS_INTERVAL_MS;
    if (now - this.#toldAllAt > ALL_BOATS_INTERVAL_MS) {
      this.#toldAllAt = now;
      this.#sendBoats(fleet.boats.filter(isNear));
    } else if ((isAtSea || ships.ships.length > 0) && now - this.#toldAt > interval) {
      const own = helm.boat ?? fleet.boats.find((boat) => this.#fightOn(boat) !== null);
      this.#sendBoats(own ? [own] : []);
    }
  }

  #fightOn(boat: Boat): 'here' | 'beside' | null {
    const { decks } = this.sailing.boarding;
    return decks?.fought === boat ? 'here' : decks?.beside === boat ? 'beside' : null;
  }

  /** A passenger stands up when the boat's crew boards or is boarded, and sits down again after the fight. */
  #joinFights(): void {
    const { world, sailing } = this;
    const passage = this.#passenger.passage;
    const deck = passage && this.#peerBoats.foughtDeckOf(passage.owner);
    if (deck && sailing.fleet.isInScene(deck)) {
      const { owner, uid, seat } = passage;
      this.#leftFor = { owner, uid };
      const places = sailing.fleet.deckOf(deck);
      this.#passenger.standOn(deck, places[(seat + 1) % places.length] ?? deck.hull.deck);
      hudText(t('sea.fight.joins'));
    }
    const left = this.#leftFor;
    if (!left || this.#peerBoats.foughtDeckOf(left.owner)) return;
    this.#leftFor = null;
    const boat = this.#peerBoats.boatByUid(left.owner, left.uid);
    if (boat && !world.combat.isPlayerDown() && sailing.fleet.distanceTo(boat) < RETURN_RANGE_M)
      this.#board(left.owner, left.uid, boat);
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
    const ships = this.sailing.ships.ships.slice(0, MAX_SHIPS);
    if (boats.length === 0 && ships.length === 0 && !seat) return;
    const stateOf = (boat: Boat) => boatState(boat, this.#fightOn(boat));
    this.client.send('boats', {
      boats: boats.slice(0, MAX_BOATS).map(stateOf),
      ships: ships.map(({ boat, record }) => ({ ...stateOf(boat), name: record.name })),
      rider: seat && riderState(seat),
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
    const { ships } = this.sailing;
    ships.shipsOfOthers = () => [];
    ships.isFriends = () => false;
    this.#passenger.end();
    this.#peerBoats.end();
  }
}
