/*
 * One test merges triangle lists into a mesh and looks at the seams between records. The other
 * runs a texture swap twice against a host that logs its uploads, with a record that is lacking at
 * first.
 */
import { expect, test } from 'vitest';
import { mergeMeshByRecord, swapTextureRecords } from './meshMerge';

const triangles = (count: number, value: number) => ({
  p: new Array<number>(count * 9).fill(value),
  n: new Array<number>(count * 9).fill(0),
  uv: new Array<number>(count * 6).fill(value),
});

test('records come in the order of their numbers, each with its own run of triangles', () => {
  const mesh = mergeMeshByRecord(
    new Map([
      [10, triangles(1, 10)],
      [2, triangles(2, 2)],
    ]),
    new Map([
      [2, [7, 4]],
      [10, [8, 5]],
    ]),
  );
  expect(mesh.subMeshes).toEqual([
    { textureArchive: 7, textureRecord: 4, startIndex: 0, primitiveCount: 2 },
    { textureArchive: 8, textureRecord: 5, startIndex: 6, primitiveCount: 1 },
  ]);
  // Record 2 fills positions 0 to 17 and, with six corners, uvs 0 to 11, so 18 and 12 are the
  // first values of record 10. Nine corners make 8 the last index.
  expect([mesh.positions[17], mesh.positions[18], mesh.uvs[12], mesh.indices[8]]).toEqual([2, 10, 10, 8]);
});

test('a swap is noted once its picture is there; a record that the other archive lacks is tried again', async () => {
  const uploads: string[] = [];
  const cache = new Map<string, string>();
  let recordCount = 3;
  const host = {
    getTexture: async () => ({ recordCount }),
    uploadRecord: async (archive: number, record: number) => {
      uploads.push(`${archive}_${record}`);
    },
  };
  const worn = [1, 3].map((textureRecord) => ({
    textureArchive: 5,
    textureRecord,
    startIndex: 0,
    primitiveCount: 1,
  }));
  const swap = () => swapTextureRecords(worn, cache, () => 6, host);
  await swap();
  expect([...cache]).toEqual([['5_1', '6_1']]);
  // With a count of 3, record 3 was out of range and got no cache entry; now it is uploaded, while
  // record 1 is skipped as cached.
  recordCount = 4;
  await swap();
  expect(uploads).toEqual(['6_1', '6_3']);
});
