/** What the renderer is handed and what it hands out. Metres and yaws as everywhere; colours from 0 to 1. */

import type { CpuMesh } from '../assets/records';
import type { FigurePose, Season } from '../core/codes/textures';
import type { MutableVec3, Vec3 } from '../core/units';
import type { Air } from '../land/weather/weather';

// --- The frame

export interface Camera {
  /** The eye. */
  position: MutableVec3;
  yaw: number;
  /** Positive looks up. */
  pitch: number;
  /** Positive leans to the right. */
  roll: number;
  /** Height of the view as an angle. */
  fieldOfView: number;
}

/** Where the light comes from: the sky, or lamps and what little fills a room or a vault. */
export type Surroundings =
  | { readonly kind: 'outdoors' }
  | {
      readonly kind: 'indoors';
      /** Light without a source. Null takes the daylight that falls into a lived-in room at this hour. */
      readonly ambient: Vec3 | null;
      /** Metres at which things are lost in the dark. */
      readonly visibility: number;
      /** Metres at which it begins and at which it hides everything. */
      readonly fog?: { readonly start: number; readonly end: number; readonly colour: Vec3 };
      /** What one sees under water where no daylight reaches: its light, and metres of sight. */
      readonly water?: { readonly light: Vec3; readonly sight: number };
    };

export interface Environment {
  /** Game minutes as the clock has them: hour, phases of the moons, clouds and shooting stars follow. */
  minutes: number;
  /** Real seconds of play; sound asks for lightning by the same ones. */
  seconds: number;
  season: Season;
  air: Air;
  surroundings: Surroundings;
  /** The eye is under water. */
  submerged: boolean;
}

/** The classic look has few colours and large pixels; the enhanced one full resolution and soft light. */
export interface Look {
  readonly style: 'classic' | 'enhanced';
  /** Share of the canvas's pixels along a side that the world is drawn with; 1 is sharpest. */
  readonly scale: number;
  readonly bloom: boolean;
  readonly shadows: boolean;
  /** Whether the sun's shadows stand still until it has moved on by a step. */
  readonly steadyShadows: boolean;
  /** Nothing flickers, flashes or dazzles. */
  readonly calm: boolean;
  /** How thick grass and flowers stand around the feet, from 0 to 1. */
  readonly grass: number;
  /** How its blades and leaves are drawn. */
  readonly grassStyle: 'hard' | 'coarse' | 'soft';
  /** Map pixels that land is drawn away from the one the eye is in. */
  readonly landDistance: number;
  /** Lifts what is dark, or sinks it: 1 leaves the picture as it is. */
  readonly brightness: number;
  /** Samples that a slanted piece of ground is drawn from: the more, the sharper the distance. */
  readonly groundSamples: number;
  /** What is held in the hand takes the light of the place. */
  readonly litHands: boolean;
  /** Whether plants bend with the wind. */
  readonly sways: boolean;
  /** Whether faint streaks show the wind. */
  readonly wisps: boolean;
  /** How finely clouds are drawn, from 0 to 2. */
  readonly clouds: number;
  /** Whether water shows the sky and its glitter. */
  readonly mirrors: boolean;
  /** Whether water has waves and foam; else it lies flat, as in the old game. */
  readonly stirs: boolean;
  /** Sun, moons, stars and clouds; else the sky is but a colour. */
  readonly heavens: boolean;
  /** High clouds above the others, and long sunsets. */
  readonly deepSky: boolean;
  /** Haze and fog beside the usual one. */
  readonly haze: number;
  readonly falling: Falling;
  readonly sea: SeaLook;
}

/** How clear water is. */
export interface SeaLook {
  /** Metres that one sees under water. */
  readonly sight: number;
  readonly surface: boolean;
  readonly dark: boolean;
  /** How far the surface lets one look through, from 0 to 1: from above and from below. */
  readonly clearAbove: number;
  readonly clearBelow: number;
}

/** What rain and snow are made of. */
export interface Falling {
  /** More and thinner drops, that gusts drive aslant. */
  readonly fineRain: boolean;
  readonly fineSnow: boolean;
  /** Snowflakes around the eye when it snows hardest. */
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
  readonly dpr: number;
  readonly scale: number;
  readonly retro: boolean;
}

export type { FrameFigures } from '../core/shell';

/** What the renderer has put up stays until it is released, once. */
export interface Releasable {
  release(): void;
}

// --- Things that stand

/** A model placed by a column-major 4 x 4 matrix, as it goes into a batch that never moves. */
export interface PlacedMesh {
  readonly mesh: CpuMesh;
  readonly matrix: ArrayLike<number>;
  /** What this one alone wears in place of other textures, by `archive_record`. */
  readonly swaps?: ReadonlyMap<string, string>;
}

export interface StaticsOptions {
  /** Stands on open ground, level with the origin: the foot of its walls lies in soft shade. */
  readonly grounded?: boolean;
  /** Textures to wear in place of others, by `archive_record`: a season's, a climate's, lit windows. */
  readonly swaps?: ReadonlyMap<string, string>;
}

/** A flat: a picture that stands upright and turns to the eye. Its frames play by themselves. */
export interface FlatPlacement {
  readonly archive: number;
  readonly record: number;
  /** Middle of the lower edge. */
  readonly position: Vec3;
  /** 1 is the size that the record gives. */
  readonly scale?: number;
  /** Bends with the wind. */
  readonly sways?: boolean;
  /** Hangs or floats: throws no dark patch on the ground. */
  readonly floats?: boolean;
  /** Steepness of the ground under it, metres a metre eastwards and northwards. */
  readonly lean?: readonly [number, number];
}

/** Everything retained is placed by its origin and moves with it; `visible` hides it without cost. */
export interface Standing extends Releasable {
  readonly origin: MutableVec3;
  visible: boolean;
}

// --- Things that move

/** A model on the graphics card, to be drawn with `drawMesh`. */
export interface GpuMesh extends Releasable {
  readonly name: string;
  readonly triangles: number;
}

export interface MeshExtras {
  /** Share that shines through, 0 opaque. */
  readonly transparency?: number;
  /** Multiplies the colours. */
  readonly tint?: Vec3;
  /** Shows full colour in the dark. */
  readonly glows?: boolean;
}

/** A person or creature: its side is chosen by where the eye is. Change the fields, the next frame shows it. */
export interface Figure extends Releasable {
  readonly archive: number;
  /** The point between the feet. */
  readonly position: MutableVec3;
  yaw: number;
  pose: FigurePose;
  /** Seconds since the pose began. Repeating poses run on by the renderer's own time when it is null. */
  poseTime: number | null;
  scale: number;
  /** 1 solid, 0 unseen. */
  opacity: number;
  /** Left and right change places. */
  mirrored: boolean;
  /** Only the patch of shade at its feet is drawn. */
  onlyShade: boolean;
  readonly tint: MutableVec3;
  visible: boolean;
  /** Whether it stood in the view of the last picture: what nobody sees may cost less. */
  readonly inSight: boolean;
}

/** A mesh of a body on the graphics card; all who look alike may share it. */
export interface BodyMesh extends Releasable {
  readonly triangles: number;
}

/** A person in the round. Change the fields, the next frame shows it. */
export interface Body extends Releasable {
  /** May be changed: one has put on something else. */
  mesh: BodyMesh;
  /** The point between the feet. */
  readonly position: MutableVec3;
  yaw: number;
  scale: number;
  /** 1 solid, 0 unseen. */
  opacity: number;
  readonly tint: MutableVec3;
  visible: boolean;
  /** Only its shade on the ground is drawn. */
  onlyShade: boolean;
  /** One's own arms, before the eye: drawn over all that stands there, and without any shade on the ground. */
  held: boolean;
  /** Light plays on the metal that one bone carries: a colour and how strong it is, 0 to 1. */
  gleam: { readonly colour: Vec3; readonly strength: number; readonly bone: number } | null;
  /** From rest to how it stands, in the body's own frame: three rows of four numbers for each bone. */
  readonly matrices: Float32Array;
  /** Whether it stood in the view of the last picture: what nobody sees need not be posed. */
  readonly inSight: boolean;
}

/** Flats of one record at many places that the caller steps by hand: `frame` selects the picture. */
export interface BillboardBatch extends Releasable {
  readonly archive: number;
  readonly record: number;
  /** Middles of the lower edges; the next frame shows them where they then are. */
  readonly positions: readonly MutableVec3[];
  /** For pictures that differ: each one's share of the size, 0 for none, and its frame. Whoever asks sees to them. */
  readonly each: readonly { size: number; frame: number }[];
  frame: number;
  visible: boolean;
}

export interface Light extends Releasable {
  readonly position: MutableVec3;
  readonly colour: MutableVec3;
  /** Metres it reaches. */
  radius: number;
  flickers: boolean;
  /** Held by the player: never left out when there are more lights than can be drawn. */
  carried: boolean;
}

// --- Pictures over the world

export interface OverlayPicture {
  readonly archive: number;
  readonly record: number;
  readonly frame: number;
  /** Place of the picture's middle lower edge: 0 to 1 from the left and from the bottom of the view. */
  readonly x: number;
  readonly y: number;
  /** Height as a share of the view's height. */
  readonly height: number;
  readonly mirrored: boolean;
  /** Colour of its metal or cloth; its own by default. */
  readonly dye?: number;
  /** Its metal gleams, and light plays around it: a colour and how strong it is, 0 to 1. */
  readonly gleam?: { readonly colour: Vec3; readonly strength: number } | null;
  /** Times as much of each colour as its light has. */
  readonly tint?: Vec3;
  /** How scratched and dented it looks, from 0 to 1. */
  readonly wear?: number;
  /** It keeps its own colours, whatever light there is. */
  readonly unlit?: boolean;
  /** As wide a part of the view as on a screen of four to three. */
  readonly stretched?: boolean;
}
