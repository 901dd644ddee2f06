/** The player at the helm: input becomes oars, sails and rudder, and the body stays at the helm. */

import * as v from 'valibot';
import { audio } from '../../audio/audio';
import { SOUND } from '../../core/codes/sounds';
import { clamp } from '../../core/maths/scalar';
import { type Value, within } from '../../core/schema';
import type { MutableVec3, Vec3 } from '../../core/units';
import { comeSailAwayActions as BOAT, type BoatOrder } from '../../life/sea/comeSailAwayActions';
import { speedLeft } from '../../life/sea/condition';
import { manned } from '../../life/sea/crew';
import { weightOf } from '../../life/sea/goods';
import { type Handling, type HelmWish, sail } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import type { BodyGuide, MotorWish } from '../../player/playerMotor';
import { carriedWeight, weightOf as itemsWeight } from '../../rules/items/weight';
import { input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { readModSetting } from '../../systems/settings/modSettings';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat } from './boat';
import type { Fleet } from './fleet';
import type { HarbourFerry } from './harbour/ferry';
import { HelmKeys, ORDERS } from './helmKeys';
import { SailOrders } from './sailOrders';
import { boatVolume, MOD } from './seaMod';
import { shoreBeside } from './shore';

/** Greatest value of `world.haste`; 0 is normal time. */
const MAX_HASTE = 9;
/** Metres that a boat must be able to move ahead or astern; with less room she counts as wedged. */
const MIN_ROOM = 0.1;
const QUICKER = 1.6;
/**
 * Weights in kilograms of the player, a horse and a cart, and the capacity from which a boat takes horse and
 * cart.
 */
const OWN_WEIGHT = 75;
const TEAM_WEIGHT = { horse: 420, cart: 180 } as const;
const MIN_TEAM_CAPACITY = 900;
/** Value of the cargo setting at which boats have the capacity of their table. */
const DEFAULT_CARGO_THRESHOLD = 500;
/** Metres from the seat to the top of the head. */
export const ABOVE_SEAT = 0.92;
/** Factor applied to her speed when she hits something: she bounces back. */
const BUMP_FACTOR = -0.15;
/** Metres that a wedged boat may move through obstacles. */
const WEDGED_REACH = 9;
/** Metres to either side by which she may be pushed off an obstacle in one step. */
const FEND_OFFSETS = [0.04, -0.04, 0.12, -0.12] as const;
/** Metres from her side, and below the surface, at which a player who jumps overboard is placed. */
const BESIDE = 1.1;
/** Speed in m/s from which the water along the hull is audible. */
const MIN_SOUND_SPEED = 0.8;
/** Average seconds between creaks of her timbers. */
const CREAK_INTERVAL_S = 9;
const WAKE = 'wake';

/** Speed in m/s, and which sails are ordered. */
export const UNDER_WAY = v.object({ speed: within(-50, 50), square: v.boolean(), headsail: v.boolean() });
type UnderWay = Value<typeof UNDER_WAY>;

export class Helm implements BodyGuide {
  /** True after loading a save aboard, until the boat is in the scene: the body does not move meanwhile. */
  isWaiting = false;
  /** Moves the steered boat with the surf. Set by the sailing feature. */
  carry: (boat: Boat, seconds: number) => void = () => {};
  #boat: Boat | null = null;
  readonly #otherwise: BodyGuide | null;
  readonly #place: MutableVec3 = [0, 0, 0];
  /** Last position where nothing was in her way. */
  readonly #free: [x: number, z: number] = [0, 0];
  readonly #keys = new HelmKeys();
  readonly #wish: HelmWish = {
    ahead: 0,
    side: 0,
    sails: false,
    headsail: false,
    trim: null,
    sheet: null,
    cargo: 0,
    crew: 0,
    left: 1,
  };
  readonly canvas: SailOrders;
  #handling!: Handling;
  /** For players who want a quicker helm in fights. Counts from the next time they take it. */
  #quickness = 1;
  #haste = 0;
  /** Her heading at the last update: the camera turns by the difference. */
  #seenYaw = 0;
  #strokes = 0;
  /** A collision is reported once, until she is free again. */
  #touched = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly ferry: HarbourFerry,
  ) {
    this.canvas = new SailOrders(this.#wish, fleet.wind);
    this.#otherwise = world.body.guide;
    world.body.guide = this;
    world.sea.steers.answer('helm', () => this.#boat !== null);
    world.sea.heading.answer('helm', () => this.#boat?.motion.yaw ?? null);
    world.sea.leaveHelm.answer('helm', () => {
      if (!this.#boat) return false;
      this.leave();
      return true;
    });
    world.sea.climbOver.answer('helm', () => {
      const deck = this.#boat ? null : fleet.underfoot();
      if (deck) this.#climbOver(deck);
      return deck !== null;
    });
    this.#undo = [
      world.played.on((seconds) => this.#steer(seconds)),
      // A player who is moved elsewhere lets go of the helm.
      world.departing.on(() => this.release()),
      world.controller.entered.on(({ mode }) => mode !== 'exterior' && this.release()),
      input.windowsChanged.on((open) => {
        if (!this.#boat) return;
        // The pace is kept while a window is open: orders in the ship's book change it.
        this.world.haste = open ? 0 : this.#haste;
        // The weight, the settings and the keys may have changed in the window.
        if (open) return;
        this.#own = this.#carried(this.#boat.hull);
        this.#readSettings();
        this.#keys.claim();
      }),
    ];
  }

  /** The state of the steered boat, for saves. Other boats lie at anchor. */
  get underWay(): UnderWay {
    return { speed: this.#boat?.motion.speed ?? 0, ...this.canvas.ordered };
  }

  /** The boat that the player steers. */
  get boat(): Boat | null {
    return this.#boat;
  }

  get wish(): Readonly<HelmWish> {
    return this.#wish;
  }

  /** `sailsOn`: the boat was under way when the game was saved. */
  take(boat: Boat, sailsOn?: UnderWay): void {
    if (boat === this.#boat) {
      this.leave();
      return;
    }
    // Leaves the previous boat properly. A horse stays ashore.
    this.release();
    this.world.mount.dismount();
    this.#boat = boat;
    this.fleet.steered = boat;
    this.#keys.claim();
    this.#free[0] = boat.x;
    this.#free[1] = boat.z;
    this.#quickness = readSetting('Naval', 'Handling') === 'responsive' ? QUICKER : 1;
    this.#readSettings();
    this.canvas.begin(sailsOn);
    if (sailsOn) {
      const { speed, square, headsail } = sailsOn;
      Object.assign(boat.motion, { speed, set: Number(square), headsail: Number(headsail) });
    }
    this.#own = this.#carried(boat.hull);
    this.#seenYaw = boat.motion.yaw;
    this.world.control.face(boat.motion.yaw);
    this.world.body.place(this.fleet.pointOf(boat, boat.hull.helm, this.#place));
    this.#showKeys(boat);
    if (manned(boat.hull, boat.crew) < 0.5) hudText(t('sea.shortHanded'));
  }

  #showKeys({ hull }: Boat): void {
    hudText(
      t(hull.sailing > 0 ? 'sea.helm.sails' : 'sea.helm.oars', {
        sail: this.#keys.nameOf('toggleSail'),
        leave: this.leaveKey,
        book: keyOf('activate'),
        forwards: keyOf('moveForwards'),
        backwards: keyOf('moveBackwards'),
        left: keyOf('moveLeft'),
        right: keyOf('moveRight'),
      }),
    );
  }

  #readSettings(): void {
    const value = (key: string, fallback: number) => readModSetting(MOD, `Handling.${key}`, fallback);
    const quick = this.#quickness;
    this.#room =
      readModSetting(MOD, 'Cargo.CargoThreshold', DEFAULT_CARGO_THRESHOLD) / DEFAULT_CARGO_THRESHOLD;
    this.#handling = {
      oarSpeed: value('OarMoveSpeed', 5),
      oarAcceleration: value('OarMoveAcceleration', 1),
      oarTurning: value('OarTurnSpeed', 20),
      oarTurnAcceleration: value('OarTurnAcceleration', 1) * quick,
      sailSpeed: value('SailMoveSpeed', 15),
      sailAcceleration: value('SailMoveAcceleration', 1),
      sailTurning: value('SailTurnSpeed', 10) * quick,
      sailTurnAcceleration: value('SailTurnAcceleration', 1) * quick,
    };
  }

  /** Kilograms of the player and their things, and a factor on the boat's capacity. */
  #own = 0;
  #room = 1;

  #carried({ capacity }: Hull): number {
    const { player, mount } = this.world;
    const team = mount.isWith();
    const counts = (key: string) => readModSetting(MOD, `Cargo.${key}`, true);
    // Small boats carry neither horse nor cart.
    const takesTeam = capacity >= MIN_TEAM_CAPACITY;
    return (
      (counts('PlayerWeight') ? OWN_WEIGHT : 0) +
      (counts('PlayerCarriedWeight') ? carriedWeight(player) : 0) +
      (takesTeam && team.horse && counts('HorseItem') ? TEAM_WEIGHT.horse : 0) +
      (takesTeam && team.wagon && counts('CartItem') ? TEAM_WEIGHT.cart : 0) +
      (takesTeam && team.wagon && counts('CartCarriedWeight') ? itemsWeight(player.wagonItems ?? []) : 0)
    );
  }

  // --- Movement, in the fixed steps of the body

  guide(seconds: number, wish: MotorWish, jump: boolean): boolean | 'seated' {
    const boat = this.#boat;
    if (this.isWaiting) return true;
    if (!boat) return this.#otherwise?.guide(seconds, wish, jump) ?? false;
    const [sin, cos] = [Math.sin(wish.yaw), Math.cos(wish.yaw)];
    // Turns the movement input into orders relative to the view.
    this.#wish.ahead = clamp(wish.x * sin + wish.z * cos, -1, 1);
    this.#wish.side = clamp(wish.x * cos - wish.z * sin, -1, 1);
    this.#move(boat, seconds);
    this.carry(boat, seconds);
    this.fleet.float(boat, seconds);
    const { body } = this.world;
    this.fleet.pointOf(boat, boat.hull.helm, body.pos);
    body.velocity.fill(0);
    if (boat.hull.seat > 0) body.height = boat.hull.seat + ABOVE_SEAT;
    return true;
  }

  #move(boat: Boat, seconds: number): void {
    const { motion, hull } = boat;
    const { fleet } = this;
    const { yaw } = motion;
    this.#wish.cargo = (this.#own + weightOf(boat.hold)) / Math.max(0.1, this.#room);
    this.#wish.crew = boat.crew;
    this.#wish.left = speedLeft(hull, boat.condition);
    sail(motion, hull, this.#wish, fleet.wind, this.#handling, seconds);
    if (motion.speed === 0 && motion.yaw === yaw) return;
    const x = boat.x + Math.sin(motion.yaw) * motion.speed * seconds;
    const z = boat.z + Math.cos(motion.yaw) * motion.speed * seconds;
    const obstacle = fleet.obstacle(hull, x, z, motion.yaw);
    if (obstacle === null) {
      boat.x = x;
      boat.z = z;
      this.#free[0] = x;
      this.#free[1] = z;
      this.#touched = false;
      return;
    }
    // A wedged boat may move through obstacles to get out, but only within WEDGED_REACH.
    const isNear = Math.hypot(x - this.#free[0], z - this.#free[1]) < WEDGED_REACH;
    if (isNear && this.#isWedged(boat, yaw)) {
      boat.x = x;
      boat.z = z;
      motion.speed = clamp(motion.speed, -1, 1);
      return;
    }
    if (this.#fendOff(boat, x, z)) return;
    const turned = motion.yaw !== yaw;
    motion.yaw = yaw;
    motion.turning = 0;
    // If there is no room to turn, she goes straight ahead.
    if (turned && this.#goStraight(boat, seconds)) return;
    if (!this.#touched && Math.abs(motion.speed) > 0.6) {
      this.#touched = true;
      audio.playOneShot(SOUND.Pounding, Math.min(0.8, Math.abs(motion.speed) * 0.12) * boatVolume());
      this.world.control.shake(Math.min(1, Math.abs(motion.speed) * 0.15));
      if (obstacle === 'ground') hudText(t('sea.aground'));
    }
    motion.speed *= BUMP_FACTOR;
  }

  /** Whether she is inside an obstacle, or has no room to move ahead or astern. */
  #isWedged({ hull, x, z }: Boat, yaw: number): boolean {
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const isBlocked = (ahead: number) =>
      this.fleet.obstacle(hull, x + sin * ahead, z + cos * ahead, yaw) !== null;
    return isBlocked(0) || (isBlocked(MIN_ROOM) && isBlocked(-MIN_ROOM));
  }

  #goStraight(boat: Boat, seconds: number): boolean {
    const { motion, hull } = boat;
    const x = boat.x + Math.sin(motion.yaw) * motion.speed * seconds;
    const z = boat.z + Math.cos(motion.yaw) * motion.speed * seconds;
    if (this.fleet.obstacle(hull, x, z, motion.yaw) !== null) return false;
    boat.x = x;
    boat.z = z;
    return true;
  }

  /** Pushes a boat that turns beside a quay off to the side, so that she slides along it. */
  #fendOff(boat: Boat, x: number, z: number): boolean {
    const { motion, hull } = boat;
    const [sin, cos] = [Math.sin(motion.yaw), Math.cos(motion.yaw)];
    for (const aside of FEND_OFFSETS) {
      const [px, pz] = [x + cos * aside, z - sin * aside];
      if (this.fleet.obstacle(hull, px, pz, motion.yaw) !== null) continue;
      boat.x = px;
      boat.z = pz;
      motion.speed *= 0.97;
      return true;
    }
    return false;
  }

  shift(dx: number, dy: number, dz: number): void {
    this.#otherwise?.shift(dx, dy, dz);
  }

  letGo(): void {
    this.#otherwise?.letGo();
  }

  // --- Input, camera and sound, once per frame

  #steer(seconds: number): void {
    const boat = this.#boat;
    if (!boat) {
      if (this.#keys.pressed('disembark')) this.world.sea.climbOver();
      return;
    }
    const { camera } = this.world.control;
    const { motion } = boat;
    camera.yaw += motion.yaw - this.#seenYaw;
    this.#seenYaw = motion.yaw;
    // Her lean depends on the view: to the side, her pitch becomes a roll of the camera.
    const off = camera.yaw - motion.yaw;
    camera.roll += motion.heel * Math.cos(off) * 0.7 + boat.pitch * Math.sin(off) * 0.7;
    const by = Number(this.#keys.held('trimRight')) - Number(this.#keys.held('trimLeft'));
    this.canvas.trim(boat, by * seconds, this.#keys.held('trimModifier'));
    this.canvas.update(boat, seconds);
    this.#updateSounds(boat, seconds);
    for (const key of ORDERS) if (this.#keys.pressed(key)) this.order(BOAT[key]);
  }

  /** Carries out an order, given by a key or in the ship's book. */
  order(order: BoatOrder): void {
    if (this.#boat) this.#obeys[order]?.(this.#boat);
  }

  readonly #obeys: Readonly<Partial<Record<BoatOrder, (boat: Boat) => void>>> = {
    [BOAT.disembark]: () => this.leave(),
    [BOAT.toggleLight]: (boat) => {
      boat.lit = !boat.lit;
    },
    [BOAT.toggleSail]: ({ hull }) => {
      if (hull.sailing === 0) return;
      if (this.#keys.held('trimModifier')) this.canvas.toggleSquare();
      else this.canvas.toggle();
    },
    [BOAT.sailUp]: () => this.canvas.isAnySet || this.canvas.toggle(),
    [BOAT.sailDown]: () => this.canvas.isAnySet && this.canvas.toggle(),
    [BOAT.timeScaleUp]: () => this.#changeTimeStep(1),
    [BOAT.timeScaleDown]: () => this.#changeTimeStep(-1),
    [BOAT.timeScaleReset]: () => this.#setHaste(0),
  };

  /** Makes time run one step faster or slower. */
  #changeTimeStep(by: 1 | -1): void {
    this.#setHaste(clamp(this.#haste + by, 0, MAX_HASTE));
  }

  /** 1 is normal time. */
  get pace(): number {
    return this.#haste + 1;
  }

  get leaveKey(): string {
    return this.#keys.nameOf('disembark');
  }

  /** Returns to normal time, because of danger. */
  resetTimeStep(): void {
    if (this.#haste === 0) return;
    this.#setHaste(0);
    hudText(t('sea.haste'));
  }

  #setHaste(haste: number): void {
    if (haste === this.#haste) return;
    this.#haste = haste;
    this.world.haste = input.playing ? haste : 0;
  }

  #updateSounds({ motion, hull }: Boat, seconds: number): void {
    const loud = boatVolume();
    const stroke = Math.floor(motion.stroke / (Math.PI * 2));
    if (stroke !== this.#strokes) audio.playOneShot(SOUND.Swim, 0.35 * loud, 0.9 + Math.random() * 0.2);
    this.#strokes = stroke;
    const isUnderWay = Math.abs(motion.speed) > MIN_SOUND_SPEED;
    if (isUnderWay && hull.masts.length > 0 && Math.random() < seconds / CREAK_INTERVAL_S)
      audio.playOneShot(SOUND.DoorCreaking, 0.2 * loud, 0.5 + Math.random() * 0.2);
    audio.keepFar(WAKE, SOUND.WaterLoop, isUnderWay ? 0.35 * loud : 0, 1.5);
  }

  // --- Leaving

  /** Leaves the helm: steps ashore if a shore is near, otherwise stays on deck at anchor. */
  leave(): void {
    const boat = this.#boat;
    if (!boat) return;
    const ashore = shoreBeside(this.world, this.fleet, boat);
    const { body } = this.world;
    this.release();
    if (ashore) body.place(ashore);
    else this.#standOn(boat, boat.hull.helm);
    const { leaveKey: leave } = this;
    const port = this.ferry.passage(boat)?.port;
    if (ashore) hudText(t('sea.ashore'));
    else hudText(port ? t('sea.anchored.off', { leave, port }) : t('sea.anchored', { leave }));
  }

  /** From the deck to a shore within reach, to the quay by rowing boat, or into the water. */
  #climbOver(boat: Boat): void {
    const { world, fleet } = this;
    const ashore = shoreBeside(world, fleet, boat);
    if (ashore) {
      world.body.place(ashore);
      hudText(t('sea.ashore'));
      return;
    }
    if (this.ferry.passage(boat)) {
      this.ferry.row(boat);
      return;
    }
    const sea = fleet.waters.level() ?? 0;
    for (const side of [1, -1]) {
      const [x, , z] = fleet.pointOf(boat, [side * (boat.hull.beam + BESIDE), 0, 0], this.#place);
      const y = Math.max(fleet.waters.bed(x, z), sea - BESIDE);
      if (!world.body.hasRoom([x, y + 0.05, z], 1)) continue;
      world.body.place([x, y + 0.05, z]);
      hudText(t('sea.overboard'));
      return;
    }
  }

  /** Stops the boat; the player stands on deck. */
  anchor(): void {
    const boat = this.#boat;
    if (!boat) return;
    this.release();
    boat.motion.speed = 0;
    this.#standOn(boat, boat.hull.deck);
  }

  #standOn(boat: Boat, place: Vec3): void {
    const deck = this.fleet.deckPoint(boat, place);
    deck[1] += 0.05;
    // A steered boat has no collision mesh: it must be there before the body is placed.
    this.fleet.solidify(boat);
    this.world.body.place(deck);
  }

  /** Releases the helm without moving the player. */
  release(): void {
    if (!this.#boat) return;
    this.#boat.motion.stroke = 0;
    this.#boat = null;
    this.fleet.steered = null;
    this.#keys.release();
    this.#setHaste(0);
    audio.fadeFar(WAKE, 1);
  }

  end(): void {
    this.release();
    this.world.body.guide = this.#otherwise;
    for (const undo of this.#undo) undo();
  }
}
