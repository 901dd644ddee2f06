/**
 * Ships of others. They appear around the player at sea, follow their course, fight their enemies, and
 * surrender or sink by the same rules as the player's boats. `Gunfire` handles shots, `Wrecks` sinking ships,
 * `Boarding` fights on deck.
 */

import { Emitter } from '../../../core/emitter';
import { clampedNumber } from '../../../core/loose';
import { clamp } from '../../../core/maths/scalar';
import { savedForm, section } from '../../../core/saveSection';
import { list } from '../../../core/schema';
import {
  advanceCondition,
  damageState,
  hullShare,
  type ShipStatus,
  speedLeft,
  strikesColours,
  wantsOf,
} from '../../../life/sea/condition';
import { CREW_PER_HAND, manned } from '../../../life/sea/crew';
import { CROWNS, crownOf } from '../../../life/sea/crowns';
import { GOODS } from '../../../life/sea/goods';
import { flightSeconds, RANGE, sideTowards } from '../../../life/sea/gunnery';
import type { Hull } from '../../../life/sea/hulls';
import {
  fightingHeading,
  huntsShip,
  keepCourse,
  robberFor,
  type Sailor,
  SEA_SHIPS,
  type ShipRecord,
  shipHailText,
  shipHostileTo,
} from '../../../life/sea/ships';
import { areLampsLit } from '../../../life/towns/openingHours';
import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { WorldRuntime } from '../../worldRuntime';
import { type Boat, launch } from '../boat';
import { helmOnly } from '../boatNames';
import type { Fleet } from '../fleet';
import type { PrivateerDesk } from '../harbour/privateerDesk';
import type { Helm } from '../helm';
import { doShipsFight } from '../seaMod';
import { Gunfire, type Hit } from './gunfire';
import { meetShip, SAVED_SHIP, type SeaShip, shipOf, writeShip } from './seaShip';
import { Wrecks } from './wrecks';

/** Most ships at once, by setting, and seconds until the first and between later attempts to add one. */
const MAX_SHIPS = { few: 2, some: 4, many: 7 } as const;
const [FIRST_SPAWN_S, SPAWN_INTERVAL_S] = [4, 25];
/** Distances from the player in metres at which ships appear, at least, and are removed. */
const [SPAWN_DISTANCE, REMOVE_DISTANCE] = [420, 880];
const SPREAD = 260;
/** Metres from the player at which a ship with a promised escort appears. */
const ESCORT_DISTANCE = 130;
/**
 * A pirate after the player's cargo appears at this distance in metres, and at this angle in radians from the
 * bow.
 */
const [AMBUSH_DISTANCE, AMBUSH_ANGLE] = [330, 0.7];
/** Metres at which the player can identify a ship. */
const IDENTIFY_DISTANCE = 190;
/** Metres from the player at which peaceful ships stop. */
const STOP_DISTANCE = 48;
const GIVE_WAY_MARGIN = 6;
/** Metres per second at which a ship that has surrendered drifts off the player's hull. */
const DRIFT_SPEED = 1;
const CRUISE_SPEED = 4.2;
/**
 * Greatest speed of a ship in a fight, in m/s, and the part of it that every hull makes and the part that
 * depends on its sailing.
 */
const CHASE_SPEED = 7.5;
const SPEED_PARTS = [0.55, 0.5] as const;
/**
 * Seconds after which a ship gives up a chase without getting nearer, and the metres that count as nearer.
 */
const [CHASE_TIMEOUT_S, NEARER_BY] = [75, 4];
/** Metres ahead at which ships check for obstacles, and the turn in radians that they then try. */
const LOOK_AHEAD = 70;
const AVOID_TURN = 0.7;
const LOOK_INTERVAL_S = 0.7;
/** Greatest gap in metres between two hulls at which pirates board. */
const BOARDING_GAP = 13;
/** Metres within which ships attack an enemy. */
const FIGHT_DISTANCE = 520;
/** Greatest firing distance in metres, and the accuracy of each kind of crew. */
const FIRE_DISTANCE = RANGE.most * 0.75;
const ACCURACY = { merchant: 0.2, pirate: 0.45, navy: 0.7 } as const;
/** Pirates are at most this many times as strong as the player's hull. */
const MAX_PIRATE_STRENGTH = 2.6;
/** Chance that a new ship may be a pirate. */
const PIRATE_CHANCE = 0.4;
/** Seconds without another pirate. Those after a cargo or a bounty come anyway. */
const PIRATE_INTERVAL_S = 1200;
/** Chance that a ship sails under the flag of a random crown instead of the coast's. */
const FOREIGN_CHANCE = 0.35;
const FIRST_UID = 1_000_000;

export interface Place {
  readonly range?: number;
  readonly bearing?: number;
  readonly yaw?: number;
}

const SAVED = savedForm('seaShips', list(SAVED_SHIP, MAX_SHIPS.many));

export class ShipWorld {
  readonly ships: SeaShip[] = [];
  readonly guns: Gunfire;
  readonly wrecks: Wrecks;
  /** Called when a pirate ship comes alongside the player's boat. */
  boards: (ship: SeaShip) => void = () => {};
  /** Called when the player uses a ship. */
  used: (ship: SeaShip) => void = () => {};
  /** Called when a ship surrenders to another crew than the player's. */
  taken: (ship: SeaShip) => void = () => {};
  /** Ships nearby that other players' games sail, and whether a boat is another player's. */
  shipsOfOthers: () => Iterable<string> = () => [];
  isFriends: (boat: Boat) => boolean = () => false;
  /** A ship was sunk or taken. `won`: by the player or a friend. */
  readonly beaten = new Emitter<[boat: Boat, how: { readonly sunk: boolean; readonly won: boolean }]>();
  /** Called when the player's boat sinks. */
  lost: (boat: Boat) => void = () => {};
  #untilTry = FIRST_SPAWN_S;
  #untilPirate = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly helm: Helm,
    private readonly desk: PrivateerDesk,
  ) {
    this.guns = new Gunfire(world, fleet);
    this.wrecks = new Wrecks(world, fleet);
    world.combat.battles.answer('ships', () => {
      const boat = fleet.playersBoat();
      return boat && this.#isChased ? hullShare(boat.hull, boat.condition) : null;
    });
    this.#undo = [
      world.played.on((seconds) => this.update(seconds)),
      world.departing.on(() => this.clear()),
      this.guns.hit.on((hit) => this.#onHit(hit)),
    ];
  }

  clear(): void {
    this.#removeShips();
    this.wrecks.clear();
    this.#untilTry = FIRST_SPAWN_S;
  }

  #removeShips(): void {
    for (const { boat } of this.ships) this.fleet.removeStranger(boat);
    this.ships.length = 0;
    this.guns.clear();
  }

  get #isChased(): boolean {
    return this.ships.some(({ chases }) => chases);
  }

  shipOf(boat: Boat): SeaShip | null {
    return this.ships.find((ship) => ship.boat === boat) ?? null;
  }

  /** Whether a ship is within these metres. If friends escort the same one, only one of their games sails her. */
  isNear(name: string, within: number): boolean {
    const isOwn = this.ships.some(
      ({ record, boat }) => record.name === name && this.fleet.distanceTo(boat) < within,
    );
    return isOwn || [...this.shipsOfOthers()].includes(name);
  }

  /** Status of any ship, the player's or another's. */
  shipStatus(boat: Boat): ShipStatus {
    const { hull, condition, crew, hold } = boat;
    const { strength, guns } = hull;
    return {
      hull: condition.hull,
      maxHull: strength,
      sail: condition.sails,
      maxSail: 1,
      crew,
      maxCrew: hull.crew,
      wrecked: damageState(hull, condition) === 'wrecked',
      fire: condition.fire > 0,
      stores: Object.values(hold).reduce((sum, pieces) => sum + Math.floor(pieces), 0),
      inFight: this.fleet.heldStill.has(boat) || this.#isChased,
      morale: crew > 0 ? condition.morale : null,
      barrels: guns * 2,
      wants: wantsOf(hull, condition),
    };
  }

  // --- Coming and going

  update(seconds: number): void {
    if (this.world.controller.mode !== 'exterior') return;
    this.#untilTry -= seconds;
    this.#untilPirate -= seconds;
    if (this.#untilTry <= 0) {
      this.#untilTry = SPAWN_INTERVAL_S;
      this.#spawn();
    }
    this.guns.update(seconds);
    for (const boat of this.wrecks.update(seconds)) this.fleet.removeStranger(boat);
    for (const boat of this.fleet.boats) if (this.fleet.isInScene(boat)) this.#updateDamage(boat, seconds);
    for (const ship of [...this.ships]) {
      const away = this.fleet.distanceTo(ship.boat);
      if (away > REMOVE_DISTANCE) this.#leave(ship);
      else this.#updateShip(ship, away, seconds);
    }
  }

  #leave(ship: SeaShip): void {
    this.fleet.removeStranger(ship.boat);
    this.release(ship);
  }

  /** Stops sailing a ship, because she sinks, is out of sight, or is now the player's. */
  release(ship: SeaShip): void {
    const at = this.ships.indexOf(ship);
    if (at >= 0) this.ships.splice(at, 1);
  }

  #spawn(): void {
    const { desk, fleet } = this;
    const others = [...this.shipsOfOthers()];
    const known = new Set([...this.ships.map(({ record }) => record.name), ...others]);
    const missing = (names: readonly string[]) =>
      SEA_SHIPS.find(({ name }) => names.includes(name) && !known.has(name));
    const own = fleet.playersBoat();
    // Escorted ships appear near the player. Hunted ships are soon found.
    const friend = own && missing(desk.escorted);
    if (friend) {
      this.spawnShip(friend, { range: ESCORT_DISTANCE + friend.hull.length });
      return;
    }
    if (own && doShipsFight() && this.#sendPirate(own, known)) return;
    if (this.ships.length + others.length >= MAX_SHIPS[readSetting('Naval', 'Ships')]) return;
    const prey = own && doShipsFight() && Math.random() < 0.6 && missing(desk.hunted);
    const bearing = Math.random() * Math.PI * 2;
    const range = SPAWN_DISTANCE + Math.random() * SPREAD;
    // Her course leads past the player, not straight at them.
    const yaw = bearing + Math.PI + (Math.random() < 0.5 ? 0.7 : -0.7);
    const record = prey || this.#anyShip(known, own?.hull ?? null);
    const ship = record && this.spawnShip(record, { range, bearing, yaw });
    if (ship?.record.faction === 'pirate') this.#untilPirate = PIRATE_INTERVAL_S;
  }

  /** Once per contract, a pirate comes for its cargo. Returns true if she has appeared. */
  #sendPirate(own: Boat, known: ReadonlySet<string>): boolean {
    const contract = this.desk.contractToRaid(own);
    const robber =
      contract && robberFor(own.hull, ({ name }) => !known.has(name) && !this.desk.hunted.includes(name));
    if (!robber) return false;
    const side = Math.random() < 0.5 ? 1 : -1;
    // If there is no water ahead on one side, she comes from the other, or from astern.
    for (const turn of [AMBUSH_ANGLE, -AMBUSH_ANGLE, 2, -2]) {
      const bearing = own.motion.yaw + turn * side;
      const ship = this.spawnShip(robber, { range: AMBUSH_DISTANCE, bearing });
      if (!ship) continue;
      ship.waylays = true;
      contract.tried = true;
      hudText(t('sea.waylaid', { name: robber.name }));
      return true;
    }
    return false;
  }

  #anyShip(known: ReadonlySet<string>, own: Hull | null): ShipRecord | undefined {
    const strength = own?.strength ?? 0;
    // At most one pirate at a time, and only with PIRATE_CHANCE.
    const isWatched = this.ships.some(({ record }) => record.faction === 'pirate');
    const mayMeet = this.#untilPirate <= 0 && !isWatched;
    const hasPirates = doShipsFight() && mayMeet && Math.random() < PIRATE_CHANCE;
    const ships = SEA_SHIPS.filter(
      ({ name, faction, hull }) =>
        !known.has(name) &&
        !this.desk.hunted.includes(name) &&
        (faction !== 'pirate' || (hasPirates && hull.strength <= strength * MAX_PIRATE_STRENGTH)),
    );
    return ships[Math.floor(Math.random() * ships.length)];
  }

  /** Adds a ship near the player. Returns null if there is no room for her. */
  spawnShip(record: ShipRecord, place: Place = {}): SeaShip | null {
    const { fleet, desk } = this;
    const { range = 300, bearing = Math.random() * Math.PI * 2, yaw = bearing + Math.PI } = place;
    const [x, z] = fleet.placeBeside(Math.sin(bearing) * range, Math.cos(bearing) * range);
    if (fleet.obstacle(record.hull, x, z, yaw) !== null) return null;
    const boat = launch(fleet.freeUid(FIRST_UID), record.hull, { x, z, yaw });
    Object.assign(boat.motion, { set: 1, speed: CRUISE_SPEED });
    this.#setLantern(boat);
    boat.crew = Math.max(record.hull.crew, 2);
    this.#load(boat, record);
    const coast = crownOf(this.world.streamer.current);
    const foreign = CROWNS[Math.floor(Math.random() * CROWNS.length)]!;
    const flag = record.faction === 'pirate' ? '' : (Math.random() < FOREIGN_CHANCE ? foreign : coast).name;
    const ports = [...desk.ports.all.values()];
    const bound = record.faction === 'merchant' ? ports[Math.floor(Math.random() * ports.length)] : undefined;
    const ship = meetShip(boat, record, flag, bound?.name ?? '');
    this.#addShip(ship);
    return ship;
  }

  #addShip(ship: SeaShip): void {
    const { boat, record } = ship;
    this.ships.push(ship);
    this.fleet.addStranger(boat, {
      name: helmOnly(() =>
        t(ship.mood === 'struck' ? 'sea.ship.struck' : `sea.ship.${record.faction}`, { name: record.name }),
      ),
      use: () => {
        if (this.wrecks.isSinking(boat)) hudText(t('sea.ship.sinks', { name: record.name }));
        else this.used(ship);
      },
    });
  }

  #setLantern(boat: Boat): void {
    boat.lit = areLampsLit(this.world.clock.hour);
  }

  /** Fills her hold with random goods. Merchants carry the most. */
  #load({ hold, hull }: Boat, { faction }: ShipRecord): void {
    const share = { merchant: 0.5, pirate: 0.2, navy: 0.08 }[faction];
    for (let lot = 0; lot < 3; lot++) {
      const good = GOODS[Math.floor(Math.random() * GOODS.length)]!;
      hold[good.name] = Math.ceil((Math.random() * share * hull.capacity) / 3 / good.weight);
    }
  }

  // --- Behaviour

  /** The player's boat as others judge it. */
  #sailorFor({ flag, provokedAt }: SeaShip, own: Boat): Sailor {
    return { capacity: own.hull.capacity, notoriety: flag ? this.desk.notorietyOf(flag) : 0, provokedAt };
  }

  hostile(ship: SeaShip): boolean {
    const own = this.fleet.playersBoat();
    if (!own || ship.mood !== 'free' || !doShipsFight()) return false;
    if (ship.record.faction === 'pirate' && this.desk.ports.isProtected(this.world.streamer.current))
      return false;
    return (
      ship.waylays || shipHostileTo(ship.record, this.#sailorFor(ship, own), this.world.clock.ownMinutes)
    );
  }

  /** The nearest ship that she attacks, which may be the player's boat. */
  #enemyOf(ship: SeaShip): Boat | null {
    if (!doShipsFight() || ship.mood !== 'free') return null;
    const own = this.fleet.playersBoat();
    if (!own && this.ships.length === 1) return null;
    const after = this.ships.filter(
      (other) =>
        other !== ship &&
        other.mood === 'free' &&
        (huntsShip(ship.record, other.record) || ship.lastHitBy === other.boat),
    );
    const foes = after.map(({ boat }) => boat);
    if (own && this.hostile(ship)) foes.push(own);
    const away = (boat: Boat) => distance(ship.boat, boat);
    const near = foes.filter((boat) => away(boat) < FIGHT_DISTANCE);
    return near.reduce<Boat | null>((best, boat) => (best && away(best) <= away(boat) ? best : boat), null);
  }

  #updateShip(ship: SeaShip, away: number, seconds: number): void {
    const { fleet } = this;
    const { boat, record } = ship;
    this.#updateDamage(boat, seconds);
    // She does not move while her deck is fought on.
    if (fleet.heldStill.has(boat)) return;
    const enemy = this.#enemyOf(ship);
    const own = fleet.playersBoat();
    const isAfterPlayer = enemy !== null && enemy === own;
    if (away < IDENTIFY_DISTANCE && !ship.isIdentified && own) this.#identify(ship, isAfterPlayer);
    if (isAfterPlayer) this.helm.resetTimeStep();
    if (isAfterPlayer || enemy === null) this.#updateChase(ship, isAfterPlayer, away, seconds);
    const boards = isAfterPlayer && record.faction === 'pirate' && readSetting('Naval', 'Boarders');
    if (boards && away < boat.hull.beam + enemy.hull.beam + BOARDING_GAP) {
      ship.mood = 'done';
      boat.motion.speed = 0;
      this.boards(ship);
      return;
    }
    ship.sinceLook += seconds;
    if (ship.sinceLook > LOOK_INTERVAL_S) {
      ship.sinceLook = 0;
      this.#setLantern(boat);
      this.#chooseHeading(ship, enemy, boards);
    }
    if (enemy) this.#shoot(ship, enemy);
    const follows = own !== null && this.desk.escorted.includes(record.name);
    if (follows && !enemy) ship.heading = fleet.bearingToPlayer(boat);
    // Touching hulls would block each other, so other ships give way to the player.
    const givesWay =
      !enemy &&
      ship.mood !== 'struck' &&
      own !== null &&
      away < own.hull.length / 2 + boat.hull.length / 2 + GIVE_WAY_MARGIN;
    if (givesWay) ship.heading = fleet.bearingToPlayer(boat) + Math.PI;
    if (ship.mood === 'struck' && own !== null) this.#driftOff(boat, own, away, seconds);
    // She stays while the player is on her deck.
    const hasGuest = fleet.underfoot() === boat;
    const stops =
      hasGuest ||
      ship.mood === 'struck' ||
      (!enemy && !givesWay && away < STOP_DISTANCE + (follows ? 20 : 0));
    // A ship that boards slows down near the player, so that she does not run past.
    const [slow, more] = SPEED_PARTS;
    const fastest = CHASE_SPEED * (slow + more * boat.hull.sailing);
    const chases = boards ? clamp(away / 7, CRUISE_SPEED * 0.6, fastest) : fastest;
    const wished = stops
      ? 0
      : enemy
        ? chases
        : follows
          ? Math.max(own.motion.speed, CRUISE_SPEED)
          : CRUISE_SPEED;
    keepCourse(boat.motion, ship.heading, wished * speedLeft(boat.hull, boat.condition), fleet.wind, seconds);
    boat.x += Math.sin(boat.motion.yaw) * boat.motion.speed * seconds;
    boat.z += Math.cos(boat.motion.yaw) * boat.motion.speed * seconds;
  }

  /** A ship that surrendered against the player's hull drifts off, so that neither is stuck. */
  #driftOff(boat: Boat, own: Boat, away: number, seconds: number): void {
    const { hull, x, z, motion } = own;
    const isNear = away < (hull.length + boat.hull.length) / 2;
    if (!isNear || this.fleet.obstacle(hull, x, z, motion.yaw) !== 'thing') return;
    const yaw = Math.atan2(boat.x - x, boat.z - z);
    boat.x += Math.sin(yaw) * DRIFT_SPEED * seconds;
    boat.z += Math.cos(yaw) * DRIFT_SPEED * seconds;
  }

  /**
   * Updates the chase of the player. A ship that was outrun, or kept off by a port's guns, never chases them
   * again.
   */
  #updateChase(ship: SeaShip, isAfterPlayer: boolean, away: number, seconds: number): void {
    const isNearer = !ship.chases || away < ship.nearest - NEARER_BY || away < FIRE_DISTANCE;
    ship.sinceNearer = isNearer ? 0 : ship.sinceNearer + seconds;
    if (isNearer) ship.nearest = away;
    const hasEnough = ship.sinceNearer > CHASE_TIMEOUT_S;
    if (ship.chases && (hasEnough || !isAfterPlayer) && ship.mood === 'free') {
      ship.mood = 'done';
      hudText(t('sea.ship.givesUp', { name: ship.record.name }));
    }
    ship.chases = isAfterPlayer;
  }

  #identify(ship: SeaShip, hostile: boolean): void {
    ship.isIdentified = true;
    const { record } = ship;
    const isFriend = this.desk.escorted.includes(record.name);
    const bound = isFriend ? t('sea.bound.withYou') : ship.bound && t('sea.bound', { port: ship.bound });
    const mode = readSetting('Naval', 'Boarders') ? 'board' : 'guns';
    hudText(
      t('sea.ship.seen', { name: record.name, hail: shipHailText({ ...record, hostile, mode, bound }) }),
    );
  }

  /** Chooses a heading: towards an enemy, or away for merchants, and around obstacles. */
  #chooseHeading(ship: SeaShip, enemy: Boat | null, boards: boolean): void {
    const { fleet } = this;
    const { boat } = ship;
    if (enemy) {
      const bearing = Math.atan2(enemy.x - boat.x, enemy.z - boat.z);
      // Merchants always flee.
      ship.heading =
        ship.record.faction === 'merchant'
          ? bearing + Math.PI
          : fightingHeading(boat.motion.yaw, bearing, distance(boat, enemy), boards);
    }
    for (const turn of [0, AVOID_TURN, -AVOID_TURN, AVOID_TURN * 2, -AVOID_TURN * 2, Math.PI]) {
      const heading = ship.heading + turn;
      const x = boat.x + Math.sin(heading) * LOOK_AHEAD;
      const z = boat.z + Math.cos(heading) * LOOK_AHEAD;
      if (fleet.obstacle(boat.hull, x, z, heading) !== null) continue;
      ship.heading = heading;
      return;
    }
  }

  #shoot({ boat, record }: SeaShip, enemy: Boat): void {
    const away = distance(boat, enemy);
    if (away > FIRE_DISTANCE || boat.hull.guns === 0) return;
    const flight = flightSeconds(away);
    // Aims at where the enemy will be when the shot lands.
    const x = enemy.x + Math.sin(enemy.motion.yaw) * enemy.motion.speed * flight;
    const z = enemy.z + Math.cos(enemy.motion.yaw) * enemy.motion.speed * flight;
    const yaw = Math.atan2(x - boat.x, z - boat.z);
    const side = sideTowards(boat.motion.yaw, yaw);
    if (side === null || this.guns.loaded(boat, side) < 1) return;
    // Pirates want to take the ship, so they shoot at her sails first.
    const shot = record.faction === 'pirate' && enemy.condition.sails > 0.5 ? 'chain' : 'round';
    this.guns.fire(
      boat,
      side,
      { yaw, range: Math.hypot(x - boat.x, z - boat.z) },
      shot,
      ACCURACY[record.faction],
    );
  }

  // --- Damage

  /** Updates fire, leaks and repairs of a boat. */
  #updateDamage(boat: Boat, seconds: number): void {
    const { condition, hull } = boat;
    // A boat does not burn or sink while her deck is fought on.
    if (this.fleet.heldStill.has(boat)) return;
    if (condition.hull <= 0) {
      this.#onSunk(boat);
      return;
    }
    const isOwn = this.fleet.boats.includes(boat);
    const mends = !isOwn || readSetting('Naval', 'AutoRepair');
    const planks = isOwn ? clampedNumber(boat.hold['Planks'], 0, Infinity) : Infinity;
    const hands = boat.crew > 0 ? manned(hull, boat.crew) * Math.min(1, boat.crew / CREW_PER_HAND) : 0;
    const used = advanceCondition(condition, hull, hands, mends && planks > 0, seconds);
    if (isOwn && used > 0) boat.hold['Planks'] = Math.max(0, planks - used);
  }

  #onHit({ boat, by, killed }: Hit): void {
    const own = this.fleet.playersBoat();
    if (boat === own) {
      this.world.control.shake(0.7);
      if (killed > 0) hudText(t('sea.crew.lost', { killed }));
      return;
    }
    const ship = this.shipOf(boat);
    if (!ship) return;
    ship.lastHitBy = by;
    if (by === own) this.#provoked(ship);
    const { record } = ship;
    if (ship.mood !== 'free' || !strikesColours(boat.hull, boat.condition, boat.crew, record.temper)) return;
    hudText(t('sea.ship.strikes', { name: record.name }));
    const isPlayers = this.fleet.boats.includes(by) || this.isFriends(by);
    ship.mood = isPlayers ? 'struck' : 'done';
    if (isPlayers) return;
    this.desk.failEscort(record.name);
    this.taken(ship);
  }

  /** The player has harmed her. She remembers it, and so does her crown. */
  #provoked(ship: SeaShip): void {
    if (ship.provokedAt === null && ship.flag) this.desk.recordHarm(ship.flag, 'attacked');
    ship.provokedAt = this.world.clock.ownMinutes;
  }

  #onSunk(boat: Boat): void {
    if (this.wrecks.isSinking(boat)) return;
    const ship = this.shipOf(boat);
    this.wrecks.sink(boat);
    if (!ship) {
      this.lost(boat);
      return;
    }
    const { record, flag, lastHitBy } = ship;
    this.release(ship);
    hudText(t('sea.ship.sinks', { name: record.name }));
    this.desk.failEscort(record.name);
    const isOwn = lastHitBy !== null && this.fleet.boats.includes(lastHitBy);
    const isFriends = lastHitBy !== null && this.isFriends(lastHitBy);
    this.beaten.emit(boat, { sunk: true, won: isOwn || isFriends });
    if (isFriends) this.desk.recordFriendsVictory(record.name);
    if (!isOwn) return;
    if (flag) this.desk.recordHarm(flag, 'sunk');
    this.desk.recordVictory({ name: record.name, faction: record.faction, flag });
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => this.ships.map(writeShip),
    load: (ships) => {
      // Crates of wrecks are loaded with the boats.
      this.#removeShips();
      for (const ship of ships) this.#addShip(shipOf(ship, this.fleet.boats));
    },
  });

  end(): void {
    this.clear();
    for (const undo of this.#undo) undo();
  }
}

const distance = (a: Boat, b: Boat): number => Math.hypot(a.x - b.x, a.z - b.z);
