/** Decoded records of the data folder, independent of the file format. */

import type { DungeonType, LocationType } from '../core/codes/places';
import type { Vec3 } from '../core/units';

// --- Images

export interface Palette {
  /** 256 colours, three bytes each. */
  readonly rgb: Uint8Array;
}

/** Palette index of transparent pixels. */
export const MASK_INDEX = 255;

export interface Bitmap {
  readonly width: number;
  readonly height: number;
  /** One palette index per pixel, rows downwards. */
  readonly data: Uint8Array | null;
  readonly palette: Palette | null;
  /** Four bytes per pixel, for an image with true colours; `data` then has the nearest palette colours. */
  readonly colours?: Uint8Array;
}

export interface TextureRecord {
  /** All of one size; more than one if the image is animated. */
  readonly frames: readonly Bitmap[];
  readonly framesPerSecond: number;
  /** Size in metres as a separate sprite in the world. */
  readonly worldWidth: number;
  readonly worldHeight: number;
  /** Drawn at full brightness in the dark: flames, lit windows. */
  readonly glows: boolean;
}

export interface TextureArchive {
  readonly archive: number;
  readonly recordCount: number;
  /** Decodes the record on each call; the caller has to cache it. */
  getRecord(record: number): TextureRecord;
}

// --- Models

export interface SubMesh {
  readonly textureArchive: number;
  readonly textureRecord: number;
  readonly startIndex: number;
  /** Number of triangles. */
  readonly primitiveCount: number;
}

/** Triangles are counter-clockwise seen from their front: (c - a) x (b - a) points at the viewer. */
export interface CpuMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
  readonly indices: Uint32Array;
  readonly subMeshes: readonly SubMesh[];
}

// --- Blocks. Positions are in metres from the part's own origin, yaws in radians.

export interface PlacedModel {
  readonly modelId: number;
  readonly position: Vec3;
  readonly yaw: number;
  /** Index in the part's `actions` of the action that moves this model. */
  readonly action?: number;
}

export interface PlacedFlat {
  readonly archive: number;
  readonly record: number;
  /** Middle of the lower edge. */
  readonly position: Vec3;
  /** For a person: their faction, and the seed of their name and face. */
  readonly person?: { readonly factionId: number; readonly nameSeed: number; readonly yaw: number };
}

/** A door leaf that turns on its hinge. Closed, it extends from the hinge to the right of its yaw. */
export interface PlacedDoor {
  readonly modelId: number;
  readonly hinge: Vec3;
  readonly yaw: number;
  /** Opening angle in radians, signed. */
  readonly swing: number;
  /** 0: unlocked. 1 to 20: lock level. Above 20: opens only with a key or magic. */
  readonly lock: number;
  readonly action?: number;
}

/** A doorway to another scene. Its yaw points out of the wall, towards the player who uses it. */
export interface Portal {
  readonly to: 'interior' | 'outside' | 'dungeon';
  /** Middle of the threshold. */
  readonly position: Vec3;
  readonly yaw: number;
  readonly width: number;
  readonly height: number;
}

export interface PlacedLight {
  readonly position: Vec3;
  /** Range in metres. */
  readonly radius: number;
  /** Red, green, blue from 0 to 1. */
  readonly colour: Vec3;
  readonly flickers: boolean;
}

export type MarkerKind =
  | 'start'
  | 'enter'
  | 'rest'
  | 'quest'
  | 'questItem'
  | 'foe'
  | 'treasure'
  | 'ladderBottom'
  | 'ladderTop'
  | 'seat'
  | 'notice'
  | 'cards';

export interface Marker {
  readonly kind: MarkerKind;
  readonly position: Vec3;
  readonly yaw: number;
  /**
   * Foe: its number, or a value of `core/codes/foes`. Ladder: number of the pair. Seat: height in centimetres. Others:
   * running number.
   */
  readonly value: number;
}

/** Something that moves or happens when triggered, and may trigger the next action. */
export interface SceneAction {
  readonly kind: 'none' | 'move' | 'turn' | 'door' | 'teleport' | 'harm' | 'text' | 'sound';
  /** Trigger: the player uses it, steps on it or strikes it; `chain` means only another action. */
  readonly trigger: 'use' | 'step' | 'strike' | 'chain';
  /** Move: metres. Turn: radians about x, y, z. Teleport: destination. */
  readonly by: Vec3;
  readonly seconds: number;
  /** Sound number, or 0. */
  readonly sound: number;
  /** Harm: health points. Text: message number. */
  readonly value: number;
  /** Index of the action that this one triggers, or -1. */
  readonly next: number;
}

export interface ScenePart {
  readonly models: readonly PlacedModel[];
  readonly flats: readonly PlacedFlat[];
  readonly doors: readonly PlacedDoor[];
  readonly portals: readonly Portal[];
  readonly lights: readonly PlacedLight[];
  readonly markers: readonly Marker[];
  readonly actions: readonly SceneAction[];
}

/** The 26 bytes that describe a building. */
export interface BuildingData {
  readonly nameSeed: number;
  readonly serviceTimeLimit: number;
  readonly unknown: number;
  readonly unknown2: number;
  readonly unknown3: number;
  readonly unknown4: number;
  readonly factionId: number;
  readonly sector: number;
  readonly locationId: number;
  readonly buildingType: number;
  /** 1 (poorest) to 20 (best). */
  readonly quality: number;
}

export interface TownBuilding {
  readonly data: BuildingData;
  /** The building's own origin in its block. */
  readonly position: Vec3;
  readonly yaw: number;
  readonly exterior: ScenePart;
  readonly interior: ScenePart;
}

/** A square of a town: 16 x 16 tiles, origin at the south-west corner. */
export interface TownBlock {
  readonly name: string;
  readonly fldHeader: {
    /** 256 tile codes, rows northwards. */
    readonly groundData: Uint8Array;
    /** 64 x 64 codes of the town map, rows northwards: 0 nothing, building type + 1, or 255 for a street. */
    readonly autoMapData: Uint8Array;
  };
  readonly buildings: readonly TownBuilding[];
  /** Everything outside the buildings. */
  readonly scenery: ScenePart;
}

export interface DungeonBlock {
  readonly name: string;
  readonly scene: ScenePart;
}

// --- The map

export interface MapTableData {
  /** Map pixel of the place: y * 1000 + x. */
  readonly mapId: number;
  /** Number of the place in quests; its dungeon has the next one. */
  readonly locationId: number;
  readonly longitude: number;
  readonly latitude: number;
  readonly locationType: LocationType;
  readonly dungeonType: DungeonType | null;
  /** Known to the player from the start. */
  readonly discovered: boolean;
}

export interface LocationRecord {
  readonly regionIndex: number;
  readonly locationIndex: number;
  readonly storedName: string;
  readonly mapPixel: { readonly x: number; readonly y: number };
  readonly mapTableData: MapTableData;
  readonly exterior: {
    readonly exteriorData: {
      /** Size in blocks. */
      readonly width: number;
      readonly height: number;
      /** Block names, columns eastwards, rows northwards: index = row * width + column. */
      readonly blockNames: readonly string[];
      readonly port: boolean;
      readonly walled: boolean;
    };
  };
  readonly dungeon: {
    /** Positions in dungeon blocks, relative to the first one. */
    readonly blocks: readonly {
      readonly name: string;
      readonly x: number;
      readonly z: number;
      /** The block with the entrance. */
      readonly start: boolean;
    }[];
    /** Height in metres; null without water. */
    readonly waterLevel: number | null;
  } | null;
}

export interface RegionRecord {
  readonly index: number;
  readonly storedName: string;
  readonly factionId: number;
  readonly mapNames: readonly string[];
  readonly mapTable: readonly MapTableData[];
}

// --- Fonts

export interface Glyph {
  /** Pixels from this glyph's left edge to the next one's. */
  readonly advance: number;
  readonly width: number;
  /** width x font height, rows downwards: 0 empty, 1 ink. */
  readonly ink: Uint8Array;
}

export interface PixelFont {
  readonly height: number;
  /** Rows from the top to the baseline. */
  readonly baseline: number;
  /** By code point. */
  readonly glyphs: ReadonlyMap<number, Glyph>;
}

// --- Sounds

export interface SoundClip {
  /** The sound's number in quests and data files. */
  readonly id: number;
  readonly name: string;
  readonly samplesPerSecond: number;
  /** Mono. */
  readonly samples: Int16Array;
  /** The clip can be looped without a gap. */
  readonly loops: boolean;
}

/** Channels are 0 to 15; notes, velocities, programs, controllers and their values 0 to 127. Channel 9 is the drums. */
export type SongEvent =
  | {
      readonly tick: number;
      readonly type: 'noteOn';
      readonly channel: number;
      readonly note: number;
      readonly velocity: number;
    }
  | { readonly tick: number; readonly type: 'noteOff'; readonly channel: number; readonly note: number }
  | {
      readonly tick: number;
      readonly type: 'programChange';
      readonly channel: number;
      readonly program: number;
    }
  | {
      readonly tick: number;
      readonly type: 'controller';
      readonly channel: number;
      readonly controller: number;
      readonly value: number;
    }
  /** From -8192 to 8191. */
  | { readonly tick: number; readonly type: 'pitchBend'; readonly channel: number; readonly value: number }
  | { readonly tick: number; readonly type: 'tempo'; readonly beatsPerMinute: number };

export interface Song {
  readonly name: string;
  readonly ticksPerBeat: number;
  /** Tick at which the song starts again. */
  readonly lengthInTicks: number;
  /** Sorted by tick. */
  readonly events: readonly SongEvent[];
}
