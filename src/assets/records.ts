/** The plain records that the readers of the data folder answer, whatever the files look like. */

import type { DungeonType, LocationType } from '../core/codes/places';
import type { Vec3 } from '../core/units';

// --- Pictures

export interface Palette {
  /** 256 colours, three bytes each. */
  readonly rgb: Uint8Array;
}

/** Palette index that is see-through. */
export const MASK_INDEX = 255;

export interface Bitmap {
  readonly width: number;
  readonly height: number;
  /** One palette index a pixel, rows downwards. */
  readonly data: Uint8Array | null;
  readonly palette: Palette | null;
  /** Four bytes a pixel, for a picture in colours of its own; `data` has the palette's nearest ones. */
  readonly colours?: Uint8Array;
}

export interface TextureRecord {
  /** All of one size; more than one when the picture moves. */
  readonly frames: readonly Bitmap[];
  readonly framesPerSecond: number;
  /** Size in metres when the picture stands in the world by itself. */
  readonly worldWidth: number;
  readonly worldHeight: number;
  /** Shows full colour in the dark: flames, lit windows. */
  readonly glows: boolean;
}

export interface TextureArchive {
  readonly archive: number;
  readonly recordCount: number;
  /** Decodes the record when asked; the caller keeps it. */
  getRecord(record: number): TextureRecord;
}

// --- Models

export interface SubMesh {
  readonly textureArchive: number;
  readonly textureRecord: number;
  readonly startIndex: number;
  /** Triangles. */
  readonly primitiveCount: number;
}

/** Triangles run counter-clockwise as seen from their front: (c - a) x (b - a) points at the viewer. */
export interface CpuMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly uvs: Float32Array;
  readonly indices: Uint32Array;
  readonly subMeshes: readonly SubMesh[];
}

// --- Blocks: what stands where. Positions in metres from the part's own origin, yaws as everywhere.

export interface PlacedModel {
  readonly modelId: number;
  readonly position: Vec3;
  readonly yaw: number;
  /** Index of the action in the part's `actions` that this model obeys. */
  readonly action?: number;
}

export interface PlacedFlat {
  readonly archive: number;
  readonly record: number;
  /** Middle of the lower edge. */
  readonly position: Vec3;
  /** A person: who they belong to and the seed of their name and face. */
  readonly person?: { readonly factionId: number; readonly nameSeed: number; readonly yaw: number };
}

/** A leaf that swings on its hinge; closed it runs from the hinge along the yaw's right hand. */
export interface PlacedDoor {
  readonly modelId: number;
  readonly hinge: Vec3;
  readonly yaw: number;
  /** Radians it opens, signed. */
  readonly swing: number;
  /** 0 is unlocked; 1 to 20 harder and harder; above only a key or magic. */
  readonly lock: number;
  readonly action?: number;
}

/** A doorway to another scene. The yaw looks out of the wall, towards whoever comes to use it. */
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
  /** Metres it reaches. */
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
   * Foe: its number, or what `core/codes/foes` says of places. Ladder: the pair's number. Seat: centimetres from the floor
   * to its top. Others: running number.
   */
  readonly value: number;
}

/** Something that moves or happens when touched, and may set off the next. */
export interface SceneAction {
  readonly kind: 'none' | 'move' | 'turn' | 'door' | 'teleport' | 'harm' | 'text' | 'sound';
  /** What sets it off: the player's hand, their feet, a blow, or only another action. */
  readonly trigger: 'use' | 'step' | 'strike' | 'chain';
  /** Move: metres. Turn: radians about x, y, z. Teleport: where to. */
  readonly by: Vec3;
  readonly seconds: number;
  /** Sound number, or 0. */
  readonly sound: number;
  /** Harm: points of health. Text: number of the message. */
  readonly value: number;
  /** Index of the action set off by this one, or -1. */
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

/** The 26 bytes that say what a building is. */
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
  /** 1 (a hovel) to 20 (the best there is). */
  readonly quality: number;
}

export interface TownBuilding {
  readonly data: BuildingData;
  /** Where the building's own origin lies in its block. */
  readonly position: Vec3;
  readonly yaw: number;
  readonly exterior: ScenePart;
  readonly interior: ScenePart;
}

/** A square of a town: 16 x 16 tiles, its origin at the south-west corner. */
export interface TownBlock {
  readonly name: string;
  readonly fldHeader: {
    /** 256 tile codes, rows northwards. */
    readonly groundData: Uint8Array;
    /** 64 x 64 codes of the town map, rows northwards: 0 nothing, else building type + 1, 255 a way. */
    readonly autoMapData: Uint8Array;
  };
  readonly buildings: readonly TownBuilding[];
  /** Everything that belongs to no building. */
  readonly scenery: ScenePart;
}

export interface DungeonBlock {
  readonly name: string;
  readonly scene: ScenePart;
}

// --- The map

export interface MapTableData {
  /** The map pixel that it stands on: y * 1000 + x. */
  readonly mapId: number;
  /** The number by which quests name it; what lies underneath has the next one. */
  readonly locationId: number;
  readonly longitude: number;
  readonly latitude: number;
  readonly locationType: LocationType;
  readonly dungeonType: DungeonType | null;
  /** Known from the start. */
  readonly discovered: boolean;
}

export interface LocationRecord {
  readonly regionIndex: number;
  readonly locationIndex: number;
  readonly name: string;
  readonly mapPixel: { readonly x: number; readonly y: number };
  readonly mapTableData: MapTableData;
  readonly exterior: {
    readonly exteriorData: {
      /** In blocks. */
      readonly width: number;
      readonly height: number;
      /** Block names, columns eastwards, rows northwards: index = row * width + column. */
      readonly blockNames: readonly string[];
      readonly port: boolean;
      readonly walled: boolean;
    };
  };
  readonly dungeon: {
    /** Positions in dungeon blocks from the first one. */
    readonly blocks: readonly {
      readonly name: string;
      readonly x: number;
      readonly z: number;
      /** Holds the way in and out. */
      readonly start: boolean;
    }[];
    /** Metres; null without water. */
    readonly waterLevel: number | null;
  } | null;
}

export interface RegionRecord {
  readonly index: number;
  readonly name: string;
  readonly factionId: number;
  readonly mapNames: readonly string[];
  readonly mapTable: readonly MapTableData[];
}

// --- Letters

export interface Glyph {
  /** Pixels from this letter's left edge to the next one's. */
  readonly advance: number;
  readonly width: number;
  /** width x the font's height, rows downwards: 0 nothing, 1 ink. */
  readonly ink: Uint8Array;
}

export interface PixelFont {
  readonly height: number;
  /** Rows from the top to the line that letters stand on. */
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
  /** One channel. */
  readonly samples: Int16Array;
  /** Its end runs into its beginning. */
  readonly loops: boolean;
}

/** Channels 0 to 15; notes, velocities, programs, controllers and their values 0 to 127; channel 9 beats the drums. */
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
  /** Where the song begins again. */
  readonly lengthInTicks: number;
  /** In the order of their ticks. */
  readonly events: readonly SongEvent[];
}
