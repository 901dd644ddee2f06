/** The player's boats: where each lies, whether there is water under her, and how the sea lifts her. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { isRecord } from '../../core/loose';
import { lengthOf } from '../../core/maths/scalar';
import type { Json, SaveSection } from '../../core/saveSection';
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
import { swellAt } from '../../land/water/swell';
import { type Wind, windAt } from '../../land/weather/wind';
import { listOf } from '../../life/sea/condition';
import { deckPlaces } from '../../life/sea/deck';
import { lieStill } from '../../life/sea/handling';
import { HULLS, type Hull } from '../../life/sea/hulls';
import type { PlacedPiece } from '../../rules/property/furnishings';
import { Bursts, EFFECT } from '../../scenes/foes/bursts';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';
import { Afloat, BOAT_KEY } from './afloat';
import { type Berth, type Boat, launch, type Manners } from './boat';
import { BOAT_MOMENTS, readBoat, writeBoat } from './savedBoat';
import { Waters } from './waters';

/** Metres within which a boat is there at all, and within which one can walk on her. */
const SEEN = 900;
const AT_HAND = 70;
/** Metres within which rigging is seen to move, and the speed from which a bow throws spray. */
const [MOVES_WITHIN, SPRAYS_FROM] = [350, 4];
/** Heights over the water at which something may be in the way: a post, another hull, the planks of a pier. */
const OBSTACLES = [0.45, 1.45] as const;
/** Metres around a boat that lies in a harbour, and the speed of one that does not. */
const [BERTH, PASSES] = [18, 3];
/** Water that she wants below her keel. */
const UNDER_KEEL = 0.12;

export const hullName = ({ name }: Hull): string => t(`sea.hull.${name.replaceAll(' ', '')}`);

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
  /** The player uses a boat that lies there. */
  board: (boat: Boat) => void = () => {};
  readonly #afloat = new Map<Boat, Afloat>();
  readonly #coming = new Set<Boat>();
  /** Those of which the data folder has no picture. */
  readonly #missing = new Set<Boat>();
  readonly #at: MutableVec3 = [0, 0, 0];
  readonly #from: MutableVec3 = [0, 0, 0];
  readonly #along: MutableVec3 = [0, 0, 0];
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
    ];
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

  /** The reverse: a point of the scene in metres of the boat. */
  pointOn(boat: Boat, point: Vec3): Vec3 {
    const at = this.at(boat);
    const [x, y, z] = [point[0] - at[0], point[1] - at[1], point[2] - at[2]];
    const [sin, cos] = [Math.sin(boat.motion.yaw), Math.cos(boat.motion.yaw)];
    return [x * cos - z * sin, y, x * sin + z * cos];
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

  /** The nearest water around a point of the land, or the player, where a hull can lie; null where there is none. */
  berth(hull: Hull, reach: number, step = 1.5, around = this.placeBeside(0, 0)): Berth | null {
    for (let away = hull.beam + 1; away < reach; away += step) {
      const turns = Math.ceil((away * 2.4) / step) + 6;
      for (let turn = 0; turn < turns; turn++) {
        const angle = (turn / turns) * Math.PI * 2;
        const [x, z] = [around[0] + Math.sin(angle) * away, around[1] + Math.cos(angle) * away];
        const corner = this.waters.corner();
        if (!this.waters.isOpen(corner[0] + x, corner[2] + z)) continue;
        for (const yaw of [angle, angle + Math.PI / 2]) {
          if (this.obstacle(hull, x, z, yaw) === null && !this.berthTaken(x, z)) return { x, z, yaw };
        }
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

  add(hull: Hull, place: Berth, due: number | null): Boat {
    const boat = launch(this.freeUid(1), hull, place);
    boat.within = this.waters.rooms;
    boat.due = due;
    this.boats.push(boat);
    return boat;
  }

  /** The first number from there on that no boat has. */
  freeUid(from: number): number {
    const taken = new Set([...this.boats, ...this.#strangers.keys()].map(({ uid }) => uid));
    let uid = from;
    while (taken.has(uid)) uid++;
    return uid;
  }

  /** Sends a ship to a harbour that may be far away. */
  sendTo(hull: Hull, { x, y }: MapPixel): Boat {
    const corner = mapPixelOrigin(x, y);
    const half = MAP_PIXEL_METRES / 2;
    const place = { x: metresFromUnits(corner.x) + half, z: metresFromUnits(corner.z) + half, yaw: 0 };
    const boat = this.add(hull, place, null);
    boat.expected = true;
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
    this.#strangers.set(boat, { name, use: () => {} });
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
      name: () => t(boat.due === null ? 'sea.yours' : 'sea.hired', { boat: hullName(boat.hull) }),
      use: () => this.board(boat),
    };
    // She may change hands while one looks at her.
    const manners: Manners = {
      name: () => (this.#strangers.get(boat) ?? own).name(),
      use: () => (this.#strangers.get(boat) ?? own).use(),
    };
    const afloat = await Afloat.putUp(
      stage,
      boat,
      () => this.at(boat),
      manners,
      (at, size) => this.bursts.show(EFFECT.splash, at, size),
    );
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
      this.#keep(boat, seconds);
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
    if (boat !== this.steered) this.float(boat, seconds);
    if (afloat && away < MOVES_WITHIN) {
      afloat.move(this.wind, boat === this.steered, this.level.has(boat), seconds);
      this.#spray(boat, seconds);
    }
    const lies = boat !== this.steered && Math.abs(boat.motion.speed) < 0.05;
    afloat?.solidify(lies && away < AT_HAND, this.at(boat));
  }

  /** Whatever goes fast throws water up at its bow. */
  #spray(boat: Boat, seconds: number): void {
    const { speed } = boat.motion;
    if (speed < SPRAYS_FROM || Math.random() > seconds * speed * 0.3) return;
    const at = this.pointOf(boat, [0, 0.2, boat.hull.length * 0.48], [0, 0, 0]);
    this.bursts.show(EFFECT.splash, at, Math.min(3, speed * 0.2));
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
    const { x, z, hull, motion } = boat;
    const { sunk } = listOf(hull, boat.condition);
    if (boat.condition.hull > 0) boat.sunk += (sunk - boat.sunk) * Math.min(1, seconds);
    const time = this.world.renderer.waveSeconds;
    const reach = hull.length * 0.35;
    const [sin, cos] = [Math.sin(motion.yaw) * reach, Math.cos(motion.yaw) * reach];
    const depth = this.depthUnder(boat);
    // On flat water she lies still.
    const stirs = Number(this.world.renderer.look.stirs && boat.within === '');
    const bow = stirs * swellAt(x + sin, z + cos, depth, air.wind, time);
    const stern = stirs * swellAt(x - sin, z - cos, depth, air.wind, time);
    const share = 1 - Math.exp(-6 * seconds);
    boat.heave += ((bow + stern) / 2 - boat.heave) * share;
    // Short waves that are too small to be drawn make her nod.
    const nods = Math.sin(time * 1.7 + boat.uid) * (0.006 + air.wind * 0.0022) * Math.min(1, 9 / hull.length);
    boat.pitch += (Math.atan2(bow - stern, reach * 2) + nods - boat.pitch) * share;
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

  get section(): SaveSection {
    return {
      key: 'boats',
      moments: { minutes: BOAT_MOMENTS },
      write: () => ({ boats: this.boats.map(writeBoat) }),
      load: (raw) => this.#load(raw),
    };
  }

  #load(raw: Json | undefined): void {
    this.#takeAllDown();
    this.#coming.clear();
    this.steered = null;
    this.boats.length = 0;
    const saved = isRecord(raw) && Array.isArray(raw['boats']) ? (raw['boats'] as readonly Json[]) : [];
    for (const record of saved) {
      const boat = readBoat(record);
      if (boat && !this.boats.some(({ uid }) => uid === boat.uid)) this.boats.push(boat);
    }
  }

  end(): void {
    this.#takeAllDown();
    this.bursts.clear();
    for (const undo of this.#undo) undo();
  }
}
