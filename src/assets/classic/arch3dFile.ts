/** The models, by number. */

import type { CpuMesh, SubMesh } from '../records';
import { type ByteReader, type ByteWriter, DataFileError } from './bytes';
import { type Layout, list, record, u16, u32 } from './layout';
import { encode, type FileKind, RecordFile, writeRecordFile } from './recordFile';

export const MODELS_FILE = 'ARCH3D.QBA';
export const MODELS_KIND: FileKind = { tag: 'models', kind: 'MODL', version: 1 };

/** Numbers of one width behind their count, copied so that they may move to a worker. */
function numbers<T extends Float32Array | Uint32Array>(
  name: string,
  make: (buffer: ArrayBuffer) => T,
): Layout<T> {
  return {
    name: `count (u32), then that many ${name}`,
    minBytes: 4,
    read: (from: ByteReader) => make(from.bytes(from.u32() * 4).slice().buffer as ArrayBuffer),
    write(to: ByteWriter, value: T) {
      to.u32(value.length);
      to.bytes(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
    },
  };
}
const floats = numbers('f32', (buffer) => new Float32Array(buffer));
const wholes = numbers('u32', (buffer) => new Uint32Array(buffer));

export const meshLayout = record<CpuMesh>('CpuMesh', {
  positions: floats,
  normals: floats,
  uvs: floats,
  indices: wholes,
  subMeshes: list(
    record<SubMesh>('SubMesh', {
      textureArchive: u16,
      textureRecord: u16,
      startIndex: u32,
      primitiveCount: u32,
    }),
  ),
});

export class Arch3dFile {
  readonly #file: RecordFile;

  constructor(bytes: Uint8Array, name = MODELS_FILE) {
    this.#file = new RecordFile(MODELS_KIND, name, bytes);
  }

  get modelIds(): number[] {
    return Array.from({ length: this.#file.count }, (_, index) => this.#file.idAt(index));
  }

  /** Null for a model that the folder does not have. */
  getMesh(modelId: number): CpuMesh | null {
    const mesh = this.#file.read(modelId, meshLayout);
    if (mesh) this.#file.guard(modelId, () => checkMesh(mesh));
    return mesh;
  }

  static write(models: ReadonlyMap<number, CpuMesh>): Uint8Array<ArrayBuffer> {
    return writeRecordFile(
      MODELS_KIND,
      new Map([...models].map(([id, mesh]) => [id, encode(meshLayout, mesh)])),
    );
  }
}

/** Whoever draws or collides with a mesh follows its indices without looking. */
function checkMesh(mesh: CpuMesh): void {
  const vertices = mesh.positions.length / 3;
  if (mesh.normals.length !== vertices * 3 || mesh.uvs.length !== vertices * 2) {
    throw new DataFileError('has points, normals and texture points of differing number');
  }
  for (const values of [mesh.positions, mesh.normals, mesh.uvs]) {
    if (!values.every(Number.isFinite)) throw new DataFileError('holds a number that is none');
  }
  if (mesh.indices.some((index) => index >= vertices))
    throw new DataFileError('has a corner that is no point of it');
  for (const { startIndex, primitiveCount } of mesh.subMeshes) {
    if (startIndex + primitiveCount * 3 > mesh.indices.length)
      throw new DataFileError('has a part outside itself');
  }
}
