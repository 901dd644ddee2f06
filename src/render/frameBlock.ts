/** Uniforms that all programs share: one uniform block, written once a frame. */

import type { Gpu } from './gl/gpu';
import { BLOCK_BINDING } from './gl/program';
import type { View } from './view';

export const MAX_POINT_LIGHTS = 16;

/** Floats that each type takes in std140 layout. Other types would need padding between the fields. */
const FLOATS_OF = { vec4: 4, mat3: 12, mat4: 16 } as const;

/** The fields in order; arrays with their length. */
const FIELDS = {
  matrix: ['mat4'], // clip space from metres around the eye
  eye: ['vec4'], // w: seconds
  source: ['vec4'], // direction to the light that throws shadows; w: number of point lights
  sunlight: ['vec4'],
  fromAbove: ['vec4'], // w: cloud cover
  fromBelow: ['vec4'], // w: cloud darkness
  zenith: ['vec4'], // w: stars
  away: ['vec4'], // w: 1 outdoors, 0 indoors
  towards: ['vec4'], // w: lightning
  sun: ['vec4'], // direction to it; w: day
  haze: ['vec4'], // 1 / visibility in metres, distance where land begins to fade, where it ends, 1 under water
  screen: ['vec4'], // size in pixels, 1 / size
  weather: ['vec4'], // wind east, wind north, wetness, snow
  lights: ['vec4', MAX_POINT_LIGHTS], // position around the eye; w: reach
  lightColours: ['vec4', MAX_POINT_LIGHTS],
  shadow: ['mat4'], // shadow map from metres around the eye
  shading: ['vec4'], // 1 with shadows; fraction of windows that are lit; snow on roofs
  /**
   * The player's settings: plants that sway, detail of clouds (0 to 2), water (-1 flat, 0 without reflections, 1 with
   * them), sky (0 only a colour, 2 with high clouds).
   */
  grades: ['vec4'],
  drift: ['vec4'], // how far the wind has moved the clouds, east and north
  screenRay: ['mat3'], // right, up and ahead, scaled by the half width, half height and depth of the view
  cloudLit: ['vec4'], // w: how soft their edges are
  cloudShade: ['vec4'],
  masser: ['vec4'], // direction to the moons
  secunda: ['vec4'],
  // phase, distance from the shore up to which they have full height, distance where they begin (metres)
  breakers: ['vec4'],
} as const satisfies Record<string, readonly [type: keyof typeof FLOATS_OF, count?: number]>;
type Field = keyof typeof FIELDS;
/** Fields that are one vec4. */
type VectorField = {
  [Name in Field]: (typeof FIELDS)[Name] extends readonly ['vec4'] ? Name : never;
}[Field];

/** Offset of each field, in floats. */
const FIELD = {} as Record<Field, number>;
let floats = 0;
let declarations = '';
for (const [name, [type, count]] of Object.entries<readonly [keyof typeof FLOATS_OF, number?]>(FIELDS)) {
  FIELD[name as Field] = floats;
  floats += FLOATS_OF[type] * (count ?? 1);
  declarations += `  ${type} ${name}${count === undefined ? '' : `[${count}]`};\n`;
}
const FLOATS = floats;

export const FRAME_GLSL = `
layout(std140) uniform Frame {
${declarations}};
`;

/** Offset of the land's block: every GPU accepts a multiple of 64 floats. */
const LAND_AT = Math.ceil(FLOATS / 64) * 64;
/** Floats for the first piece of each shape, for each kind of land and for the sea. */
const FIRSTS = 32;
/** Floats of a piece of land, and the most pieces in a frame. */
export const PIECE_NUMBERS = 8;
export const MAX_PIECES = 512;

export class FrameUniforms {
  readonly data = new Float32Array(LAND_AT + FIRSTS + MAX_PIECES * PIECE_NUMBERS);
  readonly firsts = this.data.subarray(LAND_AT, LAND_AT + FIRSTS);
  /** The pieces of land and sea in view. */
  readonly land = this.data.subarray(LAND_AT + FIRSTS);
  /** Number of pieces in `land`. */
  pieces = 0;
  /** `land` has changed and must be uploaded. */
  isLandNew = false;
  readonly #gpu: Gpu;
  #buffer!: WebGLBuffer;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    const { gl } = this.#gpu;
    this.#buffer = gl.createBuffer();
    gl.bindBuffer(gl.UNIFORM_BUFFER, this.#buffer);
    gl.bufferData(gl.UNIFORM_BUFFER, this.data.byteLength, gl.DYNAMIC_DRAW);
    const { BYTES_PER_ELEMENT: bytes } = this.data;
    gl.bindBufferRange(gl.UNIFORM_BUFFER, BLOCK_BINDING.Frame, this.#buffer, 0, FLOATS * bytes);
    gl.bindBufferRange(
      gl.UNIFORM_BUFFER,
      BLOCK_BINDING.Land,
      this.#buffer,
      LAND_AT * bytes,
      this.data.byteLength - LAND_AT * bytes,
    );
    this.isLandNew = true;
  }

  set(field: VectorField, x: number, y: number, z: number, w: number): void {
    const at = FIELD[field];
    this.data[at] = x;
    this.data[at + 1] = y;
    this.data[at + 2] = z;
    this.data[at + 3] = w;
  }

  setColour(field: VectorField, colour: ArrayLike<number>, w: number): void {
    this.set(field, colour[0]!, colour[1]!, colour[2]!, w);
  }

  setLast(field: VectorField, w: number): void {
    this.data[FIELD[field] + 3] = w;
  }

  setView(view: View, seconds: number): void {
    for (let at = 0; at < 16; at++) this.data[FIELD.matrix + at] = view.matrix[at]!;
    this.set('eye', view.eye[0]!, view.eye[1]!, view.eye[2]!, seconds);
    for (let axis = 0; axis < 3; axis++) {
      const at = FIELD.screenRay + axis;
      this.data[at] = view.right[axis]! * view.tanX;
      this.data[at + 4] = view.up[axis]! * view.tanY;
      this.data[at + 8] = view.forward[axis]!;
    }
  }

  /** Colour of the air at the horizon, as the screen shows it: the background of the frame. */
  get background(): readonly [red: number, green: number, blue: number] {
    const at = FIELD.away;
    return [Math.sqrt(this.data[at]!), Math.sqrt(this.data[at + 1]!), Math.sqrt(this.data[at + 2]!)];
  }

  /** `x`, `y` and `z` count from the eye. */
  setLight(
    index: number,
    x: number,
    y: number,
    z: number,
    reach: number,
    colour: ArrayLike<number>,
    strength: number,
  ): void {
    const at = FIELD.lights + index * 4;
    this.data[at] = x;
    this.data[at + 1] = y;
    this.data[at + 2] = z;
    this.data[at + 3] = reach;
    const colours = FIELD.lightColours + index * 4;
    for (let i = 0; i < 3; i++) this.data[colours + i] = colour[i]! * strength;
  }

  setShadow(matrix: Float32Array, strength: number): void {
    this.data.set(matrix, FIELD.shadow);
    this.data[FIELD.shading] = strength;
  }

  lightWindows(share: number): void {
    this.data[FIELD.shading + 1] = share;
  }

  /** Fraction of windows that are lit. */
  get litWindows(): number {
    return this.data[FIELD.shading + 1]!;
  }

  coverRoofs(snow: number): void {
    this.data[FIELD.shading + 2] = snow;
  }

  get throwsShadows(): boolean {
    return this.data[FIELD.shading]! > 0;
  }

  hideShadow(): void {
    this.data[FIELD.shading] = 0;
  }

  /** Nothing else binds a uniform buffer, so this one is still bound. */
  upload(): void {
    const { gl } = this.#gpu;
    const length = this.isLandNew ? LAND_AT + FIRSTS + this.pieces * PIECE_NUMBERS : FLOATS;
    gl.bufferSubData(gl.UNIFORM_BUFFER, 0, this.data, 0, length);
    this.isLandNew = false;
  }
}
