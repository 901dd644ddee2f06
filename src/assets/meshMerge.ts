/** Puts a model's triangles together by texture, and swaps textures for a season or a climate. */

import type { CpuMesh, SubMesh } from './records';

/** Triangles of one texture: three corners each, nothing shared. */
export interface TriangleLists {
  readonly p: ArrayLike<number>;
  readonly n: ArrayLike<number>;
  readonly uv: ArrayLike<number>;
}

export type TexturePair = readonly [archive: number, record: number];

/** One mesh with a sub-mesh for each record, in the order of the records' numbers. */
export function mergeMeshByRecord(
  perRecord: ReadonlyMap<number, TriangleLists>,
  recordToTexture: ReadonlyMap<number, TexturePair>,
): CpuMesh {
  const records = [...perRecord].sort(([a], [b]) => a - b);
  const count = records.reduce((sum, [, lists]) => sum + lists.p.length / 3, 0);
  const positions = new Float32Array(count * 3);
  const normals = new Float32Array(count * 3);
  const uvs = new Float32Array(count * 2);
  const subMeshes: SubMesh[] = [];
  let offset = 0;
  for (const [record, { p, n, uv }] of records) {
    const texture = recordToTexture.get(record);
    if (!texture) throw new Error(`[models] record ${record} wears no texture`);
    positions.set(p, offset * 3);
    normals.set(n, offset * 3);
    uvs.set(uv, offset * 2);
    const corners = p.length / 3;
    const [textureArchive, textureRecord] = texture;
    subMeshes.push({ textureArchive, textureRecord, startIndex: offset, primitiveCount: corners / 3 });
    offset += corners;
  }
  const indices = Uint32Array.from({ length: count }, (_, index) => index);
  return { positions, normals, uvs, indices, subMeshes };
}

export interface TextureHost {
  getTexture(archive: number): Promise<{ readonly recordCount: number }>;
  uploadRecord(archive: number, record: number, options: { readonly opaque: boolean }): Promise<void>;
}

/**
 * Uploads what the sub-meshes wear in another archive and notes the swap, old key to new. One cache serves one
 * remap: it keeps the first answer for a texture. A record that the other archive lacks is asked for again.
 */
export async function swapTextureRecords(
  subMeshes: readonly SubMesh[],
  cache: Map<string, string>,
  remap: (archive: number, record: number) => number,
  { getTexture, uploadRecord }: TextureHost,
): Promise<void> {
  for (const { textureArchive, textureRecord } of subMeshes) {
    const archive = remap(textureArchive, textureRecord);
    const key = `${textureArchive}_${textureRecord}`;
    if (archive === textureArchive || cache.has(key)) continue;
    const texture = await getTexture(archive);
    if (textureRecord >= texture.recordCount) continue;
    await uploadRecord(archive, textureRecord, { opaque: true });
    cache.set(key, `${archive}_${textureRecord}`);
  }
}
