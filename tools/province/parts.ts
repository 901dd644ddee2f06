/**
 * Interfaces between the parts of the generator and the writer of the data folder. Each part is in its own folder and
 * exports these functions from its `index.ts`. All of them must be deterministic.
 */

import type {
  CpuMesh,
  DungeonBlock,
  LocationRecord,
  Palette,
  PixelFont,
  Song,
  SoundClip,
  TextureRecord,
  TownBlock,
} from '../../src/assets/records';
import type { Climate, DungeonType, LocationType } from '../../src/core/codes/places';

/** `architecture`: models, and the blocks in which they are placed. */
export interface ArchitectureMaker {
  /** By model id. */
  buildModels(): ReadonlyMap<number, CpuMesh>;
  buildTownBlocks(): readonly TownBlock[];
  buildDungeonBlocks(): readonly DungeonBlock[];
  /** Lays out a place from these blocks. */
  planPlace(request: PlaceRequest): PlacePlan;
}

export type Side = 'north' | 'east' | 'south' | 'west';

export interface PlaceRequest {
  readonly name: string;
  readonly locationType: LocationType;
  /** Null for a place without a dungeon. */
  readonly dungeonType: DungeonType | null;
  readonly climate: Climate;
  /** Longer side in town blocks, 1 to 8. Places without houses have 1. */
  readonly size: number;
  /** A harbour. The sea begins directly behind the last block on `waterSide`. */
  readonly port: boolean;
  readonly waterSide?: Side | null;
  readonly walled: boolean;
  /** A capital, with a palace. */
  readonly capital: boolean;
  /** The small dungeon where new characters start. */
  readonly startingDungeon: boolean;
  readonly seed: number;
}

export interface PlacePlan {
  readonly exterior: LocationRecord['exterior'];
  readonly dungeon: LocationRecord['dungeon'];
}

/** `art`: worker threads paint images record by record, so records must not depend on each other. */
export interface PictureMaker {
  readonly palette: Palette;
  /** All image files: `TEXTURE.nnn` for numbered archives, `*.IMG` for named images, `*.VID` for videos. */
  listPictures(): readonly PictureFile[];
  /** The palette of its frames may be null. */
  paint(file: string, record: number): TextureRecord;
  /** Pixel fonts by file name, `FONTnnnn.FNT`. */
  listFonts(): readonly string[];
  drawFont(file: string): PixelFont;
}

export interface PictureFile {
  readonly name: string;
  readonly records: number;
}

/** `sound`: clips and songs. Each is made separately in a worker thread. */
export interface SoundMaker {
  listSounds(): readonly { readonly id: number; readonly name: string }[];
  makeSound(id: number): SoundClip;
  listSongs(): readonly string[];
  makeSong(name: string): Song;
}
