/**
 * Data types of 3D bodies. Units are metres; the origin is between the feet, the body faces +z, x is to its left, y is
 * up. Colours are ramps and shades (`core/codes/ramps`), so that dyes work as on textures.
 */

import type { PlayerLayer } from '../../core/codes/players';
import type { Gender, RaceKey } from '../../core/codes/races';
import type { Ramp } from '../../core/codes/ramps';
import type { Vec3 } from '../../core/units';

export type Turn = readonly [x: number, y: number, z: number, w: number];

export interface Bone {
  readonly name: string;
  /** Index of the parent bone, always lower than its own; -1 for the root. */
  readonly parent: number;
  /** Rest position, relative to the parent. */
  readonly position: Vec3;
  readonly turn: Turn;
}

export interface Skeleton {
  readonly bones: readonly Bone[];
}

/** An animation: the rotation of each bone in each keyframe. */
export interface Clip {
  readonly name: string;
  readonly seconds: number;
  readonly repeats: boolean;
  /** Metres per second at which feet on the ground do not slide; 0 if the body does not move forward. */
  readonly pace: number;
  /** Number of keyframes, evenly spaced from 0 to `seconds`. */
  readonly moments: number;
  /** A quaternion for each bone of each keyframe, relative to the bone's parent. */
  readonly turns: Float32Array;
  /** Position of the root bone in each keyframe. */
  readonly places: Float32Array;
}

/** Vertices in the rest pose. */
export interface SkinMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  /**
   * Four bytes per vertex: ramp and surface (ramp + 16 * index in GRAINS), shade times 16, effect of light, gloss (both
   * 0 to 255). A triangle has the ramp and surface of its last vertex.
   */
  readonly looks: Uint8Array;
  /** Four bones per vertex, and their weights, which add up to 255. */
  readonly bones: Uint8Array;
  readonly shares: Uint8Array;
  /** Counter-clockwise seen from their front, as in `CpuMesh`. */
  readonly triangles: Uint16Array;
}

/** Surface patterns, by the index in `looks`. */
export const GRAINS = [
  'smooth',
  'cloth',
  'fur',
  'metal',
  'hide',
  'wood',
  'stone',
  'scales',
  'hair',
  'feathers',
] as const;

/** Replaces one ramp with another, and changes the brightness by `lighter` shades. */
export interface Dye {
  readonly from: Ramp;
  readonly to: Ramp;
  readonly lighter: number;
  /** Its surface pattern instead of the model's own, and a factor on how much it shines. */
  readonly finish?: Finish | undefined;
}

export interface Finish {
  readonly grain: (typeof GRAINS)[number];
  readonly shine: number;
}

/** Description of the person to build. */
export interface BodyLook {
  readonly race: RaceKey;
  readonly gender: Gender;
  /** One of ten for each race and gender. */
  readonly face: number;
  /** Has the skin of a vampire. */
  readonly isPale?: boolean;
  /** From the skin outwards. */
  readonly worn: readonly { readonly layer: PlayerLayer; readonly dye: Dye | null }[];
  /** Weapons hang at the hip or on the back instead of being held. */
  readonly sheathed: boolean;
}

/** A riding animal, with its own bones, animations and mesh. */
export interface Mount {
  readonly skeleton: Skeleton;
  readonly clips: ReadonlyMap<string, Clip>;
  readonly mesh: SkinMesh;
}

/** All body parts from the player's files. */
export interface BodyStock {
  readonly skeleton: Skeleton;
  readonly clips: ReadonlyMap<string, Clip>;
  /** Races with a body. */
  readonly peoples: readonly string[];
  /** Null in files without a horse. */
  readonly horse: Mount | null;
  dress(look: BodyLook): Promise<SkinMesh>;
}
