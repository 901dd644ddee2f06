/** A wilderness site, such as a camp, ruin or shrine: builds its layout in steps. */

import flatSource from '../../../data/tables/wilderness.csv?raw';
import type { CpuMesh } from '../../assets/records';
import { GROUND } from '../../core/codes/ground';
import { ANIMALS_ARCHIVE, DECOR_ARCHIVE, LIGHTS_ARCHIVE, LOOT_ARCHIVE } from '../../core/codes/textures';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { Steps } from '../../core/steps';
import { list, oneOf, readTable, text, whole } from '../../core/table';
import { type MutableVec3, TILE_METRES, type Vec3 } from '../../core/units';
import { wildernessLayout } from '../../land/wilderness/catalogue';
import type { LayoutObject } from '../../land/wilderness/layout';
import { groundIn, type StandingSite } from '../../land/wilderness/press';
import { isBoulder, ROCK_SIZES, type RockEgg, rockEgg, topOf } from '../../land/wilderness/rocks';
import { WALKABLE } from '../../player/bodySizes';
import type { FlatPlacement, Light, PlacedMesh, Standing } from '../../render/types';
import { stationShown } from '../../rules/crafts/stations';
import { CHEST_RECORD } from '../foes/itemPiles';
import { ladderThing } from '../ladders';
import type { Stage } from '../stage';
import { boxAround, hangsFree, hoverHeight, LOW_ROCK_M, type ModelBox, settledHeight } from './hanging';

/** The meaning of each flat in the layouts, by name. */
export const WILD_FLATS = new Map(
  readTable('wilderness', flatSource, {
    flat: text,
    kind: oneOf(['foe', 'loot', 'light', 'decor', 'plant', 'animal', 'none']),
    record: whole,
    who: list(text),
  }).map((row) => [row.flat, row]),
);
type FlatRow = NonNullable<ReturnType<typeof WILD_FLATS.get>>;

const ARCHIVES = {
  loot: LOOT_ARCHIVE,
  light: LIGHTS_ARCHIVE,
  decor: DECOR_ARCHIVE,
  animal: ANIMALS_ARCHIVE,
} as const;

/** The light of all lamps and fires in the layouts. */
const GLOW = { colour: [1, 0.58, 0.28], radius: 10, height: 0.9 } as const;
/** Maximum size in metres of an object that is removed if it hangs in the air. */
const SMALL_OBJECT_M = 1.7;
/** An object's position can be this many metres below the surface that it belongs on. */
const MAX_SUNKEN_M = 0.9;
/** Offset in metres with which a raycast continues behind a surface. */
const SKIN_M = 0.01;
/**
 * Spots that are tried for a foe, the farthest of them 3 metres away, and how far below the first one they can be, so
 * that guards stay on their towers.
 */
const ROOM_TRIES = 60;
const MAX_DROP_M = 1.6;
/** Spheres that a standing foe takes up: metres above the feet, and radius. */
const BODY = [
  [0.8, 0.45],
  [1.75, 0.35],
] as const;
/** Metres around a spot in which there must be ground to stand on, and how much lower it can be. */
const FIRM_M = 0.9;
const MAX_STEP_DOWN_M = 1.2;
const SIDES = Array.from({ length: 8 }, (_, side) => (side * Math.PI) / 4);
/** The model of a ladder's pieces, which stand on each other, and half its height in metres. */
const LADDER = { model: 41409, half: 1.55 } as const;
/** The first spot that is far enough from its rungs. */
const BESIDE_LADDER = 3;
/** The flat of a campfire, and the first spot that is far enough from a guard for one. */
const CAMPFIRE = '210.1';
const BESIDE_GUARD = 20;
/** Flats of two people and a chest, and the first spots beside the light of a den for each. */
const IN_DENS = [
  ['199.16', 8],
  ['199.16', 25],
  ['216.1', 45],
] as const;
/** Metres above the ground that everybody can reach without a ladder. */
const MAX_CLIMB_M = 2.5;
/** Metres above a spot in which the upper side of a solid object is searched. */
const THICKEST_M = 20;

/** Metres south of a site at which travellers arrive: its people do not see them yet. */
const ARRIVAL_M = 50;

/** Prefix of the keys of all sites, and of the foes that live there. */
export const WILD_KEY = 'wild:';

/** A position for a foe or a container. */
export interface WildPost {
  readonly kind: 'foe' | 'loot';
  readonly record: number;
  readonly who: readonly string[];
  /** In the site's coordinates. */
  readonly position: Vec3;
}

/** Texture archives of plants and ground around a site in this season. */
export interface Country {
  readonly plants: number;
  readonly ground: number;
}

export class WildStage implements PositionHolder {
  readonly origin: MutableVec3;
  readonly posts: WildPost[] = [];
  /** In the site's coordinates. */
  readonly fires: Vec3[] = [];
  isWhole = false;
  readonly #standing: Standing[] = [];
  #flats: readonly FlatPlacement[] = [];
  #shownFlats: Standing | null = null;
  #plants: number;
  readonly #lights: Light[] = [];
  #removeLadder: (() => void) | null = null;

  constructor(
    private readonly stage: Stage,
    readonly key: string,
    readonly site: StandingSite,
    private readonly country: Country,
    /** Scene position of the layout's corner. */
    corner: Vec3,
    /** Height of the ground in the site's coordinates. */
    private readonly groundAt: (x: number, z: number) => number,
  ) {
    this.origin = [...corner];
    this.#plants = country.plants;
  }

  async prepare(): Promise<void> {
    const { art } = this.stage;
    const wanted = new Set<number>([this.country.plants, this.country.ground, ...Object.values(ARCHIVES)]);
    for (const { modelId } of this.#objects()) {
      if (modelId === undefined) continue;
      for (const { textureArchive } of art.data.mesh(modelId).subMeshes) wanted.add(textureArchive);
    }
    await art.showArchives(wanted);
  }

  /** Objects of the layout without those that are part of the terrain or were never placed. */
  #objects(): LayoutObject[] {
    const { layoutName } = this.site;
    const { objects } = wildernessLayout(layoutName);
    const eggs = objects.map(rockEgg);
    return objects.filter((object, index) => {
      if (object.rotW === 0 && object.rotX === 0 && object.rotY === 0 && object.rotZ === 0) return false;
      const egg = eggs[index];
      if (egg) return isBoulder(layoutName, egg) && this.#rests(egg, eggs);
      // Removes duplicates.
      return objects.findIndex((other) => isSamePlace(other, object)) === index;
    });
  }

  /** Whether a rock lies on the ground, or deep enough in another rock that it does not seem to hang from its side. */
  #rests(rock: RockEgg, all: readonly (RockEgg | null | undefined)[]): boolean {
    if (this.site.drapes || rock.y - rock.tall < LOW_ROCK_M) return true;
    return all.some(
      (other) =>
        other && other !== rock && other.y - other.tall < LOW_ROCK_M && topOf(other, rock.x, rock.z) > rock.y,
    );
  }

  *putUp(): Generator<void> {
    const { art, collider } = this.stage;
    const objects = this.#objects();
    const models: { mesh: CpuMesh; matrix: Float32Array; object: LayoutObject; box: ModelBox }[] = [];
    for (const object of objects) {
      if (object.modelId === undefined) continue;
      const mesh = art.data.mesh(object.modelId);
      if (mesh.indices.length === 0) continue;
      const matrix = this.#matrixOf(object);
      models.push({ object, mesh, matrix, box: boxAround(mesh.positions, matrix) });
      yield;
    }
    const built = models.filter(({ object }) => !rockEgg(object)).map(({ box }) => box);
    const statics: PlacedMesh[] = [];
    // From the bottom upwards, so that an object finds the one below it.
    for (const { object, mesh, matrix, box } of models.sort((a, b) => a.object.posY - b.object.posY)) {
      if (this.#hangs(object, mesh)) continue;
      if (built.includes(box)) {
        const surface = this.#landOrSeaAt(object);
        if (hangsFree(box, surface, built)) continue;
        matrix[13]! -= hoverHeight(box, surface, built);
      }
      statics.push({ mesh: withEvenTexture(mesh, object), matrix });
      collider.addMesh(this.key, mesh.positions, mesh.indices, matrix, this.origin);
      yield;
    }
    if (statics.length > 0) {
      const options = { grounded: !this.site.drapes, swaps: this.#stones(objects) };
      this.#standing.push(yield* art.renderer.createStatics(statics, () => this.origin, options));
    }
    this.#addLadder(objects.filter(({ modelId }) => modelId === LADDER.model));
    const flats: FlatPlacement[] = [];
    for (const { name, posX, posY, posZ, scaleX, type } of objects) {
      const row = type === 1 ? WILD_FLATS.get(name) : undefined;
      if (!row || row.kind === 'none') continue;
      const surface: Vec3 = [posX, this.#surfaceUnder(posX, posY, posZ), posZ];
      // The deck below it is missing, and there is only water.
      if (surface[1] + this.site.position[1] < 0) continue;
      const isPost = row.kind === 'foe' || row.kind === 'loot';
      this.#putFlat(row, isPost ? this.#inReach(surface) : surface, scaleX, flats);
      yield;
    }
    this.#lightWatchFire(flats);
    this.#fillDen(flats);
    this.#flats = flats;
    yield* this.#showFlats();
    this.isWhole = true;
  }

  *#showFlats(): Steps<void> {
    if (this.#flats.length === 0) return;
    const shown = yield* this.stage.art.renderer.createFlats(this.#flats, () => this.origin);
    this.#shownFlats?.release();
    this.#shownFlats = shown;
  }

  /** Bushes, rocks and trees, in the site's coordinates. */
  get plants(): readonly FlatPlacement[] {
    return this.#flats.filter(({ archive }) => archive === this.#plants);
  }

  /** Shows the plants of another season. Their textures must be loaded. */
  *replant(plants: number): Steps<void> {
    if (plants === this.#plants) return;
    this.#flats = this.#flats.map((flat) =>
      flat.archive === this.#plants ? { ...flat, archive: plants } : flat,
    );
    this.#plants = plants;
    yield* this.#showFlats();
  }

  /** Rocks get the local stone texture. */
  #stones(objects: readonly LayoutObject[]): ReadonlyMap<string, string> {
    const stone = `${this.country.ground}_${GROUND.Stone}`;
    const swaps = new Map<string, string>();
    for (const { modelId = -1 } of objects) {
      if (!(modelId in ROCK_SIZES)) continue;
      for (const { textureArchive, textureRecord } of this.stage.art.data.mesh(modelId).subMeshes) {
        swaps.set(`${textureArchive}_${textureRecord}`, stone);
      }
    }
    return swaps;
  }

  /** Whether a small object hangs in the air, because the deck or shelf below it is missing. */
  #hangs({ posX, posY, posZ, scaleX, scaleY, scaleZ }: LayoutObject, { positions }: CpuMesh): boolean {
    const size = Math.max(...positions.map(Math.abs)) * Math.max(Math.abs(scaleX), scaleY, scaleZ);
    if (this.site.drapes || size > SMALL_OBJECT_M || posY - this.groundAt(posX, posZ) < size + 1)
      return false;
    const below = this.stage.collider.raycast(this.toScene([posX, posY, posZ]), [0, -1, 0], size + 1);
    return !Number.isFinite(below);
  }

  #putFlat({ kind, record, who }: FlatRow, position: Vec3, scale: number, flats: FlatPlacement[]): void {
    if (kind === 'foe') this.posts.push({ kind, record, who, position: this.roomNear(position) ?? position });
    if (kind === 'loot') this.posts.push({ kind, record, who, position });
    // Other loot is shown by its pile, which ends once it is empty.
    if (kind === 'foe' || kind === 'none' || (kind === 'loot' && record !== CHEST_RECORD)) return;
    const archive = kind === 'plant' ? this.#plants : ARCHIVES[kind];
    flats.push({ archive, record, position, scale, sways: kind === 'plant' });
    if (kind !== 'light') return;
    if (stationShown(archive, record)) this.fires.push(position);
    const [x, y, z] = this.toScene(position);
    const { renderer } = this.stage.art;
    this.#lights.push(renderer.createLight([x, y + GLOW.height, z], GLOW.colour, GLOW.radius, true));
  }

  /** Bandits without a fire in their layout have one beside the first guard. Smoke rises from it. */
  #lightWatchFire(flats: FlatPlacement[]): void {
    const guard = this.posts.find(({ kind }) => kind === 'foe');
    if (this.fires.length > 0 || !guard || !this.site.layoutName.includes('_Bandit')) return;
    const spot = this.roomNear(guard.position, BESIDE_GUARD);
    if (spot) this.#putFlat(WILD_FLATS.get(CAMPFIRE)!, spot, 1, flats);
  }

  /** The layout of dens has beds and a light, but no place for people and their chest. They are beside the light. */
  #fillDen(flats: FlatPlacement[]): void {
    const light = flats.find(({ archive }) => archive === LIGHTS_ARCHIVE);
    if (!light || !this.site.layoutName.includes('_Cave_')) return;
    for (const [name, first] of IN_DENS) {
      const spot = this.roomNear(light.position, first);
      if (spot) this.#putFlat(WILD_FLATS.get(name)!, spot, 1, flats);
    }
  }

  /** Height of the surface below a position. The layouts give an object's centre, which is not exact. */
  #surfaceUnder(x: number, y: number, z: number): number {
    const ground = this.groundAt(x, z);
    let from = Math.max(y, ground) + MAX_SUNKEN_M;
    while (from > ground) {
      const hit = this.stage.collider.raycastHit(this.toScene([x, from, z]), [0, -1, 0], from - ground);
      from -= hit.dist;
      if (!hit.back) break;
      // A back face: the ray began inside a solid, such as a shelf. Continue below it.
      from -= SKIN_M;
    }
    return Math.max(ground, from);
  }

  /** Moves what the player could not reach to the ground below. */
  #inReach(position: Vec3): Vec3 {
    const [x, y, z] = position;
    const ground = this.groundAt(x, z);
    if (this.#removeLadder || y - ground < MAX_CLIMB_M) return position;
    return this.roomNear([x, ground, z]) ?? position;
  }

  /**
   * The nearest position where somebody can stand, in the site's coordinates: in the wall of a tent a foe could never
   * move. `first` leaves out the nearest ones.
   */
  roomNear(wanted: Vec3, first = 0): Vec3 | null {
    const { collider } = this.stage;
    const from = wanted[1] + MAX_SUNKEN_M;
    for (let step = first; step < ROOM_TRIES; step++) {
      const away = Math.sqrt(step) * 0.4;
      const [x, z] = [wanted[0] + Math.sin(step * 2.4) * away, wanted[2] + Math.cos(step * 2.4) * away];
      const ground = this.groundAt(x, z);
      const { dist, normal } = collider.raycastHit(this.toScene([x, from, z]), [0, -1, 0], from - ground);
      const isOnGround = !Number.isFinite(dist);
      const y = isOnGround ? ground : from - dist;
      if (y < wanted[1] - MAX_DROP_M || (!isOnGround && Math.abs(normal[1]) < WALKABLE)) continue;
      const isFree = BODY.every(
        ([high, radius]) => collider.sphereOverlaps(this.toScene([x, y + high, z]), radius).length === 0,
      );
      if (!isFree) continue;
      // In the middle of a thick wall, the body touches no side.
      const above = collider.raycastHit(this.toScene([x, y + BODY[0][0], z]), [0, 1, 0], THICKEST_M);
      if (!above.back && this.#isFirm([x, y, z])) return [x, y, z];
    }
    return null;
  }

  /** False at the edge of a tower: a small push would be deadly there. */
  #isFirm([x, y, z]: Vec3): boolean {
    return SIDES.every((side) => {
      const [east, north] = [x + Math.sin(side) * FIRM_M, z + Math.cos(side) * FIRM_M];
      if (this.groundAt(east, north) > y - MAX_STEP_DOWN_M) return true;
      const over = this.toScene([east, y + BODY[0][0], north]);
      return this.stage.collider.raycast(over, [0, -1, 0], BODY[0][0] + MAX_STEP_DOWN_M) < Infinity;
    });
  }

  #addLadder(pieces: readonly LayoutObject[]): void {
    const [piece] = pieces;
    if (!piece) return;
    const { posX: x, posZ: z } = piece;
    const heights = pieces.map(({ posY }) => posY);
    const low = this.groundAt(x, z);
    const high = Math.max(...heights) + LADDER.half;
    const top = this.roomNear([x, high, z], BESIDE_LADDER);
    const foot = top && this.roomNear([x + Math.sign(x - top[0]), low, z + Math.sign(z - top[2])]);
    if (!top || !foot) return;
    const { things, body, services } = this.stage;
    const climb = () => {
      const isUp = body.pos[1] > this.toScene([x, (low + high) / 2, z])[1];
      services.climbLadder(this.toScene(isUp ? foot : top));
    };
    // It can also be used from the floor where it ends.
    const height = Math.max(high, top[1] + 1) - low;
    this.#removeLadder = things.add(ladderThing(this.toScene([x, low, z]), height, climb));
  }

  #heightOf(object: LayoutObject): number {
    const egg = rockEgg(object);
    if (!egg) return object.posY;
    const surface = this.#landOrSeaAt(object);
    return this.site.drapes ? surface + egg.tall * 0.3 : settledHeight(egg, surface);
  }

  #landOrSeaAt({ posX, posZ }: LayoutObject): number {
    return Math.max(this.groundAt(posX, posZ), -this.site.position[1]);
  }

  #matrixOf(object: LayoutObject): Float32Array {
    const { posX, posZ, rotW: w, rotX: x, rotY: y, rotZ: z } = object;
    const high = this.#heightOf(object);
    // A mirrored model would be drawn inside out.
    const [sx, sy, sz] = [Math.abs(object.scaleX), object.scaleY, object.scaleZ];
    return Float32Array.of(
      (1 - 2 * (y * y + z * z)) * sx,
      2 * (x * y + w * z) * sx,
      2 * (x * z - w * y) * sx,
      0,
      2 * (x * y - w * z) * sy,
      (1 - 2 * (x * x + z * z)) * sy,
      2 * (y * z + w * x) * sy,
      0,
      2 * (x * z + w * y) * sz,
      2 * (y * z - w * x) * sz,
      (1 - 2 * (x * x + y * y)) * sz,
      0,
      posX,
      high,
      posZ,
      1,
    );
  }

  /** Size of the layout in metres, east and north. */
  get size(): readonly [east: number, north: number] {
    const { width, height } = wildernessLayout(this.site.layoutName);
    return [width * TILE_METRES, height * TILE_METRES];
  }

  /** Centre of the site on the ground. */
  get middle(): Vec3 {
    const { west, east, south, north } = groundIn(this.site.layoutName);
    const [x, z] = [(west + east) / 2, (south + north) / 2];
    return [x, this.groundAt(x, z), z];
  }

  /** Scene position at which travellers arrive, facing north. Null for rocks, which are all around. */
  get arrival(): Vec3 | null {
    if (this.site.drapes) return null;
    const { west, east, south } = groundIn(this.site.layoutName);
    return this.toScene([(west + east) / 2, 0, south - ARRIVAL_M]);
  }

  toScene([x, y, z]: Vec3): MutableVec3 {
    return [x + this.origin[0], y + this.origin[1], z + this.origin[2]];
  }

  /** The renderer and the collider shift their own positions. */
  offsetOrigin(dx: number, dz: number): void {
    this.origin[0] += dx;
    this.origin[2] += dz;
  }

  release(): void {
    const { collider } = this.stage;
    collider.removeBucket(this.key);
    this.#removeLadder?.();
    for (const standing of this.#standing) standing.release();
    this.#shownFlats?.release();
    for (const light of this.#lights) light.release();
  }
}

function isSamePlace(a: LayoutObject, b: LayoutObject): boolean {
  return a.name === b.name && a.posX === b.posX && a.posY === b.posY && a.posZ === b.posZ;
}

/** Scales the texture coordinates, so that a larger model does not have larger stones in its texture. */
function withEvenTexture(mesh: CpuMesh, { scaleX, scaleY, scaleZ }: LayoutObject): CpuMesh {
  const scale = (Math.abs(scaleX) + scaleY + scaleZ) / 3;
  if (scale > 0.8 && scale < 1.3) return mesh;
  return { ...mesh, uvs: mesh.uvs.map((place) => place * scale) };
}
