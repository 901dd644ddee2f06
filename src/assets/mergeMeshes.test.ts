/*
 * Two small models that share a texture are merged, one left in place and one turned and raised.
 * The checks cover the moved vertices, the shifted indices and the grouping by texture.
 */
import { expect, test } from 'vitest';
import { mergeMeshes } from './mergeMeshes';
import type { CpuMesh } from './records';

/** A triangle for each texture, all with the same vertices. */
const model = (...records: readonly number[]): CpuMesh => ({
  positions: new Float32Array([0, 0, 0, 1, 0, 0, 0, 0, 1]),
  normals: new Float32Array([1, 0, 0, 1, 0, 0, 1, 0, 0]),
  uvs: new Float32Array([0, 0, 1, 0, 0, 1]),
  indices: new Uint32Array(records.flatMap(() => [0, 1, 2])),
  subMeshes: records.map((textureRecord, at) => ({
    textureArchive: 7,
    textureRecord,
    startIndex: at * 3,
    primitiveCount: 1,
  })),
});

test('merged models are one mesh with a part for each texture', () => {
  // A quarter turn to the right, and five metres up.
  const turned = [0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 5, 0, 1];
  const still = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  const { positions, normals, indices, subMeshes } = mergeMeshes([
    { mesh: model(1, 2), matrix: still },
    { mesh: model(2), matrix: turned },
  ]);
  // The first nine numbers belong to the unmoved model. Here (1, 0, 0) turns to (0, 0, -1) and
  // rises to (0, 5, -1).
  expect([...positions.slice(9)]).toEqual([0, 5, 0, 0, 5, -1, 1, 5, 0]);
  // Normals turn too, but the five metres must not be added to them.
  expect([...normals.slice(9, 12)]).toEqual([0, 0, -1]);
  // Texture 2 takes 0, 1, 2 from the first model and 3, 4, 5 from the second, whose indices move
  // up by its three vertices.
  expect([...indices]).toEqual([0, 1, 2, 0, 1, 2, 3, 4, 5]);
  expect(
    subMeshes.map(({ textureRecord, startIndex, primitiveCount }) => [
      textureRecord,
      startIndex,
      primitiveCount,
    ]),
  ).toEqual([
    [1, 0, 1],
    [2, 3, 2],
  ]);
});
