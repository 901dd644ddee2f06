/** Reads and writes the models, by number. */

import type { CpuMesh, SubMesh } from '../records';
import { DataFileError } from './bytes';
import { f32s, i16s, list, numbers, record, u16, u16s, u32 } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const MODELS_FILE = 'ARCH3D.QBA';
/**
 * Version 2 stores normals and indices in 16 bits, version 1 in 32. `getMesh` chooses the layout
 * by the version of the file.
 */
export const MODELS_KIND: FileKind = { tag: 'models', kind: 'MODL', version: 2, oldest: 1 };

const subMeshes = list(
  record<SubMesh>('SubMesh', {
    textureArchive: u16,
    textureRecord: u16,
    startIndex: u32,
    primitiveCount: u32,
  }),
);

/**
 * A mesh as version 2 stores it. `#readStored` and `stored` convert from and to `CpuMesh`, and
 * must stay each other's inverse.
 */
interface StoredMesh extends Omit<CpuMesh, 'normals' | 'indices'> {
  /** Integers; `NORMAL_STEPS` is 1. */
  readonly normals: Int16Array;
  readonly indices: Uint16Array;
}
/**
 * The largest 16-bit integer, so that -1 to 1 fits evenly on both sides of zero. A part of 0.5 is
 * stored as 16384 and read as about 0.500015.
 */
const NORMAL_STEPS = 32767;

export const meshLayout = record<StoredMesh>('StoredMesh', {
  positions: f32s,
  normals: i16s,
  uvs: f32s,
  indices: u16s,
  subMeshes,
});

/** Layout of version 1. */
const wideLayout = record<CpuMesh>('CpuMesh', {
  positions: f32s,
  normals: f32s,
  uvs: f32s,
  indices: numbers('u32', 4, (buffer) => new Uint32Array(buffer)),
  subMeshes,
});

export class Arch3dFile {
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = MODELS_FILE) {
    this.#file = new RecordFile(MODELS_KIND, name, bytes);
  }

  get modelIds(): number[] {
    return Array.from({ length: this.#file.count }, (_, index) => this.#file.idAt(index));
  }

  /** Null if there is no such model. */
  getMesh(modelId: number): CpuMesh | null {
    // Both branches give a `CpuMesh` with 32-bit arrays, so callers do not notice the version.
    const mesh = this.#file.version === 1 ? this.#file.read(modelId, wideLayout) : this.#readStored(modelId);
    // Checked after the conversion, so one set of rules covers both versions.
    if (mesh) this.#file.guard(modelId, () => checkMesh(mesh));
    return mesh;
  }

  /**
   * Widens the 16-bit arrays into new ones; the other fields are taken over as read. A missing
   * model stays null.
   */
  #readStored(modelId: number): CpuMesh | null {
    const mesh = this.#file.read(modelId, meshLayout);
    return (
      mesh && {
        ...mesh,
        normals: Float32Array.from(mesh.normals, (part) => part / NORMAL_STEPS),
        indices: Uint32Array.from(mesh.indices),
      }
    );
  }

  /**
   * Uses the current layout for every model, whatever version the meshes were read from.
   */
  static write(models: ReadonlyMap<number, CpuMesh>): Uint8Array<ArrayBuffer> {
    return writeRecordFile(
      MODELS_KIND,
      new Map([...models].map(([id, mesh]) => [id, encode(meshLayout, stored(mesh))])),
    );
  }
}

function stored(mesh: CpuMesh): StoredMesh {
  // Indices are stored in 16 bits. Exactly 0x10000 corners still fit, as the last index is then
  // 0xffff; larger indices would silently wrap around in the `Uint16Array`.
  if (mesh.positions.length / 3 > 0x10000)
    throw new RangeError('A model has more corners than can be counted');
  return {
    ...mesh,
    normals: Int16Array.from(mesh.normals, (part) => Math.round(part * NORMAL_STEPS)),
    indices: Uint16Array.from(mesh.indices),
  };
}

/** Validates a mesh: drawing and collision use its indices without further checks. */
function checkMesh(mesh: CpuMesh): void {
  const vertices = mesh.positions.length / 3;
  // Three numbers per point for positions and normals, two for texture points: 4 points need 12,
  // 12 and 8.
  if (mesh.normals.length !== vertices * 3 || mesh.uvs.length !== vertices * 2) {
    throw new DataFileError('has points, normals and texture points of differing number');
  }
  for (const values of [mesh.positions, mesh.normals, mesh.uvs]) {
    if (!values.every(Number.isFinite)) throw new DataFileError('holds a number that is none');
  }
  // Indices count from 0, so one equal to the number of points is already outside.
  if (mesh.indices.some((index) => index >= vertices))
    throw new DataFileError('has a corner that is no point of it');
  for (const { startIndex, primitiveCount } of mesh.subMeshes) {
    // `startIndex` counts indices and not triangles: a part of 2 triangles that starts at 3 needs
    // at least 9 indices.
    if (startIndex + primitiveCount * 3 > mesh.indices.length)
      throw new DataFileError('has a part outside itself');
  }
}
