/**
 * Bodies in the round, as everybody knows them who dresses, moves or draws them. Metres; a body stands on 0, 0, 0, looks
 * along z, its own left is x, up is y. Its colours are ramps and shades (`core/codes/ramps`), so that dyes fit it as they
 * fit pictures.
 */

import type { PlayerLayer } from '../../core/codes/players';
import type { Gender, RaceKey } from '../../core/codes/races';
import type { Ramp } from '../../core/codes/ramps';
import type { Vec3 } from '../../core/units';

export type Turn = readonly [x: number, y: number, z: number, w: number];

export interface Bone {
  readonly name: string;
  /** Place in the list of the bone that carries it, which stands before it; -1 for the first. */
  readonly parent: number;
  /** At rest, as seen from its parent. */
  readonly position: Vec3;
  readonly turn: Turn;
}

export interface Skeleton {
  readonly bones: readonly Bone[];
}

/** One movement: how each bone is turned, from moment to moment. */
export interface Clip {
  readonly name: string;
  readonly seconds: number;
  readonly repeats: boolean;
  /** Metres a second at which feet that touch the ground stay where they are; 0 where one stands. */
  readonly pace: number;
  /** Moments at even distances, the first at 0 and the last at `seconds`. */
  readonly moments: number;
  /** Four numbers for each bone of each moment, as seen from the bone's parent. */
  readonly turns: Float32Array;
  /** Where the first bone is in each moment. */
  readonly places: Float32Array;
}

/** Corners are as they stand at rest. */
export interface SkinMesh {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  /**
   * Four bytes a corner: ramp and grain (ramp + 16 * grain), shade times 16, how much light counts, how much it shines
   * (both in shares of 255). A triangle has the ramp and the grain of its last corner.
   */
  readonly looks: Uint8Array;
  /** Four bones a corner, and their shares, which make 255 together. */
  readonly bones: Uint8Array;
  readonly shares: Uint8Array;
  /** Counter-clockwise as seen from their front, as in `CpuMesh`. */
  readonly triangles: Uint16Array;
}

/** How a surface breaks the light, by the numbers that `looks` names. */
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

/** One ramp in place of another, and by how many shades it is lighter. */
export interface Dye {
  readonly from: Ramp;
  readonly to: Ramp;
  readonly lighter: number;
}

/** Whom to put together. */
export interface BodyLook {
  readonly race: RaceKey;
  readonly gender: Gender;
  /** One of the ten of a people and sex. */
  readonly face: number;
  /** From the skin outwards. */
  readonly worn: readonly { readonly layer: PlayerLayer; readonly dye: Dye | null }[];
  /** Arms hang at the hip or on the back instead of being held. */
  readonly sheathed: boolean;
}

/** What riders sit on: bones, movements and a mesh of its own. */
export interface Mount {
  readonly skeleton: Skeleton;
  readonly clips: ReadonlyMap<string, Clip>;
  readonly mesh: SkinMesh;
}

/** All that bodies are made of, out of the player's files. */
export interface BodyStock {
  readonly skeleton: Skeleton;
  readonly clips: ReadonlyMap<string, Clip>;
  /** Whose bodies there are. */
  readonly peoples: readonly string[];
  /** Null in files that know nobody but people. */
  readonly horse: Mount | null;
  dress(look: BodyLook): Promise<SkinMesh>;
}
