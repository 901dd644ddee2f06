/** Vertex format of sprites: four equal vertices each, which the shader tells apart by their number. */

import { vertexLayout } from '../../core/vertexLayout';
import { ATLAS_GRID, type AtlasRecord, type AtlasRect } from '../textures/atlas';

export const SPRITE = vertexLayout({
  foot: 'float32x3',
  size: 'float32x2',
  rect: 'uint16x4', // x, y, width, height on its layer
  playing: 'uint8x4', // frames, frames per second, columns between frames / ATLAS_GRID, unused
  kind: 'uint8x4', // layer, flags, lean east, lean north
  tint: 'unorm8x4', // w: opacity
});
const { size: SIZE, rect: RECT, playing: PLAYING, kind: KIND, tint: TINT } = SPRITE.at;
const WORDS = SPRITE.bytes / 4;

export const SPRITE_FLAGS = {
  glows: 1,
  mirrored: 2,
  /** Bends with the wind. */
  sways: 4,
  /** Touches the ground, and has a contact shadow. */
  stands: 8,
  /** Too small to be seen from afar. */
  fades: 16,
  /** Only its contact shadow is drawn. */
  onlyShade: 32,
  /** Smoke: more transparent towards its top. */
  thins: 64,
} as const;

/** Slope of the ground as a byte: 128 is level, 64 units are a slope of 1. */
export function leanByte(slope: number): number {
  return Math.min(Math.max(Math.round(slope * 64) + 128, 0), 255);
}

export class SpriteWriter {
  count = 0;
  bytes: Uint8Array;
  #floats: Float32Array;
  #shorts: Uint16Array;

  constructor(capacity: number) {
    this.bytes = new Uint8Array(0);
    this.#floats = new Float32Array(0);
    this.#shorts = new Uint16Array(0);
    this.#grow(capacity);
  }

  get capacity(): number {
    return this.bytes.length / (SPRITE.bytes * 4);
  }

  /** Bytes of the sprites written so far. */
  get used(): number {
    return this.count * SPRITE.bytes * 4;
  }

  #grow(capacity: number): void {
    const bytes = new Uint8Array(capacity * SPRITE.bytes * 4);
    bytes.set(this.bytes);
    this.bytes = bytes;
    this.#floats = new Float32Array(bytes.buffer);
    this.#shorts = new Uint16Array(bytes.buffer);
  }

  /**
   * `places` has x, y and z from index `from` on; `size` is width, height and opacity. Typed arrays, because separate
   * numbers would be garbage for each person in each frame.
   */
  add(
    places: ArrayLike<number>,
    from: number,
    size: ArrayLike<number>,
    rect: AtlasRect,
    playing: AtlasRecord | null,
    flags: number,
    leanEast: number,
    leanNorth: number,
    tint: ArrayLike<number>,
  ): void {
    if (this.count === this.capacity) this.#grow(this.capacity * 2);
    const first = this.count++ * SPRITE.bytes * 4;
    const at = first / 4;
    for (let axis = 0; axis < 3; axis++) this.#floats[at + axis] = places[from + axis]!;
    this.#floats[at + SIZE / 4] = size[0]!;
    this.#floats[at + SIZE / 4 + 1] = size[1]!;
    const short = (first + RECT) / 2;
    this.#shorts[short] = rect.x;
    this.#shorts[short + 1] = rect.y;
    this.#shorts[short + 2] = rect.width;
    this.#shorts[short + 3] = rect.height;
    const moves = playing !== null && playing.stride > 0;
    this.bytes[first + PLAYING] = moves ? playing.frames.length : 1;
    this.bytes[first + PLAYING + 1] = moves ? playing.framesPerSecond : 0;
    this.bytes[first + PLAYING + 2] = moves ? playing.stride / ATLAS_GRID : 0;
    this.bytes[first + KIND] = rect.layer;
    this.bytes[first + KIND + 1] = flags;
    this.bytes[first + KIND + 2] = leanEast;
    this.bytes[first + KIND + 3] = leanNorth;
    for (let i = 0; i < 3; i++) this.bytes[first + TINT + i] = Math.min(255, tint[i]! * 255);
    this.bytes[first + TINT + 3] = size[2]! * 255;
    this.#floats.copyWithin(at + WORDS, at, at + WORDS);
    this.#floats.copyWithin(at + WORDS * 2, at, at + WORDS * 2);
  }
}

/** Shifts all positions. */
export function moveSprites(bytes: Uint8Array, dx: number, dy: number, dz: number): void {
  const floats = new Float32Array(bytes.buffer);
  for (let at = 0; at < floats.length; at += WORDS) {
    floats[at]! += dx;
    floats[at + 1]! += dy;
    floats[at + 2]! += dz;
  }
}

/** The first of the four equal vertices of each sprite. */
export function firstVertices(bytes: Uint8Array): Uint8Array {
  const vertices = new Uint8Array(bytes.length / 4);
  for (let at = 0; at < vertices.length; at += SPRITE.bytes)
    vertices.set(bytes.subarray(at * 4, at * 4 + SPRITE.bytes), at);
  return vertices;
}

/** The opposite of `firstVertices`. */
export function fourTimes(vertices: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(vertices.length * 4);
  for (let at = 0; at < bytes.length; at += SPRITE.bytes) {
    const from = Math.floor(at / SPRITE.bytes / 4) * SPRITE.bytes;
    bytes.set(vertices.subarray(from, from + SPRITE.bytes), at);
  }
  return bytes;
}

/** Two triangles for each four vertices. */
export function spriteIndices(count: number): Uint32Array {
  const indices = new Uint32Array(count * 6);
  for (let at = 0, first = 0; at < indices.length; at += 6, first += 4) {
    indices[at] = first;
    indices[at + 1] = first + 1;
    indices[at + 2] = first + 2;
    indices[at + 3] = first + 2;
    indices[at + 4] = first + 1;
    indices[at + 5] = first + 3;
  }
  return indices;
}
