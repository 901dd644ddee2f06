/**
 * The pieces of land, or of the sea over it, that a frame shows: whole map pixels, and squares of those near the eye.
 * All of one shape are one draw, however many there are.
 */

import { type FrameUniforms, MOST_PIECES, PIECE_NUMBERS } from '../frameBlock';
import type { Gpu } from '../gl/gpu';
import { type DetailLevel, firstPointOf, POINT_BITS, SHAPES } from './groundMesh';

/** Of the numbers of a piece those of its map pixel; then come its first point, and one that its program asks for. */
const PIXEL_NUMBERS = 6;

/** Whose pieces they are: where those of each shape begin stands in the block for both. */
export const LAND_KIND = { ground: 0, sea: 1 } as const;
const FIRSTS = Math.ceil((SHAPES * 2) / 4);

export const pieceGlsl = (kind: keyof typeof LAND_KIND) => `
layout(std140) uniform Land {
  vec4 firsts[${FIRSTS}];
  vec4 pieces[${MOST_PIECES * 2}];
};

int pieceAt() {
  int shape = (gl_VertexID >> ${POINT_BITS}) + ${LAND_KIND[kind] * SHAPES};
  return (int(firsts[shape >> 2][shape & 3]) + gl_InstanceID) * 2;
}

/** Where the map pixel stands, and its own number. */
vec4 standing() {
  return pieces[pieceAt()];
}

/** Climates around, the first point, what the program wants to know besides. */
vec4 besides() {
  return pieces[pieceAt() + 1];
}
`;

/** Both have as much room. */
const MOST = MOST_PIECES / 2;

/** In place of a square's number. */
export const WHOLE = -1;

export class GroundPieces {
  readonly #gpu: Gpu;
  readonly #block: FrameUniforms;
  readonly #levels: readonly DetailLevel[];
  readonly #kind: number;
  /** By shape. */
  readonly #counts = new Uint16Array(SHAPES);
  /** Where the next one of a shape goes in the frame's block. */
  readonly #next = new Uint16Array(SHAPES);
  readonly #shapes = new Uint8Array(MOST);
  /** As they came. */
  readonly #data = new Float32Array(MOST * PIECE_NUMBERS);
  #count = 0;
  #vao!: WebGLVertexArrayObject;

  constructor(
    gpu: Gpu,
    block: FrameUniforms,
    kind: keyof typeof LAND_KIND,
    levels: readonly DetailLevel[],
    indices: WebGLBuffer,
  ) {
    this.#gpu = gpu;
    this.#block = block;
    this.#kind = LAND_KIND[kind];
    this.#levels = levels;
    this.restore(indices);
  }

  restore(indices: WebGLBuffer): void {
    const { gl } = this.#gpu;
    this.#vao = gl.createVertexArray();
    this.#gpu.bindVertexArray(this.#vao);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    this.#gpu.bindVertexArray(null);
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
    if (this.#count === MOST) return;
    const shape = level * 2 + Number(square === WHOLE);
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
    const { land, firsts } = this.#block;
    for (let shape = 0; shape < SHAPES; shape++) {
      this.#next[shape] = this.#block.pieces;
      firsts[this.#kind * SHAPES + shape] = this.#block.pieces;
      this.#block.pieces += this.#counts[shape]!;
    }
    for (let index = 0; index < this.#count; index++) {
      const from = index * PIECE_NUMBERS;
      const to = this.#next[this.#shapes[index]!]!++ * PIECE_NUMBERS;
      for (let number = 0; number < PIECE_NUMBERS; number++) land[to + number] = this.#data[from + number]!;
    }
  }

  /** With their skirts, or the surface alone. */
  draw(hasSkirts: boolean): void {
    this.#gpu.bindVertexArray(this.#vao);
    for (let shape = 0; shape < SHAPES; shape++) {
      const count = this.#counts[shape]!;
      if (count === 0) continue;
      const level = this.#levels[shape >> 1]!;
      const range = shape & 1 ? level.whole : level.square;
      this.#gpu.drawManyWide(hasSkirts ? range.count : range.surface, range.first, count);
    }
  }
}
