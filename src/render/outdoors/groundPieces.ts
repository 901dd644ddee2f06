/**
 * The pieces of land, or of the sea over it, that a frame shows: whole map pixels, and squares of near ones. All
 * pieces of one shape are one draw.
 */

import { type FrameUniforms, MAX_PIECES, PIECE_NUMBERS } from '../frameBlock';
import { InstancedDrawList } from '../gl/drawList';
import type { Gpu } from '../gl/gpu';
import { type DetailLevel, firstPointOf, type GroundShape, POINT_BITS, SHAPES } from './groundMesh';

/** Numbers of a piece that come from its map pixel. Its first vertex and one value for the program follow. */
const PIXEL_NUMBERS = 6;

/** Land and sea share a uniform block. Each kind has its own part of `firsts`, the first piece of each shape. */
const LAND_KINDS = ['plain', 'varied', 'sea'] as const;
export type LandKind = (typeof LAND_KINDS)[number];
const FIRSTS = Math.ceil((SHAPES * LAND_KINDS.length) / 4);

export const pieceGlsl = (kind: LandKind) => `
layout(std140) uniform Land {
  vec4 firsts[${FIRSTS}];
  vec4 pieces[${MAX_PIECES * 2}];
};

int pieceAt() {
  int shape = (gl_VertexID >> ${POINT_BITS}) + ${LAND_KINDS.indexOf(kind) * SHAPES};
  return (int(firsts[shape >> 2][shape & 3]) + gl_InstanceID) * 2;
}

/** Position of the map pixel; w: its number. */
vec4 standing() {
  return pieces[pieceAt()];
}

/** Climates around it, first vertex, value for the program. */
vec4 besides() {
  return pieces[pieceAt() + 1];
}
`;

/** The same limit for all kinds. */
const MAX_PER_KIND = Math.floor(MAX_PIECES / LAND_KINDS.length);

/** Passed instead of a square's number. */
export const WHOLE_PIXEL = -1;

export class GroundPieces {
  readonly #gpu: Gpu;
  readonly #block: FrameUniforms;
  readonly #kind: number;
  /** The sea's surface has none. */
  readonly #hasSkirts: boolean;
  /** Indices of each shape. */
  readonly #ranges: readonly GroundShape[];
  /** Number of pieces of each shape. */
  readonly #counts = new Uint16Array(SHAPES);
  /** Index in the frame's block for the next piece of each shape. */
  readonly #next = new Uint16Array(SHAPES);
  readonly #shapes = new Uint8Array(MAX_PER_KIND);
  /** In the order of `add`. */
  readonly #data = new Float32Array(MAX_PER_KIND * PIECE_NUMBERS);
  #count = 0;
  readonly #draws = new InstancedDrawList(SHAPES);

  constructor(gpu: Gpu, block: FrameUniforms, kind: LandKind, levels: readonly DetailLevel[]) {
    this.#gpu = gpu;
    this.#block = block;
    this.#kind = LAND_KINDS.indexOf(kind);
    this.#hasSkirts = kind !== 'sea';
    this.#ranges = levels.flatMap(({ square, whole }) => [square, whole]);
  }

  get isEmpty(): boolean {
    return this.#count === 0;
  }

  clear(): void {
    this.#count = 0;
    this.#counts.fill(0);
  }

  /** Add the nearest first: pieces of a shape are drawn in this order, and those beyond the limit are left out. */
  add(pixel: Float32Array, level: number, square: number, besides: number): void {
    if (this.#count === MAX_PER_KIND) return;
    const shape = level * 2 + Number(square === WHOLE_PIXEL);
    const index = this.#count++;
    this.#shapes[index] = shape;
    this.#counts[shape]!++;
    const at = index * PIECE_NUMBERS;
    for (let number = 0; number < PIXEL_NUMBERS; number++) this.#data[at + number] = pixel[number]!;
    this.#data[at + PIXEL_NUMBERS] = square === WHOLE_PIXEL ? 0 : firstPointOf(square);
    this.#data[at + PIXEL_NUMBERS + 1] = besides;
  }

  /** Writes the pieces into the frame's block, sorted by shape. */
  write(): void {
    const { land, firsts } = this.#block;
    this.#draws.clear();
    for (let shape = 0; shape < SHAPES; shape++) {
      const count = this.#counts[shape]!;
      if (count === 0) continue;
      this.#next[shape] = this.#block.pieces;
      firsts[this.#kind * SHAPES + shape] = this.#block.pieces;
      this.#block.pieces += count;
      const range = this.#ranges[shape]!;
      this.#draws.add(range.first, this.#hasSkirts ? range.count : range.surface, count);
    }
    for (let index = 0; index < this.#count; index++) {
      const from = index * PIECE_NUMBERS;
      const to = this.#next[this.#shapes[index]!]!++ * PIECE_NUMBERS;
      for (let number = 0; number < PIECE_NUMBERS; number++) land[to + number] = this.#data[from + number]!;
    }
  }

  draw(mesh: WebGLVertexArrayObject): void {
    this.#gpu.bindVertexArray(mesh);
    this.#gpu.drawInstancedList(this.#draws);
  }
}
