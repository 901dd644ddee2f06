/** All boats in the world: position, collisions, water depth and movement with the waves. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { lengthOf } from '../../core/maths/scalar';
import {
  MAP_PIXEL_METRES,
  type MapPixel,
  type MutableVec3,
  mapPixelAt,
  middleOfPixel,
  unitsFromMetres,
  type Vec3,
} from '../../core/units';
import { type Wind, windAt } from '../../land/weather/wind';
import { listOf } from '../../life/sea/condition';
import { deckPlaces } from '../../life/sea/deck';
import { piecesIn, stow } from '../../life/sea/goods';
import { lieStill } from '../../life/sea/handling';
import { HULLS, type Hull, hasDeed } from '../../life/sea/hulls';
import type { SceneNode } from '../../render/models/prefabs';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { Bursts } from '../../scenes/foes/bursts';
import { isActive, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';
import { type Berth, type Boat, type BoatActions, type BoatVerb, launch } from './boat';
import { shiftBoat } from './boatModels';
import { boatLabel, helmOnly, hullName } from './boatNames';
import { BOAT_KEY, BoatView } from './boatView';
import { rideWaves } from './rideWaves';
import { MOD } from './seaMod';
import { Waters } from './waters';

/** Distance in metres up to which a boat is in the scene, and up to which her deck is solid. */
const SCENE_DISTANCE = 900;
const SOLID_DISTANCE = 70;
/** Metres up to which rigging and crew are animated. */
const ANIMATION_DISTANCE = 350;
/**
 * Heights in metres above the water at which obstacles are looked for: posts, hulls, the planks of a pier.
 */
const OBSTACLES = [0.45, 1.45] as const;
/** Free height in metres above OBSTACLES for a boat with a mast. The deck of a jetty is lower. */
const MAST_ROOM = 8;
const UP: Vec3 = [0, 1, 0];
/** Metres that a berth needs around it, and the speed in m/s above which a boat is only passing. */
const [BERTH_SPACING, PASSING_SPEED] = [18, 3];
/** Metres of water that must be below the keel. */
const KEEL_CLEARANCE = 0.12;

/** Round shot per gun that comes with a new boat. */
const SHOT_PER_GUN = 20;

export const MAX_BOATS = 24;

export class Fleet {
  readonly boats: Boat[] = [];
  /** Boats of others, met at sea. Their owners move them. */
  readonly #strangers = new Map<Boat, BoatActions>();
  readonly wind: Wind = { yaw: 0, speed: 0 };
  /** Decks that are fought on. Waves do not move them, so that people keep their footing. */
  readonly heldStill = new Set<Boat>();
  /** The boat whose deck is being furnished. Waves do not move her either. */
  arranged: Boat | null = null;
  /** The boat that the player steers. She has no collision mesh meanwhile. */
  steered: Boat | null = null;
  /** The lifeboat of a sinking ship. */
  readonly smallest = HULLS[0]!;
  /** Fires when a boat is no longer the player's. */
  readonly gone = new Emitter<[boat: Boat]>();
  /** Fires before a boat is moved elsewhere or removed. What lies on her deck would hang in the air. */
  readonly leaves = new Emitter<[boat: Boat]>();
  /** Called when the player uses a part of their boat; `root` is her scene node. */
  onUse: (boat: Boat, verb: BoatVerb, root: SceneNode) => void = () => {};
  /** Whether the player is about to come aboard, for example after loading a save. */
  isAwaited: (boat: Boat) => boolean = () => false;
  /** Number of other players in a boat of the player's. */
  passengersAboard: (boat: Boat) => number = () => 0;
  /** Pieces of a good in her hold that belong to the player. PrivateerDesk excludes cargo to be delivered. */
  ownPieces: (boat: Boat, good: string) => number = ({ hold }, good) => Math.floor(piecesIn(hold, good));
  readonly #views = new Map<Boat, BoatView>();
  readonly #loading = new Set<Boat>();
  /** Boats without a model in the data folder. */
  readonly #missing = new Set<Boat>();
  readonly #at: MutableVec3 = [0, 0, 0];
  readonly #from: MutableVec3 = [0, 0, 0];
  readonly #along: MutableVec3 = [0, 0, 0];
  /** False while the boats mod is off: the player's boats are hidden then. */
  #areWanted = isActive(MOD);
  readonly #undo: (() => void)[];
  readonly waters: Waters;
  /** Splashes, smoke and fire on the water. */
  readonly bursts: Bursts;

  constructor(private readonly world: WorldRuntime) {
    this.waters = new Waters(world);
    this.bursts = new Bursts(world.renderer);
    void world.controller.scene.stage.art.showArchives([EFFECTS_ARCHIVE]);
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.drawing.on(() => this.#draw()),
      world.departing.on(() => this.#removeAllFromScene()),
      world.origin.register(this),
      watchMod(MOD, () => {
        this.#areWanted = isActive(MOD);
      }),
    ];
  }

  /** Boats are stored in world metres and need no shift, but their spray does. */
  offsetOrigin(dx: number, dz: number): void {
    for (const { root } of this.#views.values()) shiftBoat(root, [dx, 0, dz]);
  }

  // --- Where things are

  get #level(): number {
    return this.waters.level() ?? 0;
  }

  /**
   * Scene position of a boat's middle, waves included. Returns a shared array that the next call overwrites.
   */
  at(boat: Boat): MutableVec3 {
    const corner = this.waters.corner();
    this.#at[0] = corner[0] + boat.x;
    this.#at[1] = this.#level + boat.heave - boat.sunk;
    this.#at[2] = corner[2] + boat.z;
    return this.#at;
  }

  /** Converts metres of the hull to a scene point, written to `into`. */
  pointOf(boat: Boat, [x, y, z]: Vec3, into: MutableVec3): MutableVec3 {
    const at = this.at(boat);
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    into[0] = at[0] + x * cos + z * sin;
    into[1] = at[1] + y + z * Math.sin(boat.pitch);
    into[2] = at[2] - x * sin + z * cos;
    return into;
  }

  /** As `pointOf`, for feet on deck: a deck that is walked on is level, so the pitch is left out. */
  deckPoint(boat: Boat, place: Vec3): MutableVec3 {
    const point = this.pointOf(boat, place, [0, 0, 0]);
    point[1] -= place[2] * Math.sin(boat.pitch);
    return point;
  }

  /** Converts a scene point to metres of the hull. */
  pointOn(boat: Boat, point: Vec3): Vec3 {
    const at = this.at(boat);
    const [x, y, z] = [point[0] - at[0], point[1] - at[1], point[2] - at[2]];
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return [x * cos - z * sin, y, x * sin + z * cos];
  }

  /** Whether a scene point is on or above her deck. */
  isOver(boat: Boat, point: Vec3): boolean {
    const [x, y, z] = this.pointOn(boat, point);
    return y > 0 && Math.abs(x) < boat.hull.beam && Math.abs(z) < boat.hull.length / 2;
  }

  /** Converts world metres and a height above the sea to a scene point, written to `into`. */
  scenePoint(x: number, height: number, z: number, into: MutableVec3): MutableVec3 {
    const corner = this.waters.corner();
    into[0] = corner[0] + x;
    into[1] = this.#level + height;
    into[2] = corner[2] + z;
    return into;
  }

  pixelOf({ x, z }: Boat): MapPixel {
    return mapPixelAt(unitsFromMetres(x), unitsFromMetres(z));
  }

  distanceTo(boat: Boat): number {
    const at = this.at(boat);
    const [x, , z] = this.world.body.pos;
    return lengthOf(at[0] - x, at[2] - z);
  }

  /** World metres of a point `east` and `north` metres from the player. */
  placeBeside(east: number, north: number): readonly [x: number, z: number] {
    const corner = this.waters.corner();
    const [x, , z] = this.world.body.pos;
    return [x + east - corner[0], z + north - corner[2]];
  }

  bearingToPlayer(boat: Boat): number {
    const at = this.at(boat);
    const [x, , z] = this.world.body.pos;
    return Math.atan2(x - at[0], z - at[2]);
  }

  /** What keeps a hull from being at a place: too little water, or a thing. Null if it is free. */
  obstacle(
    { draught, length, beam, masts }: Hull,
    x: number,
    z: number,
    yaw: number,
  ): 'ground' | 'thing' | null {
    const { world } = this;
    const { collider } = world.controller.scene.stage;
    const sea = this.#level;
    const corner = this.waters.corner();
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const half = length / 2;
    const [mx, mz] = [corner[0] + x, corner[2] + z];
    for (let point = 0; point < 5; point++) {
      const along = point === 0 ? half : point === 1 ? -half : 0;
      const aside = point === 2 ? beam : point === 3 ? -beam : 0;
      this.#from[0] = mx + sin * along + cos * aside;
      this.#from[1] = sea + OBSTACLES[1];
      this.#from[2] = mz + cos * along - sin * aside;
      const ground = this.waters.bed(this.#from[0], this.#from[2]);
      if (!(sea - ground > draught + KEEL_CLEARANCE)) return 'ground';
      if (masts.length > 0 && collider.raycast(this.#from, UP, MAST_ROOM) < MAST_ROOM) return 'thing';
    }
    this.#along[0] = sin;
    this.#along[2] = cos;
    for (let line = -2; line <= 2; line++) {
      const aside = (line / 2) * beam;
      // A bow is narrower than the middle.
      const reach = half * (1 - 0.16 * Math.abs(line));
      this.#from[0] = mx - sin * reach + cos * aside;
      this.#from[2] = mz - cos * reach - sin * aside;
      for (const height of OBSTACLES) {
        this.#from[1] = sea + height;
        if (collider.raycast(this.#from, this.#along, reach * 2) < reach * 2) return 'thing';
      }
    }
    return null;
  }

  /** Whether another boat lies near. Boats that pass by do not count. */
  berthTaken(x: number, z: number): boolean {
    const lies = (boat: Boat) =>
      !boat.expected &&
      Math.abs(boat.motion.speed) < PASSING_SPEED &&
      Math.hypot(boat.x - x, boat.z - z) < BERTH_SPACING;
    return this.boats.some(lies) || [...this.#strangers.keys()].some(lies);
  }

  // --- Coming and going

  /** Armed boats come with round shot. */
  #build(hull: Hull, place: Berth): Boat {
    const boat = launch(this.freeUid(1), hull, place);
    if (hull.guns > 0) stow(boat.hold, 'Round shot', hull.guns * SHOT_PER_GUN);
    return boat;
  }

  /** Adds a boat where the player is: on the sea or in a flooded dungeon. */
  add(hull: Hull, place: Berth, due: number | null): Boat {
    const boat = this.#build(hull, place);
    boat.within = this.waters.rooms;
    boat.due = due;
    this.boats.push(boat);
    return boat;
  }

  /** Message if the player already has the most boats allowed, else null. */
  get refusal(): string | null {
    return this.boats.length < MAX_BOATS ? null : t('sea.fleetFull', { n: this.boats.length });
  }

  /** The first free uid, counting up from `from`. */
  freeUid(from: number): number {
    const taken = new Set([...this.boats, ...this.#strangers.keys()].map(({ uid }) => uid));
    let uid = from;
    while (taken.has(uid)) uid++;
    return uid;
  }

  /** Adds a bought ship at a harbour that may be far away. */
  sendTo(hull: Hull, harbour: MapPixel): Boat {
    const boat = this.#build(hull, { x: 0, z: 0, yaw: 0 });
    this.boats.push(boat);
    this.sendOn(boat, harbour);
    return boat;
  }

  /** She is at this harbour from now on, and gets a berth when the player comes there. */
  sendOn(boat: Boat, harbour: MapPixel): void {
    this.putOn(boat, harbour);
    boat.expected = true;
  }

  /** Puts her into the middle of a map pixel. */
  putOn(boat: Boat, pixel: MapPixel): void {
    this.leaves.emit(boat);
    [boat.x, boat.z] = middleOfPixel(pixel);
    this.removeFromScene(boat);
  }

  /** Moves her to the berth that was found. */
  moorAt(boat: Boat, { x, z, yaw }: Berth): void {
    boat.expected = false;
    boat.x = x;
    boat.z = z;
    boat.motion.yaw = yaw;
  }

  remove(boat: Boat): void {
    this.leaves.emit(boat);
    this.removeFromScene(boat);
    const at = this.boats.indexOf(boat);
    if (at < 0) return;
    this.boats.splice(at, 1);
    this.gone.emit(boat);
  }

  /** Adds a boat of another owner. The caller moves her. */
  addStranger(boat: Boat, manners: BoatActions): void {
    this.#strangers.set(boat, manners);
  }

  removeStranger(boat: Boat): void {
    this.removeFromScene(boat);
    this.#strangers.delete(boat);
  }

  /** Makes another's ship the player's, also while people stand on her. */
  adopt(boat: Boat): void {
    this.#strangers.delete(boat);
    this.boats.push(boat);
  }

  /** Turns the player's boat into a wreck. She stays until `removeStranger` is called. */
  abandon(boat: Boat): void {
    const name = () => t('sea.wreck', { boat: hullName(boat.hull) });
    this.leaves.emit(boat);
    this.boats.splice(this.boats.indexOf(boat), 1);
    this.#strangers.set(boat, { name: helmOnly(name), use: () => {} });
    this.gone.emit(boat);
  }

  /** All boats in the scene, the player's and others'. */
  inSight(): Iterable<Boat> {
    return this.#views.keys();
  }

  byUid(uid: number): Boat | null {
    const own = this.boats.find((boat) => boat.uid === uid);
    return own ?? [...this.#strangers.keys()].find((boat) => boat.uid === uid) ?? null;
  }

  /** Standing places on her deck, in metres of the hull. */
  deckOf({ hull }: Boat): readonly Vec3[] {
    return deckPlaces(hull, this.world.data.mesh(hull.model));
  }

  /** Whether she is in the scene. */
  isInScene(boat: Boat): boolean {
    return this.#views.has(boat);
  }

  /** Whether the data folder has no model of her, so that she can never be shown. */
  isMissing(boat: Boat): boolean {
    return this.#missing.has(boat);
  }

  /** The player's own boat that they steer or stand on. */
  playersBoat(): Boat | null {
    const deck = this.steered ?? this.underfoot();
    return deck && this.boats.includes(deck) ? deck : null;
  }

  /** The boat that the player stands on. */
  underfoot(): Boat | null {
    const { groundKey } = this.world.body;
    if (groundKey === null || !groundKey.startsWith(BOAT_KEY)) return null;
    for (const [boat, view] of this.#views) if (view.isUnder(groundKey)) return boat;
    return null;
  }

  /** Whether the player is aboard, also while they climb, or comes aboard as soon as she is in the scene. */
  hasPlayer(boat: Boat): boolean {
    const isOn = boat === this.steered || boat === this.underfoot();
    return isOn || this.isAwaited(boat) || this.isOver(boat, this.world.body.pos);
  }

  /** Removes her from the scene. Her record stays. */
  removeFromScene(boat: Boat): void {
    this.#views.get(boat)?.release();
    this.#views.delete(boat);
  }

  #removeAllFromScene(): void {
    for (const boat of [...this.#views.keys()]) this.removeFromScene(boat);
  }

  async #addToScene(boat: Boat): Promise<void> {
    const { stage } = this.world.controller.scene;
    this.#loading.add(boat);
    const own: BoatActions = {
      name: (verb) => (verb === 'chest' ? t('sea.chest') : boatLabel(boat, this.boats)),
      use: (verb) => {
        const root = this.#views.get(boat)?.root;
        if (root) this.onUse(boat, verb, root);
      },
    };
    // Looked up at each use: she may change owners while she is in the scene.
    const manners: BoatActions = {
      name: (verb) => (this.#strangers.get(boat) ?? own).name(verb),
      use: (verb) => (this.#strangers.get(boat) ?? own).use(verb),
    };
    const view = await BoatView.load(stage, boat, () => this.at(boat), manners);
    if (!view) {
      this.#missing.add(boat);
      console.warn(`[sea] the data folder has no picture of a ${boat.hull.name}; she stays unseen`);
      return;
    }
    this.#loading.delete(boat);
    const isWanted = this.boats.includes(boat) || this.#strangers.has(boat);
    if (!isWanted || boat.within !== this.waters.rooms) view.release();
    else {
      this.#views.set(boat, view);
      this.furnish(boat, boat.deck.pieces);
    }
  }

  // --- Time

  #update(seconds: number): void {
    const { world, wind } = this;
    const { rooms } = this.waters;
    if (this.waters.level() === null) return;
    const { minutes, air } = world.sky.environment;
    windAt(minutes, air.wind, world.renderer.waveSeconds, wind);
    // There is no wind underground.
    if (rooms !== '') wind.speed = 0;
    for (const boat of this.boats) {
      if (boat.expected || boat.within !== rooms) continue;
      if (boat !== this.steered) lieStill(boat.motion, seconds);
      // Ships with a deed stay visible with the mod off, and so does the boat that the player is in.
      const isPlayers = this.playersBoat() === boat || this.isAwaited(boat);
      const isWanted = this.#areWanted || hasDeed(boat.hull) || isPlayers;
      if (isWanted) this.#updateBoat(boat, seconds);
      else this.removeFromScene(boat);
    }
    if (rooms === '') for (const boat of this.#strangers.keys()) this.#updateBoat(boat, seconds);
    this.bursts.update(seconds);
  }

  /** Adds or removes a boat by distance, and makes her deck solid while she lies still. */
  #updateBoat(boat: Boat, seconds: number): void {
    const away = this.distanceTo(boat);
    const view = this.#views.get(boat);
    if (away > SCENE_DISTANCE) {
      if (view && boat !== this.steered) this.removeFromScene(boat);
      return;
    }
    if (!view && !this.#loading.has(boat)) void this.#addToScene(boat);
    if (boat !== this.steered && view?.isInSight !== false) this.float(boat, seconds);
    if (view && away < ANIMATION_DISTANCE)
      view.update(this.wind, boat === this.steered, this.heldStill.has(boat), seconds);
    // A deck under the player stays solid when the ship starts to move.
    const bears = Math.abs(boat.motion.speed) < 0.05 || this.underfoot() === boat;
    view?.solidify(boat !== this.steered && bears && away < SOLID_DISTANCE, this.at(boat));
  }

  /** Shows these pieces of furniture on her deck. */
  furnish(boat: Boat, pieces: readonly PlacedPiece[]): void {
    void this.#views.get(boat)?.furnish(pieces);
  }

  /** Makes her deck solid at once, for people who come aboard. */
  solidify(boat: Boat): void {
    this.#views.get(boat)?.solidify(true, this.at(boat));
  }

  /** Places the player on deck, facing the wheel. */
  climbAboard(boat: Boat): void {
    const { body, control } = this.world;
    this.solidify(boat);
    const [at, wheel] = [boat.hull.deck, boat.hull.helm].map((place) => this.deckPoint(boat, place));
    body.place(at!);
    control.face(Math.atan2(wheel![0] - at![0], wheel![2] - at![2]));
  }

  /** Stops her, makes her deck solid and keeps waves from moving it, for a fight. */
  holdStill(boat: Boat): void {
    boat.motion.speed = 0;
    boat.motion.turning = 0;
    this.heldStill.add(boat);
    this.solidify(boat);
  }

  /** Moves a boat with the waves. */
  float(boat: Boat, seconds: number): void {
    if (this.heldStill.has(boat) || boat === this.arranged) return;
    const { air } = this.world.sky.environment;
    const { waveSeconds, look } = this.world.renderer;
    const stirs = look.stirs && boat.within === '';
    rideWaves(boat, { depth: this.depthUnder(boat), wind: air.wind, stirs, time: waveSeconds }, seconds);
  }

  /** Metres of water below the surface where she is. */
  depthUnder(boat: Boat): number {
    const at = this.at(boat);
    const ground = this.waters.bed(at[0], at[2]);
    return Number.isFinite(ground) ? this.#level - ground : MAP_PIXEL_METRES;
  }

  #draw(): void {
    const { world } = this;
    const { rooms } = this.waters;
    const { body } = world;
    for (const [boat, view] of this.#views) {
      if (boat.within !== rooms) continue;
      const at = this.at(boat);
      if (boat === this.steered) {
        // The eye is interpolated between two physics steps, so the steered boat must be as well.
        at[0] += body.eye[0] - body.pos[0];
        at[2] += body.eye[2] - body.pos[2];
      }
      // A deck that the player walks on is drawn level.
      const still = view.isUnder(body.groundKey);
      const rolls = Math.sin(world.renderer.waveSeconds * 1.1 + boat.uid * 2) * 0.012;
      const lists = listOf(boat.hull, boat.condition).roll;
      view.draw(at, still ? 0 : boat.pitch, still ? 0 : boat.motion.heel + rolls + lists);
    }
  }

  // --- Saves

  /** Replaces the player's boats by those of a save. */
  load(boats: readonly Boat[]): void {
    this.#removeAllFromScene();
    this.#loading.clear();
    this.steered = null;
    this.heldStill.clear();
    this.boats.splice(0, Infinity, ...boats);
  }

  end(): void {
    this.#removeAllFromScene();
    this.bursts.clear();
    for (const undo of this.#undo) undo();
  }
}
