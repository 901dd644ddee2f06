/** What stands in the wild: a camp, a ruin, a shrine, put up from its layout in steps. */

import flatSource from '../../../data/tables/wilderness.csv?raw';
import type { CpuMesh } from '../../assets/records';
import { GROUND } from '../../core/codes/ground';
import { ANIMALS_ARCHIVE, DECOR_ARCHIVE, LIGHTS_ARCHIVE, LOOT_ARCHIVE } from '../../core/codes/textures';
import type { PositionHolder } from '../../core/floatingOrigin';
import { list, oneOf, readTable, text, whole } from '../../core/table';
import { type MutableVec3, TILE_METRES, type Vec3 } from '../../core/units';
import { wildernessLayout } from '../../land/wilderness/catalogue';
import type { LayoutObject } from '../../land/wilderness/layout';
import type { StandingSite } from '../../land/wilderness/press';
import { isPressed, ROCK_SIZES, type RockEgg, rockEgg } from '../../land/wilderness/rocks';
import type { FlatPlacement, Light, PlacedMesh, Standing } from '../../render/types';
import { stationShown } from '../../rules/crafts/stations';
import type { Stage } from '../stage';

/** What each flat of the layouts is, by its name. */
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

/** Lamps and fires of the layouts shine alike. */
const GLOW = { colour: [1, 0.58, 0.28], radius: 10, height: 0.9 } as const;
/** Metres from the middle to the end of a thing that somebody can carry. */
const SMALL = 1.7;
/** A thing may be told to stand this far under the surface that it belongs on. */
const SUNKEN = 0.9;

/** Begins the key of every site, and of whoever belongs to it. */
export const WILD_KEY = 'wild:';

/** Somebody who lives here, or something that holds things. */
export interface WildPost {
  readonly kind: 'foe' | 'loot';
  readonly record: number;
  readonly who: readonly string[];
  /** In the frame of the site. */
  readonly position: Vec3;
}

/** What grows and lies around a site in this season, by texture archive. */
export interface Country {
  readonly plants: number;
  readonly ground: number;
}

export class WildStage implements PositionHolder {
  readonly origin: MutableVec3;
  readonly posts: WildPost[] = [];
  /** Fires, in the frame of the site. */
  readonly fires: Vec3[] = [];
  isWhole = false;
  readonly #standing: Standing[] = [];
  readonly #lights: Light[] = [];

  constructor(
    private readonly stage: Stage,
    readonly key: string,
    readonly site: StandingSite,
    private readonly country: Country,
    /** Scene position of the layout's corner. */
    corner: Vec3,
    /** Height of the bare ground beside the corner, in the site's frame. */
    private readonly groundAt: (x: number, z: number) => number,
  ) {
    this.origin = [...corner];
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

  /** Without what is part of the ground, and without what nobody ever placed. */
  #objects(): LayoutObject[] {
    const { layoutName } = this.site;
    const { objects } = wildernessLayout(layoutName);
    const eggs = objects.map(rockEgg);
    return objects.filter((object, index) => {
      if (object.rotW === 0 && object.rotX === 0 && object.rotY === 0 && object.rotZ === 0) return false;
      const egg = eggs[index];
      if (egg) return !isPressed(layoutName, egg) && this.#rests(egg, eggs);
      // Some were placed twice.
      return objects.findIndex((other) => isSamePlace(other, object)) === index;
    });
  }

  /** Nothing hangs in the air: a rock lies on the ground or on another one. */
  #rests(rock: RockEgg, all: readonly (RockEgg | null | undefined)[]): boolean {
    const foot = rock.y - rock.tall;
    if (this.site.drapes || foot < 1) return true;
    return all.some(
      (other) =>
        other &&
        other !== rock &&
        other.y - other.tall < 1 &&
        other.y + other.tall > foot - 1 &&
        Math.hypot(other.x - rock.x, other.z - rock.z) < Math.max(other.wide, other.deep) + rock.wide / 2,
    );
  }

  *putUp(): Generator<void> {
    const { art, collider } = this.stage;
    const objects = this.#objects();
    const statics: PlacedMesh[] = [];
    // From the ground up, so that what lies on something finds it there.
    for (const object of [...objects].sort((a, b) => a.posY - b.posY)) {
      if (object.modelId === undefined) continue;
      const mesh = art.data.mesh(object.modelId);
      if (mesh.indices.length === 0 || this.#hangs(object, mesh)) continue;
      const matrix = this.#matrixOf(object);
      statics.push({ mesh: withEvenTexture(mesh, object), matrix });
      collider.addMesh(this.key, mesh.positions, mesh.indices, matrix, this.origin);
      yield;
    }
    if (statics.length > 0) {
      const options = { grounded: !this.site.drapes, swaps: this.#stones(objects) };
      this.#standing.push(yield* art.renderer.createStatics(statics, () => this.origin, options));
    }
    const flats: FlatPlacement[] = [];
    for (const { name, posX, posY, posZ, scaleX, type } of objects) {
      const row = type === 1 ? WILD_FLATS.get(name) : undefined;
      if (!row || row.kind === 'none') continue;
      const position: Vec3 = [posX, this.#surfaceUnder(posX, posY, posZ), posZ];
      this.#putFlat(row, position, scaleX, flats);
      yield;
    }
    if (flats.length > 0) {
      this.#standing.push(yield* art.renderer.createFlats(flats, () => this.origin));
    }
    this.isWhole = true;
  }

  /** Rocks are of the stone that the country has. */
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

  /** A crate or a barrel in the air was meant for a deck or a shelf that is not there. */
  #hangs({ posX, posY, posZ, scaleX, scaleY, scaleZ }: LayoutObject, { positions }: CpuMesh): boolean {
    const size = Math.max(...positions.map(Math.abs)) * Math.max(Math.abs(scaleX), scaleY, scaleZ);
    if (this.site.drapes || size > SMALL || posY - this.groundAt(posX, posZ) < size + 1) return false;
    const below = this.stage.collider.raycast(this.toScene([posX, posY, posZ]), [0, -1, 0], size + 1);
    return !Number.isFinite(below);
  }

  #putFlat({ kind, record, who }: FlatRow, position: Vec3, scale: number, flats: FlatPlacement[]): void {
    if (kind === 'foe' || kind === 'loot') this.posts.push({ kind, record, who, position });
    if (kind === 'foe' || kind === 'none') return;
    const archive = kind === 'plant' ? this.country.plants : ARCHIVES[kind];
    flats.push({ archive, record, position, scale, sways: kind === 'plant' });
    if (kind !== 'light') return;
    if (stationShown(archive, record)) this.fires.push(position);
    const [x, y, z] = this.toScene(position);
    const { renderer } = this.stage.art;
    this.#lights.push(renderer.createLight([x, y + GLOW.height, z], GLOW.colour, GLOW.radius, true));
  }

  /** Layouts tell the middle of a thing, and not always well: it stands on whatever is right below. */
  #surfaceUnder(x: number, y: number, z: number): number {
    const ground = this.groundAt(x, z);
    const from = Math.max(y, ground) + SUNKEN;
    const below = this.stage.collider.raycast(this.toScene([x, from, z]), [0, -1, 0], from - ground);
    return Number.isFinite(below) ? Math.max(ground, from - below) : ground;
  }

  #matrixOf(object: LayoutObject): Float32Array {
    const { posX, posY, posZ, rotW: w, rotX: x, rotY: y, rotZ: z } = object;
    const egg = this.site.drapes ? rockEgg(object) : null;
    const high = egg ? this.groundAt(posX, posZ) + egg.tall * 0.3 : posY;
    // A mirrored model would show its inside.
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

  /** Metres east and north that the layout takes. */
  get size(): readonly [east: number, north: number] {
    const { width, height } = wildernessLayout(this.site.layoutName);
    return [width * TILE_METRES, height * TILE_METRES];
  }

  /** Of the ground that the layout takes. */
  get middle(): Vec3 {
    const [x, z] = [this.size[0] / 2, this.size[1] / 2];
    return [x, this.groundAt(x, z), z];
  }

  toScene([x, y, z]: Vec3): MutableVec3 {
    return [x + this.origin[0], y + this.origin[1], z + this.origin[2]];
  }

  /** The renderer and the collider move what they hold by themselves. */
  offsetOrigin(dx: number, dz: number): void {
    this.origin[0] += dx;
    this.origin[2] += dz;
  }

  set visible(visible: boolean) {
    for (const standing of this.#standing) standing.visible = visible;
  }

  release(): void {
    const { collider } = this.stage;
    collider.removeBucket(this.key);
    for (const standing of this.#standing) standing.release();
    for (const light of this.#lights) light.release();
  }
}

function isSamePlace(a: LayoutObject, b: LayoutObject): boolean {
  return a.name === b.name && a.posX === b.posX && a.posY === b.posY && a.posZ === b.posZ;
}

/** A model that is drawn larger shows more of its texture, not larger stones. */
function withEvenTexture(mesh: CpuMesh, { scaleX, scaleY, scaleZ }: LayoutObject): CpuMesh {
  const scale = (Math.abs(scaleX) + scaleY + scaleZ) / 3;
  if (scale > 0.8 && scale < 1.3) return mesh;
  return { ...mesh, uvs: mesh.uvs.map((place) => place * scale) };
}
