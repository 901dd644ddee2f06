/** The player's boats: where each lies, whether there is water under her, and how the sea lifts her. */

import type { Json, SaveSection } from '../../core/saveSection';
import { isRecord } from '../../core/saveSection';
import {
  MAP_PIXEL_METRES,
  type MapPixel,
  type MutableVec3,
  mapPixelAt,
  unitsFromMetres,
  type Vec3,
  WORLD_HEIGHT,
  WORLD_WIDTH,
} from '../../core/units';
import { swellAt } from '../../land/water/swell';
import { type Wind, windAt } from '../../land/weather/wind';
import { atRest, lieStill, type Motion } from '../../life/sea/handling';
import { HULLS, type Hull } from '../../life/sea/hulls';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';
import { Afloat } from './afloat';

export interface Boat {
  readonly uid: number;
  readonly hull: Hull;
  /** Metres of the world, eastwards and northwards. */
  x: number;
  z: number;
  readonly motion: Motion;
  /** The lantern at the helm burns. */
  lit: boolean;
  /** The minute at which a hired boat goes back; null for one's own. */
  due: number | null;
  /** Sold by a bank, in whose books she stands. */
  readonly banked: boolean;
  /** Sailors aboard, and the hands whom the player took on with them. */
  crew: number;
  hands: number;
  /** Metres that the sea lifts her over its level, and how she lies on it. */
  heave: number;
  pitch: number;
}

/** Where a boat can lie: metres of the world, and her heading. */
export interface Berth {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** What a boat says of herself, and does when she is used. */
export interface Manners {
  name(): string;
  use(): void;
}

/** Metres within which a boat is there at all, and within which one can walk on her. */
const SEEN = 900;
const AT_HAND = 70;
/** Heights over the water at which something may be in the way: a post, another hull, the planks of a pier. */
const OBSTACLES = [0.45, 1.45] as const;
/** Water that she wants below her keel. */
const UNDER_KEEL = 0.12;

export const hullName = ({ name }: Hull): string => t(`sea.hull.${name.replaceAll(' ', '')}`);

export class Fleet {
  readonly boats: Boat[] = [];
  /** Those of others, who are met at sea and move by themselves. */
  readonly #strangers = new Map<Boat, Manners>();
  readonly wind: Wind = { yaw: 0, speed: 0 };
  /** Whoever steers a boat moves her; she is no solid thing meanwhile. */
  steered: Boat | null = null;
  /** The player uses a boat that lies there. */
  board: (boat: Boat) => void = () => {};
  readonly #afloat = new Map<Boat, Afloat>();
  readonly #coming = new Set<Boat>();
  /** Those of which the data folder has no picture. */
  readonly #missing = new Set<Boat>();
  /** Scene position of the world's south-western corner. */
  readonly #base: MutableVec3 = [0, 0, 0];
  readonly #at: MutableVec3 = [0, 0, 0];
  readonly #from: MutableVec3 = [0, 0, 0];
  readonly #along: MutableVec3 = [0, 0, 0];
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.drawing.on(() => this.#draw()),
      world.departing.on(() => this.#takeAllDown()),
    ];
  }

  // --- Where things are

  /** Scene position of a boat's middle on the water as it now is; the answer is used again at the next call. */
  at(boat: Boat): MutableVec3 {
    this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#base);
    this.#at[0] = this.#base[0] + boat.x;
    this.#at[1] = this.world.seaLevel() + boat.heave;
    this.#at[2] = this.#base[2] + boat.z;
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

  pixelOf({ x, z }: Boat): MapPixel {
    return mapPixelAt(unitsFromMetres(x), unitsFromMetres(z));
  }

  distanceTo(boat: Boat): number {
    const at = this.at(boat);
    const [x, , z] = this.world.body.pos;
    return Math.hypot(at[0] - x, at[2] - z);
  }

  /** World metres of a point so far east and north of the player. */
  placeBeside(east: number, north: number): readonly [x: number, z: number] {
    const base = this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#base);
    const [x, , z] = this.world.body.pos;
    return [x + east - base[0], z + north - base[2]];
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
    const sea = world.seaLevel();
    const base = world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#base);
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const half = length / 2;
    const [mx, mz] = [base[0] + x, base[2] + z];
    for (let point = 0; point < 5; point++) {
      const along = point === 0 ? half : point === 1 ? -half : 0;
      const aside = point === 2 ? beam : point === 3 ? -beam : 0;
      const ground = collider.groundHeight(mx + sin * along + cos * aside, mz + cos * along - sin * aside);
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

  /** The nearest water around the player where a hull can lie; null where there is none. */
  berth(hull: Hull, reach: number, step = 1.5): Berth | null {
    for (let away = hull.beam + 1; away < reach; away += step) {
      const turns = Math.ceil((away * 2.4) / step) + 6;
      for (let turn = 0; turn < turns; turn++) {
        const angle = (turn / turns) * Math.PI * 2;
        const [x, z] = this.placeBeside(Math.sin(angle) * away, Math.cos(angle) * away);
        for (const yaw of [angle, angle + Math.PI / 2]) {
          if (this.obstacle(hull, x, z, yaw) === null) return { x, z, yaw };
        }
      }
    }
    return null;
  }

  // --- Coming and going

  add(hull: Hull, place: Berth, due: number | null, banked = false): Boat {
    const uid = 1 + this.boats.reduce((most, boat) => Math.max(most, boat.uid), 0);
    const { x, z, yaw } = place;
    const boat: Boat = {
      uid,
      hull,
      x,
      z,
      motion: atRest(yaw),
      lit: false,
      due,
      banked,
      crew: 0,
      hands: 0,
      heave: 0,
      pitch: 0,
    };
    this.boats.push(boat);
    return boat;
  }

  remove(boat: Boat): void {
    this.#takeDown(boat);
    const at = this.boats.indexOf(boat);
    if (at >= 0) this.boats.splice(at, 1);
  }

  /** Lets a stranger's boat come into sight; whoever sends her moves her. */
  meet(boat: Boat, manners: Manners): void {
    this.#strangers.set(boat, manners);
  }

  forget(boat: Boat): void {
    this.#takeDown(boat);
    this.#strangers.delete(boat);
  }

  /** Whether she can be seen and touched. */
  isUp(boat: Boat): boolean {
    return this.#afloat.has(boat);
  }

  /** She will never be seen: the data folder has no picture of her. */
  isMissing(boat: Boat): boolean {
    return this.#missing.has(boat);
  }

  /** The boat under the player's feet. */
  underfoot(): Boat | null {
    const { groundKey } = this.world.body;
    for (const [boat, { key }] of this.#afloat) if (key === groundKey) return boat;
    return null;
  }

  #takeDown(boat: Boat): void {
    this.#afloat.get(boat)?.takeDown();
    this.#afloat.delete(boat);
  }

  #takeAllDown(): void {
    for (const boat of [...this.#afloat.keys()]) this.#takeDown(boat);
  }

  async #putUp(boat: Boat): Promise<void> {
    const { stage } = this.world.controller.scene;
    this.#coming.add(boat);
    const manners = this.#strangers.get(boat) ?? {
      name: () => t(boat.due === null ? 'sea.yours' : 'sea.hired', { boat: hullName(boat.hull) }),
      use: () => this.board(boat),
    };
    const afloat = await Afloat.putUp(stage, boat, () => this.at(boat), manners);
    if (!afloat) {
      this.#missing.add(boat);
      console.warn(`[sea] the data folder has no picture of a ${boat.hull.name}; she stays unseen`);
      return;
    }
    this.#coming.delete(boat);
    const isWanted = this.boats.includes(boat) || this.#strangers.has(boat);
    if (!isWanted || this.world.controller.mode !== 'exterior') afloat.takeDown();
    else this.#afloat.set(boat, afloat);
  }

  // --- Time

  #pass(seconds: number): void {
    const { world, wind } = this;
    if (world.controller.mode !== 'exterior') return;
    const { minutes, air } = world.sky.environment;
    windAt(minutes, air.wind, world.renderer.waveSeconds, wind);
    for (const boat of this.boats) {
      if (boat !== this.steered) lieStill(boat.motion, seconds);
      this.#keep(boat, seconds);
    }
    for (const boat of this.#strangers.keys()) this.#keep(boat, seconds);
  }

  /** Has a boat stand while one is near, and be solid while she lies still. */
  #keep(boat: Boat, seconds: number): void {
    const away = this.distanceTo(boat);
    const afloat = this.#afloat.get(boat);
    if (away > SEEN) {
      if (afloat && boat !== this.steered) this.#takeDown(boat);
      return;
    }
    if (!afloat && !this.#coming.has(boat)) void this.#putUp(boat);
    if (boat !== this.steered) this.float(boat, seconds);
    const lies = boat !== this.steered && Math.abs(boat.motion.speed) < 0.05;
    afloat?.solidify(lies && away < AT_HAND, this.at(boat));
  }

  /** Lets the sea lift a boat; what stands on her deck keeps her a little steadier. */
  float(boat: Boat, seconds: number): void {
    const { air } = this.world.sky.environment;
    const { x, z, hull, motion } = boat;
    const time = this.world.renderer.waveSeconds;
    const reach = hull.length * 0.35;
    const [sin, cos] = [Math.sin(motion.yaw) * reach, Math.cos(motion.yaw) * reach];
    const depth = this.#depthAt(boat);
    const bow = swellAt(x + sin, z + cos, depth, air.wind, time);
    const stern = swellAt(x - sin, z - cos, depth, air.wind, time);
    const share = 1 - Math.exp(-6 * seconds);
    boat.heave += ((bow + stern) / 2 - boat.heave) * share;
    // Short waves that are too small to be drawn make her nod.
    const nods = Math.sin(time * 1.7 + boat.uid) * (0.006 + air.wind * 0.0022) * Math.min(1, 9 / hull.length);
    boat.pitch += (Math.atan2(bow - stern, reach * 2) + nods - boat.pitch) * share;
  }

  #depthAt(boat: Boat): number {
    const at = this.at(boat);
    const ground = this.world.controller.scene.stage.collider.groundHeight(at[0], at[2]);
    return Number.isFinite(ground) ? this.world.seaLevel() - ground : MAP_PIXEL_METRES;
  }

  #draw(): void {
    const { world } = this;
    if (world.controller.mode !== 'exterior') return;
    const { body } = world;
    for (const [boat, afloat] of this.#afloat) {
      const at = this.at(boat);
      if (boat === this.steered) {
        // The eye lies between two steps of the body: so does what it stands on.
        at[0] += body.eye[0] - body.pos[0];
        at[2] += body.eye[2] - body.pos[2];
      }
      // Whoever walks on her has level planks under their feet.
      const still = body.groundKey === afloat.key;
      const rolls = Math.sin(world.renderer.waveSeconds * 1.1 + boat.uid * 2) * 0.012;
      afloat.draw(at, still ? 0 : boat.pitch, still ? 0 : boat.motion.heel + rolls);
    }
  }

  // --- Saves

  get section(): SaveSection {
    return {
      key: 'boats',
      timeStamps: ['boats.*.due'],
      write: () => ({
        boats: this.boats.map(({ uid, hull, x, z, motion, lit, due, banked, crew, hands }) => ({
          uid,
          hull: HULLS.indexOf(hull),
          x,
          z,
          yaw: motion.yaw,
          lit,
          due,
          banked,
          crew,
          hands,
        })),
      }),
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
    for (const undo of this.#undo) undo();
  }
}

/** Null for what is no boat, or lies off the map. */
export function readBoat(raw: Json): Boat | null {
  if (!isRecord(raw)) return null;
  const { uid, hull, x, z, yaw, lit, due, banked, crew, hands } = raw;
  const kind = typeof hull === 'number' ? HULLS[hull] : undefined;
  const isWithin = (value: Json | undefined, pixels: number): value is number =>
    typeof value === 'number' && value >= 0 && value <= pixels * MAP_PIXEL_METRES;
  if (!kind || typeof uid !== 'number' || !Number.isSafeInteger(uid) || uid < 1) return null;
  if (!isWithin(x, WORLD_WIDTH) || !isWithin(z, WORLD_HEIGHT)) return null;
  return {
    uid,
    hull: kind,
    x,
    z,
    motion: atRest(typeof yaw === 'number' && Number.isFinite(yaw) ? yaw : 0),
    lit: lit === true,
    due: typeof due === 'number' && Number.isFinite(due) ? due : null,
    banked: banked === true,
    crew: countOf(crew, kind.crew),
    hands: countOf(hands, kind.crew),
    heave: 0,
    pitch: 0,
  };
}

const countOf = (raw: Json | undefined, most: number): number =>
  typeof raw === 'number' && Number.isInteger(raw) ? Math.min(most, Math.max(0, raw)) : 0;
