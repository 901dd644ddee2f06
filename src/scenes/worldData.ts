/** Access to the data folder: models, blocks and the map are loaded, textures are read on demand. */

import { Arch3dFile, MODELS_FILE } from '../assets/classic/arch3dFile';
import { BLOCKS_FILE, BlocksFile } from '../assets/classic/blocksFile';
import { CORVPalette, PALETTE_FILE } from '../assets/classic/corvPalette';
import { MAPS_FILE, MapsFile } from '../assets/classic/mapsFile';
import { type CoarseHeights, WOODS_FILE, WoodsWldReader } from '../assets/classic/woodsFile';
import type { CpuMesh, LocationRecord, Palette, TextureArchive, TownBlock } from '../assets/records';
import { BUILDING, LOCATION } from '../core/codes/places';
import { Emitter } from '../core/emitter';
import { variedBlock } from '../land/blocks/variedBlocks';
import { housesOf } from '../land/places/buildingKey';
import { chartIslands } from '../land/places/offshore';
import { nameOfPlace } from '../land/places/placeNames';
import { heldBy, orderOf } from '../life/towns/orderHalls';
import { peopleOf } from '../life/towns/resident';
import { type NamedHouse, type Sign, signsOf, waysideSign } from '../life/towns/signs';
import { readArchive } from '../systems/data/fallbackArt';
import type { RepaintedFile } from '../systems/packs/repainted';

/** Reads a file of the data folder; rejects if it does not exist. */
export type ReadFile = (name: string) => Promise<Uint8Array>;

/** Replaces missing models: invisible and without collisions. */
const NO_MESH: CpuMesh = {
  positions: new Float32Array(0),
  normals: new Float32Array(0),
  uvs: new Float32Array(0),
  indices: new Uint32Array(0),
  subMeshes: [],
};

export class WorldData {
  /** Emitted when loaded archives have changed textures. */
  readonly repainted = new Emitter();
  readonly #meshes = new Map<number, CpuMesh>();
  readonly #archives = new Map<number, Promise<RepaintedFile | null>>();
  /** By the location's map id. */
  readonly #signs = new Map<number, ReadonlyMap<number, Sign>>();

  private constructor(
    readonly readFile: ReadFile,
    readonly maps: MapsFile,
    readonly blocks: BlocksFile,
    private readonly models: Arch3dFile,
    readonly palette: Palette,
    readonly heights: CoarseHeights,
  ) {}

  static async open(readFile: ReadFile): Promise<WorldData> {
    const [maps, blocks, models, palette, woods] = await Promise.all(
      [MAPS_FILE, BLOCKS_FILE, MODELS_FILE, PALETTE_FILE, WOODS_FILE].map(readFile),
    );
    const land = new MapsFile(maps!);
    const heights = new WoodsWldReader();
    heights.load(woods!);
    chartIslands(land);
    return new WorldData(
      readFile,
      land,
      new BlocksFile(blocks!),
      new Arch3dFile(models!),
      new CORVPalette(palette!),
      heights.coarse,
    );
  }

  /** The blocks of a town with changes by quests, and the hall of a knightly order. */
  blocksOf(location: LocationRecord): (name: string) => TownBlock | null {
    const order = orderOf(location.regionIndex);
    return (name) => {
      const block = variedBlock(location, name, this.blocks);
      return block && heldBy(order, block);
    };
  }

  /** The sign over a house's door; null if the house has no name. */
  signOf(location: LocationRecord, house: NamedHouse): Sign | null {
    const { mapId, locationType } = location.mapTableData;
    const isInn = house.building.data.buildingType === BUILDING.Tavern;
    if (isInn && locationType === LOCATION.Tavern)
      return { ...waysideSign(location.storedName), name: nameOfPlace(location) };
    const { x, y } = location.mapPixel;
    const people = peopleOf(this.maps.getClimateIndex(x, y));
    let signs = this.#signs.get(mapId);
    if (!signs) {
      signs = signsOf(
        housesOf(location, (name) => this.blocks.getTownBlock(name)),
        people,
        mapId,
      );
      this.#signs.set(mapId, signs);
    }
    // A quest may have turned a home into a shop.
    return signs.get(house.key) ?? signsOf([house], people, mapId).get(house.key) ?? null;
  }

  mesh(modelId: number): CpuMesh {
    let mesh = this.#meshes.get(modelId);
    if (!mesh) {
      mesh = this.#readMesh(modelId);
      this.#meshes.set(modelId, mesh);
    }
    return mesh;
  }

  #readMesh(modelId: number): CpuMesh {
    try {
      const mesh = this.models.getMesh(modelId);
      if (mesh) return mesh;
      console.warn(`[world] there is no model ${modelId}; its place stays empty`);
    } catch (error) {
      console.warn(`[world] model ${modelId} cannot be read; its place stays empty:`, error);
    }
    return NO_MESH;
  }

  /** Reloads textures after the player's texture packs have changed. */
  async reloadPacks(): Promise<void> {
    await Promise.all(Array.from(this.#archives.values(), async (archive) => (await archive)?.reloadPacks()));
    this.repainted.emit();
  }

  /** Null, with one warning, if the archive is missing or cannot be read. */
  archive(number: number): Promise<TextureArchive | null> {
    let archive = this.#archives.get(number);
    if (!archive) {
      archive = readArchive(number, this.palette, this.readFile).catch((error: unknown) => {
        console.warn(`[world] the textures ${number} cannot be read:`, error);
        return null;
      });
      this.#archives.set(number, archive);
    }
    return archive;
  }
}
