/** The player's boats: where each lies, whether there is water under her, and how the sea lifts her. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { lengthOf } from '../../core/maths/scalar';
import {
  MAP_PIXEL_METRES,
  type MapPixel,
  type MutableVec3,
  mapPixelAt,
  mapPixelOrigin,
  metresFromUnits,
  unitsFromMetres,
  type Vec3,
} from '../../core/units';
import { type Wind, windAt } from '../../land/weather/wind';
import { listOf } from '../../life/sea/condition';
import { deckPlaces } from '../../life/sea/deck';
import { piecesIn } from '../../life/sea/goods';
import { lieStill } from '../../life/sea/handling';
import { HULLS, type Hull, hasDeed } from '../../life/sea/hulls';
import type { SceneNode } from '../../render/models/prefabs';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { Bursts } from '../../scenes/foes/bursts';
import { modEnabled, watchMod } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';
import { Afloat, BOAT_KEY } from './afloat';
import { type Berth, type Boat, type BoatVerb, launch, type Manners } from './boat';
import { shiftBoat } from './boatModels';
import { callOf, helmOnly, hullName } from './boatNames';
import { rideWaves } from './rideWaves';
import { MOD } from './seaMod';
import { Waters } from './waters';

/** Metres within which a boat is there at all, and within which one can walk on her. */
const SEEN = 900;
const AT_HAND = 70;
/** Metres within which rigging is seen to move. */
const MOVES_WITHIN = 350;
/** Heights over the water at which something may be in the way: a post, another hull, the planks of a pier. */
const OBSTACLES = [0.45, 1.45] as const;
/** Metres around a boat that lies in a harbour, and the speed of one that does not. */
const [BERTH, PASSES] = [18, 3];
/** Water that she wants below her keel. */
const UNDER_KEEL = 0.12;

export const MAX_BOATS = 24;

export class Fleet {
  readonly boats: Boat[] = [];
  /** Those of others, who are met at sea and move by themselves. */
  readonly #strangers = new Map<Boat, Manners>();
  readonly wind: Wind = { yaw: 0, speed: 0 };
  /** Decks that are fought on: the sea leaves them alone, so that nobody loses their feet. */
  readonly level = new Set<Boat>();
  /** The one whose deck is furnished lies still for it, too. */
  arranged: Boat | null = null;
  /** Whoever steers a boat moves her; she is no solid thing meanwhile. */
  steered: Boat | null = null;
  /** What a crew takes to when their ship goes down. */
  readonly smallest = HULLS[0]!;
  /** She is the player's no longer. */
  readonly gone = new Emitter<[boat: Boat]>();
  /** The player puts a hand on a boat of theirs that lies there; `root` has her parts. */
  press: (boat: Boat, verb: BoatVerb, root: SceneNode) => void = () => {};
  /** Others who sit in a boat of the player's. */
  passengersAboard: (boat: Boat) => number = () => 0;
  /** Pieces in her hold that are the player's own: some of them may be on their way to somebody. */
  ownPieces: (boat: Boat, good: string) => number = ({ hold }, good) => Math.floor(piecesIn(hold, good));
  readonly #afloat = new Map<Boat, Afloat>();
  readonly #coming = new Set<Boat>();
  /** Those of which the data folder has no picture. */
  readonly #missing = new Set<Boat>();
  readonly #at: MutableVec3 = [0, 0, 0];
  readonly #from: MutableVec3 = [0, 0, 0];
  readonly #along: MutableVec3 = [0, 0, 0];
  /** Whoever wants no boats of their own sees none, until they are wanted again. */
  #areWanted = modEnabled(MOD);
  readonly #undo: (() => void)[];
  readonly waters: Waters;
  /** Splashes, smoke and fire on the water. */
  readonly bursts: Bursts;

  constructor(private readonly world: WorldRuntime) {
    this.waters = new Waters(world);
    this.bursts = new Bursts(world.renderer);
    void world.controller.scene.stage.art.showArchives([EFFECTS_ARCHIVE]);
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.drawing.on(() => this.#draw()),
      world.departing.on(() => this.#takeAllDown()),
      world.origin.register(this),
      watchMod(MOD, () => {
        this.#areWanted = modEnabled(MOD);
      }),
    ];
  }

  /** Boats lie where the world has them; only the water that they have thrown up knows no better. */
  offsetOrigin(dx: number, dz: number): void {
    for (const { root } of this.#afloat.values()) shiftBoat(root, [dx, 0, dz]);
  }

  // --- Where things are

  get #level(): number {
    return this.waters.level() ?? 0;
  }

  /** Scene position of a boat's middle on the water as it now is; the answer is used again at the next call. */
  at(boat: Boat): MutableVec3 {
    const corner = this.waters.corner();
    this.#at[0] = corner[0] + boat.x;
    this.#at[1] = this.#level + boat.heave - boat.sunk;
    this.#at[2] = corner[2] + boat.z;
    return this.#at;
  }

  /** A point of the boat in the scene; `into` takes it. */
  pointOf(boat: Boat, [x, y, z]: Vec3, into: MutableVec3): MutableVec3 {
    const at = this.at(boat);
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    into[0] = at[0] + x * cos + z * sin;
    into[1] = at[1] + y + z * Math.sin(boat.pitch);
    into[2] = at[2] - x * sin + z * cos;
    return into;
  }

  /** Where feet come to stand on her deck: whatever the sea does, planks lie level under whoever walks on them. */
  deckPoint(boat: Boat, place: Vec3): MutableVec3 {
    const point = this.pointOf(boat, place, [0, 0, 0]);
    point[1] -= place[2] * Math.sin(boat.pitch);
    return point;
  }

  /** The reverse: a point of the scene in metres of the boat. */
  pointOn(boat: Boat, point: Vec3): Vec3 {
    const at = this.at(boat);
    const [x, y, z] = [point[0] - at[0], point[1] - at[1], point[2] - at[2]];
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return [x * cos - z * sin, y, x * sin + z * cos];
  }

  /** Whether a point of the scene lies on her deck, or somewhere over it. */
  isOver(boat: Boat, point: Vec3): boolean {
    const [x, y, z] = this.pointOn(boat, point);
    return y > 0 && Math.abs(x) < boat.hull.beam && Math.abs(z) < boat.hull.length / 2;
  }

  /** World metres, with a height over the sea, as a point of the scene. */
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

  /** World metres of a point so far east and north of the player. */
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

  /** Why a boat cannot be somewhere: the ground is too near, or something stands there. */
  obstacle({ draught, length, beam }: Hull, x: number, z: number, yaw: number): 'ground' | 'thing' | null {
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
      const ground = this.waters.bed(mx + sin * along + cos * aside, mz + cos * along - sin * aside);
      if (!(sea - ground > draught + UNDER_KEEL)) return 'ground';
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

  /** Another boat lies there, or comes to lie there; whoever only passes by is in nobody's way. */
  berthTaken(x: number, z: number): boolean {
    const lies = (boat: Boat) =>
      !boat.expected && Math.abs(boat.motion.speed) < PASSES && Math.hypot(boat.x - x, boat.z - z) < BERTH;
    return this.boats.some(lies) || [...this.#strangers.keys()].some(lies);
  }

  // --- Coming and going

  /** Puts a boat into the water where the player is: the sea, or a flooded dungeon. */
  add(hull: Hull, place: Berth, due: number | null): Boat {
    const boat = launch(this.freeUid(1), hull, place);
    boat.within = this.waters.rooms;
    boat.due = due;
    this.boats.push(boat);
    return boat;
  }

  /** Why the player can get no further boat, or null. */
  get refusal(): string | null {
    return this.boats.length < MAX_BOATS ? null : t('sea.fleetFull', { n: this.boats.length });
  }

  /** The first number from there on that no boat has. */
  freeUid(from: number): number {
    const taken = new Set([...this.boats, ...this.#strangers.keys()].map(({ uid }) => uid));
    let uid = from;
    while (taken.has(uid)) uid++;
    return uid;
  }

  /** Sends a ship to a harbour that may be far away, whatever rooms she was bought in. */
  sendTo(hull: Hull, { x, y }: MapPixel): Boat {
    const corner = mapPixelOrigin(x, y);
    const half = MAP_PIXEL_METRES / 2;
    const place = { x: metresFromUnits(corner.x) + half, z: metresFromUnits(corner.z) + half, yaw: 0 };
    const boat = launch(this.freeUid(1), hull, place);
    boat.expected = true;
    this.boats.push(boat);
    return boat;
  }

  /** Takes up the berth that was found for her. */
  lieAt(boat: Boat, { x, z, yaw }: Berth): void {
    boat.expected = false;
    boat.x = x;
    boat.z = z;
    boat.motion.yaw = yaw;
  }

  remove(boat: Boat): void {
    this.takeDown(boat);
    const at = this.boats.indexOf(boat);
    if (at < 0) return;
    this.boats.splice(at, 1);
    this.gone.emit(boat);
  }

  /** Lets a stranger's boat come into sight; whoever sends her moves her. */
  meet(boat: Boat, manners: Manners): void {
    this.#strangers.set(boat, manners);
  }

  forget(boat: Boat): void {
    this.takeDown(boat);
    this.#strangers.delete(boat);
  }

  /** A stranger's ship is the player's from now on, whoever stands on her. */
  adopt(boat: Boat): void {
    this.#strangers.delete(boat);
    this.boats.push(boat);
  }

  /** The player gives her up; she is there until somebody forgets her. */
  abandon(boat: Boat): void {
    const name = () => t('sea.wreck', { boat: hullName(boat.hull) });
    this.boats.splice(this.boats.indexOf(boat), 1);
    this.#strangers.set(boat, { name: helmOnly(name), use: () => {} });
    this.gone.emit(boat);
  }

  /** All that can be seen from here, whoever they belong to. */
  inSight(): Iterable<Boat> {
    return this.#afloat.keys();
  }

  byUid(uid: number): Boat | null {
    const own = this.boats.find((boat) => boat.uid === uid);
    return own ?? [...this.#strangers.keys()].find((boat) => boat.uid === uid) ?? null;
  }

  /** Where people can stand on her deck, in metres of the hull. */
  deckOf({ hull }: Boat): readonly Vec3[] {
    return deckPlaces(hull, this.world.data.mesh(hull.model));
  }

  /** Whether she can be seen and touched. */
  isUp(boat: Boat): boolean {
    return this.#afloat.has(boat);
  }

  /** She will never be seen: the data folder has no picture of her. */
  isMissing(boat: Boat): boolean {
    return this.#missing.has(boat);
  }

  /** The boat of the player's own that they steer, or stand on. */
  playersBoat(): Boat | null {
    const deck = this.steered ?? this.underfoot();
    return deck && this.boats.includes(deck) ? deck : null;
  }

  /** The boat under the player's feet. */
  underfoot(): Boat | null {
    const { groundKey } = this.world.body;
    if (groundKey === null || !groundKey.startsWith(BOAT_KEY)) return null;
    for (const [boat, afloat] of this.#afloat) if (afloat.isUnder(groundKey)) return boat;
    return null;
  }

  /** She is no longer seen; she floats on where she is. */
  takeDown(boat: Boat): void {
    this.#afloat.get(boat)?.takeDown();
    this.#afloat.delete(boat);
  }

  #takeAllDown(): void {
    for (const boat of [...this.#afloat.keys()]) this.takeDown(boat);
  }

  async #putUp(boat: Boat): Promise<void> {
    const { stage } = this.world.controller.scene;
    this.#coming.add(boat);
    const own: Manners = {
      name: (verb) => (verb === 'chest' ? t('sea.chest') : callOf(boat, this.boats)),
      use: (verb) => {
        const root = this.#afloat.get(boat)?.root;
        if (root) this.press(boat, verb, root);
      },
    };
    // She may change hands while one looks at her.
    const manners: Manners = {
      name: (verb) => (this.#strangers.get(boat) ?? own).name(verb),
      use: (verb) => (this.#strangers.get(boat) ?? own).use(verb),
    };
    const afloat = await Afloat.putUp(stage, boat, () => this.at(boat), manners);
    if (!afloat) {
      this.#missing.add(boat);
      console.warn(`[sea] the data folder has no picture of a ${boat.hull.name}; she stays unseen`);
      return;
    }
    this.#coming.delete(boat);
    const isWanted = this.boats.includes(boat) || this.#strangers.has(boat);
    if (!isWanted || boat.within !== this.waters.rooms) afloat.takeDown();
    else {
      this.#afloat.set(boat, afloat);
      this.furnish(boat, boat.deck.pieces);
    }
  }

  // --- Time

  #pass(seconds: number): void {
    const { world, wind } = this;
    const { rooms } = this.waters;
    if (this.waters.level() === null) return;
    const { minutes, air } = world.sky.environment;
    windAt(minutes, air.wind, world.renderer.waveSeconds, wind);
    // Nothing blows under the ground.
    if (rooms !== '') wind.speed = 0;
    for (const boat of this.boats) {
      if (boat.expected || boat.within !== rooms) continue;
      if (boat !== this.steered) lieStill(boat.motion, seconds);
      // Ships that a bank sold lie in the roads all the same, and nobody loses the boat that they are in.
      const isWanted = this.#areWanted || hasDeed(boat.hull) || this.playersBoat() === boat;
      if (isWanted) this.#keep(boat, seconds);
      else this.takeDown(boat);
    }
    if (rooms === '') for (const boat of this.#strangers.keys()) this.#keep(boat, seconds);
    this.bursts.update(seconds);
  }

  /** Has a boat stand while one is near, and be solid while she lies still. */
  #keep(boat: Boat, seconds: number): void {
    const away = this.distanceTo(boat);
    const afloat = this.#afloat.get(boat);
    if (away > SEEN) {
      if (afloat && boat !== this.steered) this.takeDown(boat);
      return;
    }
    if (!afloat && !this.#coming.has(boat)) void this.#putUp(boat);
    if (boat !== this.steered && afloat?.isInSight !== false) this.float(boat, seconds);
    if (afloat && away < MOVES_WITHIN)
      afloat.move(this.wind, boat === this.steered, this.level.has(boat), seconds);
    // Nobody falls through the planks because a ship gets under way beneath them.
    const bears = Math.abs(boat.motion.speed) < 0.05 || this.underfoot() === boat;
    afloat?.solidify(boat !== this.steered && bears && away < AT_HAND, this.at(boat));
  }

  /** Shows what stands on a deck; a piece in somebody's hands does not. */
  furnish(boat: Boat, pieces: readonly PlacedPiece[]): void {
    void this.#afloat.get(boat)?.furnish(pieces);
  }

  /** Makes her deck one that can be stood on, at once: somebody comes aboard. */
  solidify(boat: Boat): void {
    this.#afloat.get(boat)?.solidify(true, this.at(boat));
  }

  /** The same for a deck that is fought on. */
  makeFast(boat: Boat): void {
    boat.motion.speed = 0;
    boat.motion.turning = 0;
    this.level.add(boat);
    this.solidify(boat);
  }

  /** Lets the sea lift a boat; what stands on her deck keeps her a little steadier. */
  float(boat: Boat, seconds: number): void {
    if (this.level.has(boat) || boat === this.arranged) return;
    const { air } = this.world.sky.environment;
    const { waveSeconds, look } = this.world.renderer;
    const stirs = look.stirs && boat.within === '';
    rideWaves(boat, { depth: this.depthUnder(boat), wind: air.wind, stirs, time: waveSeconds }, seconds);
  }

  /** Metres of water where she lies. */
  depthUnder(boat: Boat): number {
    const at = this.at(boat);
    const ground = this.waters.bed(at[0], at[2]);
    return Number.isFinite(ground) ? this.#level - ground : MAP_PIXEL_METRES;
  }

  #draw(): void {
    const { world } = this;
    const { rooms } = this.waters;
    const { body } = world;
    for (const [boat, afloat] of this.#afloat) {
      if (boat.within !== rooms) continue;
      const at = this.at(boat);
      if (boat === this.steered) {
        // The eye lies between two steps of the body: so does what it stands on.
        at[0] += body.eye[0] - body.pos[0];
        at[2] += body.eye[2] - body.pos[2];
      }
      // Whoever walks on her has level planks under their feet.
      const still = afloat.isUnder(body.groundKey);
      const rolls = Math.sin(world.renderer.waveSeconds * 1.1 + boat.uid * 2) * 0.012;
      const lists = listOf(boat.hull, boat.condition).roll;
      afloat.draw(at, still ? 0 : boat.pitch, still ? 0 : boat.motion.heel + rolls + lists);
    }
  }

  // --- Saves

  /** The player's boats come out of a save. */
  load(boats: readonly Boat[]): void {
    this.#takeAllDown();
    this.#coming.clear();
    this.steered = null;
    this.level.clear();
    this.boats.splice(0, Infinity, ...boats);
  }

  end(): void {
    this.#takeAllDown();
    this.bursts.clear();
    for (const undo of this.#undo) undo();
  }
}
