/**
 * What the makers of the sample province hand to the writer of its folder. Each lives in a folder of its own and
 * exports these functions from its `index.ts`; all of them give the same answer every time.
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

/** `architecture`: everything built of triangles, and what stands where. */
export interface ArchitectureMaker {
  /** By model id. */
  buildModels(): ReadonlyMap<number, CpuMesh>;
  buildTownBlocks(): readonly TownBlock[];
  buildDungeonBlocks(): readonly DungeonBlock[];
  /** Lays a place out of the blocks above. */
  planPlace(request: PlaceRequest): PlacePlan;
}

export type Side = 'north' | 'east' | 'south' | 'west';

export interface PlaceRequest {
  readonly name: string;
  readonly locationType: LocationType;
  /** Null for a place without anything underneath. */
  readonly dungeonType: DungeonType | null;
  readonly climate: Climate;
  /** Town blocks along its longer side, from 1 to 8; a place without houses has 1. */
  readonly size: number;
  /** A harbour: the ground falls away into the sea right behind the last block on this side. */
  readonly port: boolean;
  readonly waterSide?: Side | null;
  readonly walled: boolean;
  /** Seat of a court: it has a palace. */
  readonly capital: boolean;
  /** The small dungeon where a new character wakes. */
  readonly startingDungeon: boolean;
  readonly seed: number;
}

export interface PlacePlan {
  readonly exterior: LocationRecord['exterior'];
  readonly dungeon: LocationRecord['dungeon'];
}

/** `art`: pictures are painted record by record in worker threads, so each must be paintable by itself. */
export interface PictureMaker {
  readonly palette: Palette;
  /** Every picture file: `TEXTURE.nnn` for an archive by number, `*.IMG` for pictures by name. */
  listPictures(): readonly PictureFile[];
  /** The palette of its frames may be null. */
  paint(file: string, record: number): TextureRecord;
  /** Pixel fonts by their file names, `FONTnnnn.FNT`. */
  listFonts(): readonly string[];
  drawFont(file: string): PixelFont;
}

export interface PictureFile {
  readonly name: string;
  readonly records: number;
}

/** `sound`: clips and songs, each made by itself in a worker thread. */
export interface SoundMaker {
  listSounds(): readonly { readonly id: number; readonly name: string }[];
  makeSound(id: number): SoundClip;
  listSongs(): readonly string[];
  makeSong(name: string): Song;
}
