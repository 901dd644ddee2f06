/** Merges models that never move into one mesh with a run of triangles for every array texture. */

import type { CpuMesh, SubMesh } from '../../assets/records';
import { LIT_WINDOWS } from '../../core/codes/textures';
import type { Steps } from '../../core/steps';
import { hashPoint } from '../../land/ground/noise';
import type { Sheet, SheetPlace } from '../textures/sheets';
import type { PlacedMesh } from '../types';

/**
 * Position (12 bytes), normal (3), a number that the corners of one pane share (1), place on the texture (8), then
 * layer, frames, frames a second and flags. A window has the layer of its lit twin in place of the frames a second.
 * Above the flags stands the sheet's index.
 */
export const VERTEX_BYTES = 28;
export const MODEL_FLAGS = { glows: 1, window: 2 } as const;
export const SHEET_SHIFT = 2;

export interface IndexRange {
  readonly firstIndex: number;
  readonly count: number;
}

export interface BatchRun extends IndexRange {
  readonly sheet: Sheet;
  readonly holes: boolean;
}

export interface BatchMesh {
  readonly vertices: ArrayBuffer;
  /** Those of the runs, then once more all that can be made out from afar. */
  readonly indices: Uint32Array;
  readonly runs: readonly BatchRun[];
  readonly far: { readonly solid: IndexRange; readonly holed: IndexRange };
  /** Lowest and highest corner. */
  readonly box: Float32Array;
}

/** The key of a texture, after the swaps that a season, a climate or a player's choice asks for. */
export function pairKeyRemap(
  remap: ReadonlyMap<string, string>,
): (archive: number, record: number) => string {
  return (archive, record) => {
    const key = `${archive}_${record}`;
    return remap.get(key) ?? key;
  };
}

interface Piece {
  readonly mesh: CpuMesh;
  readonly matrix: ArrayLike<number>;
  readonly subMesh: SubMesh;
  readonly place: SheetPlace;
  /** The same window with a lamp behind it. */
  readonly lit: SheetPlace | null;
}

/** Triangles that are merged between two rests. */
const IN_A_STEP = 1200;

export function* buildBatch(
  meshes: readonly PlacedMesh[],
  placeOf: (key: string) => SheetPlace,
  keyOf: (archive: number, record: number) => string,
): Steps<BatchMesh> {
  const pieces = new Map<string, Piece[]>();
  let corners = 0;
  for (const { mesh, matrix, swaps } of meshes) {
    for (const subMesh of mesh.subMeshes) {
      const common = keyOf(subMesh.textureArchive, subMesh.textureRecord);
      const key = swaps?.get(common) ?? common;
      const place = placeOf(key);
      const litKey = LIT_WINDOWS.get(key);
      const lit = litKey === undefined ? null : placeOf(litKey);
      const piece = { mesh, matrix, subMesh, place, lit: lit?.sheet === place.sheet ? lit : null };
      const run = `${place.sheet.index} ${place.holes}`;
      const list = pieces.get(run);
      if (list) list.push(piece);
      else pieces.set(run, [piece]);
      corners += subMesh.primitiveCount * 3;
      // The first look at a texture decodes it.
      yield;
    }
  }
  const writer = new BatchWriter(corners);
  const runs: BatchRun[] = [];
  let rest = IN_A_STEP * 3;
  let solidFar = 0;
  const holed = (list: readonly Piece[]) => Number(list[0]!.place.holes);
  for (const list of [...pieces.values()].sort((a, b) => holed(a) - holed(b))) {
    const { sheet, holes } = list[0]!.place;
    const firstIndex = writer.indexCount;
    for (const piece of list) {
      writer.add(piece);
      if (writer.indexCount < rest) continue;
      rest = writer.indexCount + IN_A_STEP * 3;
      yield;
    }
    runs.push({ sheet, holes, firstIndex, count: writer.indexCount - firstIndex });
    if (!holes) solidFar = writer.farCount;
  }
  yield;
  return writer.finish(runs, solidFar);
}

/**
 * Square metres of a triangle that is left out from afar, where it is smaller than two pixels: the sides of beams and
 * sills. Round things are made of such triangles; where they are more than this share of a surface, all stay.
 */
const DETAIL = 0.1;
const DETAIL_SHARE = 0.12;

/** Where each vertex of the piece at hand was written. */
let written = new Int32Array(1024);

class BatchWriter {
  indexCount = 0;
  farCount = 0;
  #vertexCount = 0;
  readonly #indices: Uint32Array;
  readonly #far: Uint32Array;
  readonly #bytes: ArrayBuffer;
  readonly #floats: Float32Array;
  readonly #signed: Int8Array;
  readonly #unsigned: Uint8Array;
  readonly #box = new Float32Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]);

  constructor(corners: number) {
    this.#indices = new Uint32Array(corners);
    this.#far = new Uint32Array(corners);
    this.#bytes = new ArrayBuffer(corners * VERTEX_BYTES);
    this.#floats = new Float32Array(this.#bytes);
    this.#signed = new Int8Array(this.#bytes);
    this.#unsigned = new Uint8Array(this.#bytes);
  }

  add(piece: Piece): void {
    const { mesh, subMesh } = piece;
    // Vertices that this sub-mesh shares among its triangles are written once.
    const first = this.#vertexCount;
    const vertices = mesh.positions.length / 3;
    if (written.length < vertices) written = new Int32Array(vertices * 2);
    written.fill(-1, 0, vertices);
    const detail = detailOf(mesh, subMesh);
    for (let corner = 0; corner < subMesh.primitiveCount * 3; corner++) {
      const vertex = mesh.indices[subMesh.startIndex + corner]!;
      let index = written[vertex]!;
      if (index < first) {
        index = this.#vertexCount++;
        written[vertex] = index;
        this.#write(index, vertex, piece, Math.floor(corner / 6));
      }
      this.#indices[this.indexCount++] = index;
      if (corner % 3 < 2 || areaAt(mesh, subMesh.startIndex + corner - 2) < detail) continue;
      for (let back = 3; back > 0; back--)
        this.#far[this.farCount++] = this.#indices[this.indexCount - back]!;
    }
  }

  #write(index: number, vertex: number, { mesh, matrix: m, place, lit }: Piece, pane: number): void {
    const at = index * (VERTEX_BYTES / 4);
    const x = mesh.positions[vertex * 3]!;
    const y = mesh.positions[vertex * 3 + 1]!;
    const z = mesh.positions[vertex * 3 + 2]!;
    const nx = mesh.normals[vertex * 3]!;
    const ny = mesh.normals[vertex * 3 + 1]!;
    const nz = mesh.normals[vertex * 3 + 2]!;
    for (let axis = 0; axis < 3; axis++) {
      const value = m[axis]! * x + m[4 + axis]! * y + m[8 + axis]! * z + m[12 + axis]!;
      this.#floats[at + axis] = value;
      if (value < this.#box[axis]!) this.#box[axis] = value;
      if (value > this.#box[3 + axis]!) this.#box[3 + axis] = value;
      this.#signed[at * 4 + 12 + axis] = (m[axis]! * nx + m[4 + axis]! * ny + m[8 + axis]! * nz) * 127;
    }
    this.#floats[at + 4] = mesh.uvs[vertex * 2]!;
    this.#floats[at + 5] = mesh.uvs[vertex * 2 + 1]!;
    const byte = at * 4 + 24;
    this.#unsigned[byte] = place.layer;
    this.#unsigned[byte + 1] = place.frames;
    this.#unsigned[byte + 2] = lit ? lit.layer : place.framesPerSecond;
    const flags = (place.glows ? MODEL_FLAGS.glows : 0) | (lit ? MODEL_FLAGS.window : 0);
    this.#unsigned[byte + 3] = flags | (place.sheet.index << SHEET_SHIFT);
    this.#signed[byte - 9] = hashPoint(Math.round(m[12]! * 8) + pane, Math.round(m[14]! * 8), 5) * 127;
  }

  finish(runs: readonly BatchRun[], solidFar: number): BatchMesh {
    const indices = new Uint32Array(this.indexCount + this.farCount);
    indices.set(this.#indices);
    indices.set(this.#far.subarray(0, this.farCount), this.indexCount);
    return {
      vertices: this.#bytes.slice(0, this.#vertexCount * VERTEX_BYTES),
      indices,
      runs,
      far: {
        solid: { firstIndex: this.indexCount, count: solidFar },
        holed: { firstIndex: this.indexCount + solidFar, count: this.farCount - solidFar },
      },
      box: this.#box,
    };
  }
}

/** Square metres below which a triangle of a surface is a detail. */
function detailOf(mesh: CpuMesh, { startIndex, primitiveCount }: SubMesh): number {
  let all = 0;
  let small = 0;
  for (let triangle = 0; triangle < primitiveCount; triangle++) {
    const area = areaAt(mesh, startIndex + triangle * 3);
    all += area;
    if (area < DETAIL) small += area;
  }
  return small < all * DETAIL_SHARE ? DETAIL : 0;
}

/** Of the triangle whose corners' indices begin there. */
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
