/** Types that callers of the renderer use. Metres and yaws as everywhere; colours from 0 to 1. */

import type { CpuMesh } from '../assets/records';
import type { FigurePose, Season } from '../core/codes/textures';
import type { MutableVec3, Vec3 } from '../core/units';
import type { Air } from '../land/weather/weather';

// --- The frame

export interface Camera {
  /** Of the eye. */
  position: MutableVec3;
  yaw: number;
  /** Positive looks up. */
  pitch: number;
  /** Positive leans to the right. */
  roll: number;
  /** Vertical angle in radians. */
  fieldOfView: number;
  /** The player's eye, while the camera follows them from outside. People between them fade. */
  subject?: Vec3 | null;
}

/** Source of the light: the sky, or lamps and a little ambient light. */
export type Surroundings =
  | { readonly kind: 'outdoors' }
  | {
      readonly kind: 'indoors';
      /** Ambient light. Null takes the daylight that comes into a house at this hour. */
      readonly ambient: Vec3 | null;
      /** Metres at which things disappear in the dark. */
      readonly visibility: number;
      /** Metres at which fog begins and at which it hides everything. */
      readonly fog?: { readonly start: number; readonly end: number; readonly colour: Vec3 };
      /** Under water without daylight: its light, and visibility in metres. */
      readonly water?: { readonly light: Vec3; readonly sight: number };
    };

export interface Environment {
  /** Game time in minutes. Gives the hour, moon phases, clouds and shooting stars. */
  minutes: number;
  /** Real seconds of play. Lightning follows them, in sound as well. */
  seconds: number;
  season: Season;
  air: Air;
  surroundings: Surroundings;
  /** The eye is under water. */
  submerged: boolean;
}

/** The classic look has few colours and large pixels; the enhanced one full resolution and bloom. */
export interface Look {
  readonly style: 'classic' | 'enhanced';
  /** Resolution of the world as a fraction of the canvas's width; 1 is sharpest. */
  readonly scale: number;
  readonly bloom: boolean;
  readonly shadows: boolean;
  /** The sun's shadows move in steps. */
  readonly steadyShadows: boolean;
  /** No flickering, flashing or dazzling light. */
  readonly calm: boolean;
  /** Density of grass and flowers, 0 to 1. */
  readonly grass: number;
  /** Texture filter of grass. */
  readonly grassStyle: 'hard' | 'coarse' | 'soft';
  /** Map pixels of detailed land in each direction from the eye's own. */
  readonly landDistance: number;
  /** Gamma: 1 leaves the frame unchanged, more is brighter. */
  readonly brightness: number;
  /** Anisotropic filtering of the ground: more samples are sharper far away. */
  readonly groundSamples: number;
  /** Things in the player's hands take the light of the place. */
  readonly litHands: boolean;
  /** Plants bend with the wind. */
  readonly sways: boolean;
  /** Faint streaks show the wind. */
  readonly wisps: boolean;
  /** Detail of clouds, 0 to 2. */
  readonly clouds: number;
  /** Water reflects the sky and glitters. */
  readonly mirrors: boolean;
  /** Water has waves and foam; otherwise it is flat, as in the classic look. */
  readonly stirs: boolean;
  /** Sun, moons, stars and clouds; otherwise the sky is only a colour. */
  readonly heavens: boolean;
  /** High clouds above the others, and long sunsets. */
  readonly deepSky: boolean;
  /** Multiplies haze and fog. */
  readonly haze: number;
  readonly falling: Falling;
  readonly sea: SeaLook;
}

/** How clear water is. */
export interface SeaLook {
  /** Visibility under water in metres. */
  readonly sight: number;
  readonly surface: boolean;
  readonly dark: boolean;
  /** How transparent the surface is, 0 to 1: from above and from below. */
  readonly clearAbove: number;
  readonly clearBelow: number;
}

/** Look of rain and snow. */
export interface Falling {
  /** More and thinner drops, blown by gusts. */
  readonly fineRain: boolean;
  readonly fineSnow: boolean;
  /** Number of snowflakes in the heaviest snow. */
  readonly flakes: number;
  /** Half the width of the smallest and the largest, in metres. */
  readonly flakeSize: readonly [smallest: number, largest: number];
  /** Flakes are squares. */
  readonly square: boolean;
}

export interface FrameInfo {
  readonly gpu: string;
  readonly world: readonly [width: number, height: number];
  readonly canvas: readonly [width: number, height: number];
  readonly scale: number;
  readonly retro: boolean;
}

export type { FrameFigures } from '../core/shell';

/** Stays until it is released, once. */
export interface Releasable {
  release(): void;
}

// --- Things that stand

/** A model in a static batch, placed by a column-major 4 x 4 matrix. */
export interface PlacedMesh {
  readonly mesh: CpuMesh;
  readonly matrix: ArrayLike<number>;
  /** Textures that this model alone replaces, by `archive_record`. */
  readonly swaps?: ReadonlyMap<string, string>;
}

export interface StaticsOptions {
  /** On open ground, level with the origin: the foot of its walls is darker. */
  readonly grounded?: boolean;
  /** Textures to replace, by `archive_record`: for a season, a climate, lit windows. */
  readonly swaps?: ReadonlyMap<string, string>;
}

/** A flat: a sprite that stands upright and turns to the eye. Its animation runs automatically. */
export interface FlatPlacement {
  readonly archive: number;
  readonly record: number;
  /** Middle of the lower edge. */
  readonly position: Vec3;
  /** 1 is the size of the record. */
  readonly scale?: number;
  /** Bends with the wind. */
  readonly sways?: boolean;
  /** Hangs or floats: has no contact shadow. */
  readonly floats?: boolean;
  /** Slope of the ground under it, metres per metre to the east and north. */
  readonly lean?: readonly [number, number];
}

/** A retained object. Change its origin or hide it at any time. */
export interface Standing extends Releasable {
  readonly origin: MutableVec3;
  visible: boolean;
}

// --- Things that move

/** A model on the GPU, to be drawn with `drawMesh`. */
export interface GpuMesh extends Releasable {
  readonly name: string;
  readonly triangles: number;
}

export interface MeshExtras {
  /** 0 is opaque, 1 invisible. */
  readonly transparency?: number;
  /** Multiplies the colours. */
  readonly tint?: Vec3;
  /** Has its full colours in the dark. */
  readonly glows?: boolean;
  /** It throws a shadow on this ground. Parts of one thing need the same, or their shadows darken each other. */
  readonly ground?: GroundPlane;
}

export interface GroundPlane {
  readonly point: Vec3;
  /** Metres per metre to the east and north. */
  readonly slope: readonly [east: number, north: number];
}

/**
 * A person or creature as a sprite. It shows the side that the eye sees. Changed fields take effect in the next
 * frame.
 */
export interface Figure extends Releasable {
  readonly archive: number;
  /** The point between the feet. */
  readonly position: MutableVec3;
  yaw: number;
  pose: FigurePose;
  /** Seconds since the pose began. Null for a pose that repeats with the renderer's clock. */
  poseTime: number | null;
  scale: number;
  /** 1 opaque, 0 invisible. */
  opacity: number;
  /** Left and right are exchanged. */
  mirrored: boolean;
  /** Only the contact shadow is drawn. */
  onlyShade: boolean;
  readonly tint: MutableVec3;
  visible: boolean;
  /** Whether it was in view in the last frame. Others may be updated less often. */
  readonly inSight: boolean;
}

/** A body's mesh on the GPU. Bodies that look the same may share it. */
export interface BodyMesh extends Releasable {
  readonly triangles: number;
}

/** A person as a skinned mesh. Changed fields take effect in the next frame. */
export interface Body extends Releasable {
  /** May be changed, for example with the clothes. */
  mesh: BodyMesh;
  /** The point between the feet. */
  readonly position: MutableVec3;
  yaw: number;
  scale: number;
  /** 1 opaque, 0 invisible. */
  opacity: number;
  readonly tint: MutableVec3;
  visible: boolean;
  /** Only the shadow on the ground is drawn. */
  onlyShade: boolean;
  /** The player's own arms: drawn over everything else, without a shadow. */
  held: boolean;
  /** Light on the metal that one bone carries: its colour and strength, 0 to 1. */
  gleam: { readonly colour: Vec3; readonly strength: number; readonly bone: number } | null;
  /**
   * Matrices from the rest pose to the current one, in the body's own axes: three rows of four numbers for each bone.
   */
  readonly matrices: Float32Array;
  /** Whether it was in view in the last frame. Others need no new pose. */
  readonly inSight: boolean;
}

/** Flats of one record at many places that the caller animates: `frame` selects the animation frame. */
export interface BillboardBatch extends Releasable {
  readonly archive: number;
  readonly record: number;
  /** Middles of the lower edges. May be changed; the next frame shows it. */
  readonly positions: readonly MutableVec3[];
  /** For flats that differ: each one's scale (0 hides it) and frame. Once this was read, `frame` has no effect. */
  readonly each: readonly { size: number; frame: number }[];
  frame: number;
  visible: boolean;
  /** Smoke: more transparent towards its top. */
  thins: boolean;
  /** In the air or the water, without a contact shadow. */
  floats: boolean;
}

export interface Light extends Releasable {
  readonly position: MutableVec3;
  readonly colour: MutableVec3;
  /** In metres. */
  radius: number;
  flickers: boolean;
  /** Held by the player: never left out if there are more lights than can be drawn. */
  carried: boolean;
}

// --- Sprites over the frame

export interface OverlayPicture {
  readonly archive: number;
  readonly record: number;
  readonly frame: number;
  /** Position of the middle of the lower edge, 0 to 1 from the left and from the bottom of the view. */
  readonly x: number;
  readonly y: number;
  /** Height as a fraction of the view's height. */
  readonly height: number;
  readonly mirrored: boolean;
  /** Replaces the colour of its metal or cloth. */
  readonly dye?: number;
  /** Light on and around its metal: its colour and strength, 0 to 1. */
  readonly gleam?: { readonly colour: Vec3; readonly strength: number } | null;
  /** Multiplies the colours. */
  readonly tint?: Vec3;
  /** Scratches and dents, 0 to 1. */
  readonly wear?: number;
  /** Does not take the light of the place. */
  readonly unlit?: boolean;
  /** As wide a part of the view as on a 4:3 screen. */
  readonly stretched?: boolean;
}
