/** Merges static models into one mesh, with one run of triangles for each array texture. */

import type { CpuMesh, SubMesh } from '../../assets/records';
import { LIT_WINDOWS } from '../../core/codes/textures';
import type { Steps } from '../../core/steps';
import type { Vec3 } from '../../core/units';
import { vertexLayout } from '../../core/vertexLayout';
import { hashPoint } from '../../land/ground/noise';
import type { Sheet, SheetPlace } from '../textures/sheets';
import type { PlacedMesh } from '../types';

export const MODEL_VERTICES = vertexLayout({
  position: 'float32x3',
  normal: 'snorm8x4', // w: random number, the same for all vertices of a window pane
  uv: 'float32x2',
  /**
   * Layer, frames, frames per second and flags. A window has the layer of its lit version instead of the frames per
   * second. The sheet's index is in the bits above the flags.
   */
  picture: 'uint8x4',
});
const { normal: NORMAL, uv: UV, picture: PICTURE } = MODEL_VERTICES.at;
export const MODEL_FLAGS = { glows: 1, window: 2 } as const;
export const SHEET_SHIFT = 2;

export interface IndexRange {
  readonly firstIndex: number;
  readonly count: number;
}

/** Triangles sorted by cell, so that cells outside the view can be left out. */
export interface CellRange extends IndexRange {
  /** Offsets of each cell's triangles within the range, and the end of the last. */
  readonly cells: readonly number[];
}

export interface BatchRun extends CellRange {
  readonly sheet: Sheet;
  readonly holes: boolean;
}

export interface BatchMesh {
  readonly vertices: ArrayBuffer;
  /** Indices of the runs, followed by the simplified version for far away. */
  readonly indices: Uint32Array;
  readonly runs: readonly BatchRun[];
  readonly far: { readonly solid: CellRange; readonly holed: CellRange };
  /** Lowest and highest vertex. */
  readonly box: Float32Array;
  /** Boxes of the cells, one after the other. */
  readonly cells: Float32Array;
  /** Windows that can be lit, PANE_NUMBERS each: the middle, the normal's x and z, and the random number. */
  readonly panes: Float32Array;
}

export const PANE_NUMBERS = 6;

/** Returns the texture key for an archive and record, after the swaps for season, climate or settings. */
export function pairKeyRemap(
  remap: ReadonlyMap<string, string>,
): (archive: number, record: number) => string {
  return (archive, record) => {
    const key = `${archive}_${record}`;
    return remap.get(key) ?? key;
  };
}

interface Piece {
  readonly cell: number;
  readonly mesh: CpuMesh;
  readonly matrix: ArrayLike<number>;
  readonly subMesh: SubMesh;
  readonly place: SheetPlace;
  /** The lit version of a window. */
  readonly lit: SheetPlace | null;
}

/** The batch is divided into this many cells along a side. Each model is in one cell. */
const CELLS = 3;

/** Returns a function that finds the cell of a model by its position. */
function cellsOf(meshes: readonly PlacedMesh[]): (matrix: ArrayLike<number>) => number {
  const along = (axis: 12 | 14) => {
    let [least, most] = [Infinity, -Infinity];
    for (const { matrix } of meshes) {
      least = Math.min(least, matrix[axis]!);
      most = Math.max(most, matrix[axis]!);
    }
    const step = (most - least) / CELLS || 1;
    return (matrix: ArrayLike<number>) => Math.min(CELLS - 1, Math.floor((matrix[axis]! - least) / step));
  };
  const [east, north] = [along(12), along(14)];
  return (matrix) => east(matrix) * CELLS + north(matrix);
}

/** Triangles that are merged in one step. */
const TRIANGLES_PER_STEP = 1200;

export function* buildBatch(
  meshes: readonly PlacedMesh[],
  placeOf: (key: string) => SheetPlace,
  keyOf: (archive: number, record: number) => string,
): Steps<BatchMesh> {
  const pieces = new Map<string, Piece[]>();
  let corners = 0;
  const cellOf = cellsOf(meshes);
  for (const { mesh, matrix, swaps } of meshes) {
    const cell = cellOf(matrix);
    for (const subMesh of mesh.subMeshes) {
      const common = keyOf(subMesh.textureArchive, subMesh.textureRecord);
      const key = swaps?.get(common) ?? common;
      const place = placeOf(key);
      const litKey = LIT_WINDOWS.get(key);
      const lit = litKey === undefined ? null : placeOf(litKey);
      const piece = { cell, mesh, matrix, subMesh, place, lit: lit?.sheet === place.sheet ? lit : null };
      const run = `${place.sheet.index} ${place.holes}`;
      const list = pieces.get(run);
      if (list) list.push(piece);
      else pieces.set(run, [piece]);
      corners += subMesh.primitiveCount * 3;
      // The first use of a texture decodes it.
      yield;
    }
  }
  const writer = new BatchWriter(corners);
  const runs: BatchRun[] = [];
  let rest = TRIANGLES_PER_STEP * 3;
  const holed = (list: readonly Piece[]) => Number(list[0]!.place.holes);
  for (const list of [...pieces.values()].sort((a, b) => holed(a) - holed(b))) {
    const { sheet, holes } = list[0]!.place;
    const firstIndex = writer.indexCount;
    const cells = [0];
    for (let cell = 0; cell < CELLS * CELLS; cell++) {
      writer.begin(cell, holes);
      for (const piece of list) {
        if (piece.cell !== cell) continue;
        writer.add(piece);
        if (writer.indexCount < rest) continue;
        rest = writer.indexCount + TRIANGLES_PER_STEP * 3;
        yield;
      }
      cells.push(writer.indexCount - firstIndex);
    }
    runs.push({ sheet, holes, firstIndex, count: writer.indexCount - firstIndex, cells });
  }
  yield;
  return writer.finish(runs);
}

/**
 * Square metres: smaller triangles, such as the sides of beams and sills, are left out from afar, where they are
 * smaller than two pixels. Round shapes consist of such triangles: if they are more than this fraction of a surface,
 * all stay.
 */
const DETAIL_M2 = 0.1;
const MAX_DETAIL_FRACTION = 0.12;

/** For the current piece: the index that each vertex was written to. */
let written = new Int32Array(1024);

/** The simplified triangles of one cell in one run. */
interface FarPart {
  readonly cell: number;
  readonly holes: boolean;
  readonly first: number;
}

class BatchWriter {
  indexCount = 0;
  #farCount = 0;
  readonly #farParts: FarPart[] = [];
  readonly #panes: number[] = [];
  #vertexCount = 0;
  readonly #indices: Uint32Array;
  readonly #far: Uint32Array;
  readonly #bytes: ArrayBuffer;
  readonly #floats: Float32Array;
  readonly #signed: Int8Array;
  readonly #unsigned: Uint8Array;
  readonly #boxes = Array.from(
    { length: CELLS * CELLS },
    () => new Float32Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]),
  );
  /** Box of the current cell. */
  #box = this.#boxes[0]!;

  constructor(corners: number) {
    this.#indices = new Uint32Array(corners);
    this.#far = new Uint32Array(corners);
    this.#bytes = new ArrayBuffer(corners * MODEL_VERTICES.bytes);
    this.#floats = new Float32Array(this.#bytes);
    this.#signed = new Int8Array(this.#bytes);
    this.#unsigned = new Uint8Array(this.#bytes);
  }

  begin(cell: number, holes: boolean): void {
    this.#box = this.#boxes[cell]!;
    this.#farParts.push({ cell, holes, first: this.#farCount });
  }

  add(piece: Piece): void {
    const { mesh, subMesh } = piece;
    // Vertices that several triangles of the sub-mesh share are written once.
    const first = this.#vertexCount;
    const vertices = mesh.positions.length / 3;
    if (written.length < vertices) written = new Int32Array(vertices * 2);
    written.fill(-1, 0, vertices);
    const detail = detailOf(mesh, subMesh);
    const squares = squaredScale(piece.matrix);
    for (let corner = 0; corner < subMesh.primitiveCount * 3; corner++) {
      const vertex = mesh.indices[subMesh.startIndex + corner]!;
      let index = written[vertex]!;
      if (index < first) {
        index = this.#vertexCount++;
        written[vertex] = index;
        this.#write(index, vertex, piece, squares, Math.floor(corner / 6));
      }
      this.#indices[this.indexCount++] = index;
      if (piece.lit && corner % 6 === 5) this.#addPane();
      if (corner % 3 < 2 || areaAt(mesh, subMesh.startIndex + corner - 2) < detail) continue;
      for (let back = 3; back > 0; back--)
        this.#far[this.#farCount++] = this.#indices[this.indexCount - back]!;
    }
  }

  /** Notes the window of the newest two triangles. */
  #addPane(): void {
    const middle = [0, 0, 0];
    for (let back = 6; back > 0; back--) {
      const at = (this.#indices[this.indexCount - back]! * MODEL_VERTICES.bytes) / 4;
      for (const axis of [0, 1, 2]) middle[axis]! += this.#floats[at + axis]! / 6;
    }
    const normal = this.#indices[this.indexCount - 1]! * MODEL_VERTICES.bytes + NORMAL;
    const [x, , z, chance] = this.#signed.subarray(normal, normal + 4);
    this.#panes.push(...middle, x! / 127, z! / 127, chance! / 127);
  }

  #write(
    index: number,
    vertex: number,
    { mesh, matrix: m, place, lit }: Piece,
    [sx, sy, sz]: Vec3,
    pane: number,
  ): void {
    const first = index * MODEL_VERTICES.bytes;
    const x = mesh.positions[vertex * 3]!;
    const y = mesh.positions[vertex * 3 + 1]!;
    const z = mesh.positions[vertex * 3 + 2]!;
    // A surface that is stretched along an axis faces that axis less.
    const nx = mesh.normals[vertex * 3]! / sx;
    const ny = mesh.normals[vertex * 3 + 1]! / sy;
    const nz = mesh.normals[vertex * 3 + 2]! / sz;
    const unit = 127 / Math.sqrt(nx * nx * sx + ny * ny * sy + nz * nz * sz);
    for (let axis = 0; axis < 3; axis++) {
      const value = m[axis]! * x + m[4 + axis]! * y + m[8 + axis]! * z + m[12 + axis]!;
      this.#floats[first / 4 + axis] = value;
      if (value < this.#box[axis]!) this.#box[axis] = value;
      if (value > this.#box[3 + axis]!) this.#box[3 + axis] = value;
      this.#signed[first + NORMAL + axis] = (m[axis]! * nx + m[4 + axis]! * ny + m[8 + axis]! * nz) * unit;
    }
    this.#floats[(first + UV) / 4] = mesh.uvs[vertex * 2]!;
    this.#floats[(first + UV) / 4 + 1] = mesh.uvs[vertex * 2 + 1]!;
    this.#unsigned[first + PICTURE] = place.layer;
    this.#unsigned[first + PICTURE + 1] = place.frames;
    this.#unsigned[first + PICTURE + 2] = lit ? lit.layer : place.framesPerSecond;
    const flags = (place.glows ? MODEL_FLAGS.glows : 0) | (lit ? MODEL_FLAGS.window : 0);
    this.#unsigned[first + PICTURE + 3] = flags | (place.sheet.index << SHEET_SHIFT);
    if (lit)
      this.#signed[first + NORMAL + 3] =
        hashPoint(Math.round(m[12]! * 8) + pane, Math.round(m[14]! * 8), 5) * 127;
  }

  finish(runs: readonly BatchRun[]): BatchMesh {
    const indices = new Uint32Array(this.indexCount + this.#farCount);
    indices.set(this.#indices);
    let end = this.indexCount;
    // Far away, all runs are drawn as one, cell by cell.
    const gather = (holes: boolean): CellRange => {
      const firstIndex = end;
      const cells = [0];
      for (let cell = 0; cell < this.#boxes.length; cell++) {
        for (const [at, part] of this.#farParts.entries()) {
          if (part.cell !== cell || part.holes !== holes) continue;
          const ends = this.#farParts[at + 1]?.first ?? this.#farCount;
          indices.set(this.#far.subarray(part.first, ends), end);
          end += ends - part.first;
        }
        cells.push(end - firstIndex);
      }
      return { firstIndex, count: end - firstIndex, cells };
    };
    const far = { solid: gather(false), holed: gather(true) };
    const box = this.#boxes[0]!.slice();
    for (const cell of this.#boxes) {
      for (const low of [0, 1, 2]) {
        box[low] = Math.min(box[low]!, cell[low]!);
        box[low + 3] = Math.max(box[low + 3]!, cell[low + 3]!);
      }
    }
    const vertices = this.#bytes.slice(0, this.#vertexCount * MODEL_VERTICES.bytes);
    const cells = new Float32Array(this.#boxes.length * box.length);
    for (const [cell, around] of this.#boxes.entries()) cells.set(around, cell * box.length);
    return { vertices, indices, runs, far, box, cells, panes: Float32Array.from(this.#panes) };
  }
}

/** The squares of a matrix's scale along the axes of its model. */
function squaredScale(m: ArrayLike<number>): Vec3 {
  const square = (column: 0 | 4 | 8) => m[column]! ** 2 + m[column + 1]! ** 2 + m[column + 2]! ** 2;
  return [square(0), square(4), square(8)];
}

/** The area below which a triangle of this surface is left out from afar. */
function detailOf(mesh: CpuMesh, { startIndex, primitiveCount }: SubMesh): number {
  let all = 0;
  let small = 0;
  for (let triangle = 0; triangle < primitiveCount; triangle++) {
    const area = areaAt(mesh, startIndex + triangle * 3);
    all += area;
    if (area < DETAIL_M2) small += area;
  }
  return small < all * MAX_DETAIL_FRACTION ? DETAIL_M2 : 0;
}

/** Area of the triangle whose indices begin at `first`. */
function areaAt({ positions: p, indices }: CpuMesh, first: number): number {
  const a = indices[first]! * 3;
  const b = indices[first + 1]! * 3;
  const c = indices[first + 2]! * 3;
  const ux = p[b]! - p[a]!;
  const uy = p[b + 1]! - p[a + 1]!;
  const uz = p[b + 2]! - p[a + 2]!;
  const vx = p[c]! - p[a]!;
  const vy = p[c + 1]! - p[a + 1]!;
  const vz = p[c + 2]! - p[a + 2]!;
  return Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx) / 2;
}
