/**
 * The pieces of land, or of the sea over it, that a frame shows: whole map pixels, and squares of those near the eye.
 * All of one shape are one draw, however many there are.
 */

import { type FrameBlock, MOST_PIECES, PIECE_NUMBERS } from '../frameBlock';
import type { Gpu } from '../gl/gpu';
import type { Program } from '../gl/program';
import { type DetailLevel, firstPointOf } from './groundMesh';

/** Of the numbers of a piece those of its map pixel; then come its first point, and one that its program asks for. */
const PIXEL_NUMBERS = 6;

export const PIECE_GLSL = `
layout(std140) uniform Land {
  vec4 pieces[${MOST_PIECES * 2}];
};
uniform int firstPiece;

/** Where the map pixel stands, and its own number. */
vec4 standing() {
  return pieces[(firstPiece + gl_InstanceID) * 2];
}

/** Climates around, the first point, what the program wants to know besides. */
vec4 besides() {
  return pieces[(firstPiece + gl_InstanceID) * 2 + 1];
}
`;

/** In place of a square's number. */
export const WHOLE = -1;

export class GroundPieces {
  readonly #gpu: Gpu;
  readonly #block: FrameBlock;
  readonly #levels: readonly DetailLevel[];
  /** By shape: the squares of each level, then whole map pixels. */
  readonly #counts: Uint16Array;
  /** Where those of a shape lie in the frame's block, and where the next one goes. */
  readonly #firsts: Uint16Array;
  readonly #next: Uint16Array;
  readonly #shapes = new Uint8Array(MOST_PIECES);
  /** As they came. */
  readonly #data = new Float32Array(MOST_PIECES * PIECE_NUMBERS);
  #count = 0;
  #vao!: WebGLVertexArrayObject;

  constructor(gpu: Gpu, block: FrameBlock, levels: readonly DetailLevel[], indices: WebGLBuffer) {
    this.#gpu = gpu;
    this.#block = block;
    this.#levels = levels;
    this.#counts = new Uint16Array(levels.length * 2);
    this.#firsts = new Uint16Array(levels.length * 2);
    this.#next = new Uint16Array(levels.length * 2);
    this.restore(indices);
  }

  restore(indices: WebGLBuffer): void {
    const { gl } = this.#gpu;
    this.#vao = gl.createVertexArray();
    this.#gpu.bindCorners(this.#vao);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    this.#gpu.bindCorners(null);
  }

  get isEmpty(): boolean {
    return this.#count === 0;
  }

  clear(): void {
    this.#count = 0;
    this.#counts.fill(0);
  }

  /** The nearest first: those of a shape are drawn as they come, and what finds no room is left out. */
  add(pixel: Float32Array, level: number, square: number, besides: number): void {
    if (this.#block.pieces + this.#count === MOST_PIECES) return;
    const shape = square === WHOLE ? this.#levels.length + level : level;
    const index = this.#count++;
    this.#shapes[index] = shape;
    this.#counts[shape]!++;
    const at = index * PIECE_NUMBERS;
    for (let number = 0; number < PIXEL_NUMBERS; number++) this.#data[at + number] = pixel[number]!;
    this.#data[at + PIXEL_NUMBERS] = square === WHOLE ? 0 : firstPointOf(square);
    this.#data[at + PIXEL_NUMBERS + 1] = besides;
  }

  /** Writes them into the frame's block, by shape. */
  write(): void {
    const { land } = this.#block;
    for (let shape = 0; shape < this.#counts.length; shape++) {
      this.#firsts[shape] = this.#next[shape] = this.#block.pieces;
      this.#block.pieces += this.#counts[shape]!;
    }
    for (let index = 0; index < this.#count; index++) {
      const from = index * PIECE_NUMBERS;
      const to = this.#next[this.#shapes[index]!]!++ * PIECE_NUMBERS;
      for (let number = 0; number < PIECE_NUMBERS; number++) land[to + number] = this.#data[from + number]!;
    }
  }

  /** With a program in use; with their skirts, or the surface alone. */
  draw(program: Program, hasSkirts: boolean): void {
    const { gl } = this.#gpu;
    const firstPiece = program.place('firstPiece');
    this.#gpu.bindCorners(this.#vao);
    for (let shape = 0; shape < this.#counts.length; shape++) {
      const count = this.#counts[shape]!;
      if (count === 0) continue;
      const level = this.#levels[shape % this.#levels.length]!;
      const range = shape < this.#levels.length ? level.square : level.whole;
      gl.uniform1i(firstPiece, this.#firsts[shape]!);
      this.#gpu.drawMany(hasSkirts ? range.count : range.surface, range.first, count);
    }
  }
}
