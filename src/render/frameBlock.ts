/** What every program knows of the frame: one block of uniforms, written once a frame. */

import type { Gpu } from './gl/gpu';
import { BLOCK_BINDING } from './gl/program';
import type { View } from './view';

export const MAX_POINT_LIGHTS = 16;

/** The block's fields in floats from its start; each colour or direction takes four. */
const FIELD = {
  matrix: 0,
  eye: 16,
  source: 20,
  sunlight: 24,
  fromAbove: 28,
  fromBelow: 32,
  zenith: 36,
  away: 40,
  towards: 44,
  sun: 48,
  haze: 52,
  screen: 56,
  weather: 60,
  lights: 64,
  lightColours: 64 + MAX_POINT_LIGHTS * 4,
  shadow: 64 + MAX_POINT_LIGHTS * 8,
  shading: 64 + MAX_POINT_LIGHTS * 8 + 16,
  grades: 64 + MAX_POINT_LIGHTS * 8 + 20,
  drift: 64 + MAX_POINT_LIGHTS * 8 + 24,
  screenRay: 64 + MAX_POINT_LIGHTS * 8 + 28,
  cloudLit: 64 + MAX_POINT_LIGHTS * 8 + 40,
  cloudShade: 64 + MAX_POINT_LIGHTS * 8 + 44,
  masser: 64 + MAX_POINT_LIGHTS * 8 + 48,
  secunda: 64 + MAX_POINT_LIGHTS * 8 + 52,
  breakers: 64 + MAX_POINT_LIGHTS * 8 + 56,
} as const;
const FLOATS = FIELD.breakers + 4;
/** Where the land's block begins: any card takes a multiple of this. */
const LAND_AT = Math.ceil(FLOATS / 64) * 64;
/** Of the ground and the sea: where the pieces of each shape begin. */
const FIRSTS = 20;
/** Numbers that tell of a piece of land, and pieces that a frame may show. */
export const PIECE_NUMBERS = 8;
export const MOST_PIECES = 512;
type Field = keyof typeof FIELD;

export const FRAME_GLSL = `
layout(std140) uniform Frame {
  mat4 matrix;          // from metres around the eye to the screen
  vec4 eye;             // w: seconds
  vec4 source;          // towards the light that throws shadows; w: how many point lights
  vec4 sunlight;
  vec4 fromAbove;       // w: cloud cover
  vec4 fromBelow;       // w: cloud darkness
  vec4 zenith;          // w: stars
  vec4 away;            // w: 1 outdoors, 0 indoors
  vec4 towards;         // w: lightning
  vec4 sun;             // towards it; w: day
  vec4 haze;            // 1 / metres of sight, where the land's edge begins to fade, where it ends, submerged
  vec4 screen;          // size in pixels, 1 / size
  vec4 weather;         // wind east, wind north, wetness, snow
  vec4 lights[${MAX_POINT_LIGHTS}];        // around the eye; w: reach
  vec4 lightColours[${MAX_POINT_LIGHTS}];
  mat4 shadow;          // from metres around the eye to the shadow map
  vec4 shading;         // 1 with shadows; share of windows with a lamp behind them; snow on roofs
  vec4 grades;          // what the player wants: plants that sway, detail of clouds (0 to 2), water (-1 flat, 0 dull, 1 mirrors), sky (0 a colour, 2 with high clouds)
  vec4 drift;           // how far the wind has carried the clouds, east and north
  mat3 screenRay;       // right, up and ahead, as long as the view is wide, high and deep
  vec4 cloudLit;        // w: how soft their edges are
  vec4 cloudShade;
  vec4 masser;          // towards the moons
  vec4 secunda;
  vec4 breakers;        // how far they have come on, where they are full, where they begin (metres from the shore)
};
`;

export class FrameBlock {
  readonly data = new Float32Array(LAND_AT + FIRSTS + MOST_PIECES * PIECE_NUMBERS);
  readonly firsts = this.data.subarray(LAND_AT, LAND_AT + FIRSTS);
  /** The pieces of land that are in sight, and of the sea. */
  readonly land = this.data.subarray(LAND_AT + FIRSTS);
  /** How many of them are taken. */
  pieces = 0;
  /** The card has other pieces. */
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

  set(field: Field, x: number, y: number, z: number, w: number): void {
    const at = FIELD[field];
    this.data[at] = x;
    this.data[at + 1] = y;
    this.data[at + 2] = z;
    this.data[at + 3] = w;
  }

  setColour(field: Field, colour: ArrayLike<number>, w: number): void {
    this.set(field, colour[0]!, colour[1]!, colour[2]!, w);
  }

  setLast(field: Field, w: number): void {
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

  /** What the air looks like where nothing stands in it. */
  get emptiness(): readonly [red: number, green: number, blue: number] {
    const at = FIELD.away;
    return [Math.sqrt(this.data[at]!), Math.sqrt(this.data[at + 1]!), Math.sqrt(this.data[at + 2]!)];
  }

  /** Position around the eye. */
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

  coverRoofs(snow: number): void {
    this.data[FIELD.shading + 2] = snow;
  }

  get throwsShadows(): boolean {
    return this.data[FIELD.shading]! > 0;
  }

  hideShadow(): void {
    this.data[FIELD.shading] = 0;
  }

  /** Nobody else binds a buffer of uniforms: it stays where it is. */
  upload(): void {
    const { gl } = this.#gpu;
    const length = this.isLandNew ? LAND_AT + FIRSTS + this.pieces * PIECE_NUMBERS : FLOATS;
    gl.bufferSubData(gl.UNIFORM_BUFFER, 0, this.data, 0, length);
    this.isLandNew = false;
  }
}
