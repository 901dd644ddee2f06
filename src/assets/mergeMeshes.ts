/** Merges models into one mesh, to draw them with fewer calls. */

import type { CpuMesh, SubMesh } from './records';

interface PlacedModel {
  readonly mesh: CpuMesh;
  /** Column-major; only turns about the vertical axis and moves. */
  readonly matrix: ArrayLike<number>;
}

/** The result has one part for each texture, even if several models use it. */
export function mergeMeshes(models: readonly PlacedModel[]): CpuMesh {
  const counted = (of: (mesh: CpuMesh) => ArrayLike<number>) =>
    models.reduce((sum, { mesh }) => sum + of(mesh).length, 0);
  const positions = new Float32Array(counted(({ positions }) => positions));
  const normals = new Float32Array(positions.length);
  const uvs = new Float32Array(counted(({ uvs }) => uvs));
  const faces = new Map<string, { readonly look: SubMesh; readonly indices: number[] }>();
  let vertices = 0;
  for (const { mesh, matrix } of models) {
    turn(mesh.positions, matrix, 1, positions, vertices * 3);
    turn(mesh.normals, matrix, 0, normals, vertices * 3);
    uvs.set(mesh.uvs, vertices * 2);
    for (const look of mesh.subMeshes) {
      const key = `${look.textureArchive}_${look.textureRecord}`;
      const face = faces.get(key) ?? { look, indices: [] };
      faces.set(key, face);
      const end = look.startIndex + look.primitiveCount * 3;
      for (let at = look.startIndex; at < end; at++) face.indices.push(mesh.indices[at]! + vertices);
    }
    vertices += mesh.positions.length / 3;
  }
  const indices = new Uint32Array([...faces.values()].flatMap((face) => face.indices));
  let startIndex = 0;
  const subMeshes = [...faces.values()].map(({ look, indices: own }): SubMesh => {
    const part = { ...look, startIndex, primitiveCount: own.length / 3 };
    startIndex += own.length;
    return part;
  });
  return { positions, normals, uvs, indices, subMeshes };
}

/** Points if `moved` is 1, directions if it is 0. */
function turn(
  from: ArrayLike<number>,
  m: ArrayLike<number>,
  moved: 0 | 1,
  to: Float32Array,
  start: number,
): void {
  for (let at = 0; at < from.length; at += 3) {
    const [x, y, z] = [from[at]!, from[at + 1]!, from[at + 2]!];
    for (let axis = 0; axis < 3; axis++)
      to[start + at + axis] = m[axis]! * x + m[4 + axis]! * y + m[8 + axis]! * z + m[12 + axis]! * moved;
  }
}
