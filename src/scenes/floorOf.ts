/** Finds what is directly under a point of a model: a floor, a rug, a table. */

import type { CpuMesh } from '../assets/records';
import type { Vec3 } from '../core/units';
import type { Place } from './placing';

interface Floor {
  readonly height: number;
  /** As `archive_record`. */
  readonly texture: string;
}

/**
 * The highest upward face below a height, in the model's coordinates. Without arrays and iterators: each step asks for
 * the floor, of all models around.
 */
function floorOf(mesh: CpuMesh, x: number, z: number, below: number): Floor | null {
  const { positions, indices, subMeshes } = mesh;
  let found: Floor | null = null;
  for (let part = 0; part < subMeshes.length; part++) {
    const { textureArchive, textureRecord, startIndex, primitiveCount } = subMeshes[part]!;
    for (let at = startIndex; at < startIndex + primitiveCount * 3; at += 3) {
      const a = indices[at]! * 3;
      const b = indices[at + 1]! * 3;
      const c = indices[at + 2]! * 3;
      const ax = positions[a]! - x;
      const az = positions[a + 2]! - z;
      const bx = positions[b]! - x;
      const bz = positions[b + 2]! - z;
      const cx = positions[c]! - x;
      const cz = positions[c + 2]! - z;
      const u = bx * cz - cx * bz;
      const v = cx * az - ax * cz;
      const w = ax * bz - bx * az;
      const all = u + v + w;
      // Skips faces whose outline does not contain the point.
      if (Math.abs(all) < 1e-9 || u * all < 0 || v * all < 0 || w * all < 0) continue;
      const height = (positions[a + 1]! * u + positions[b + 1]! * v + positions[c + 1]! * w) / all;
      if (height > below || (found && height <= found.height) || mesh.normals[a + 1]! < 0.7) continue;
      found = { height, texture: `${textureArchive}_${textureRecord}` };
    }
  }
  return found;
}

/** Metres above and below a point between which a face counts as the floor. */
const [ABOVE, BELOW] = [0.15, 0.85];

/**
 * The texture of the highest face directly under a point, as `archive_record`. All models must be in the same
 * coordinates.
 */
export function textureUnder(
  models: Iterable<Place & { readonly mesh: CpuMesh }>,
  [x, y, z]: Vec3,
): string | null {
  let [texture, highest]: [string | null, number] = [null, y - BELOW];
  for (const { mesh, position, yaw } of models) {
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const [dx, dz] = [x - position[0], z - position[2]];
    const floor = floorOf(mesh, dx * cos - dz * sin, dx * sin + dz * cos, y + ABOVE - position[1]);
    if (!floor || floor.height + position[1] <= highest) continue;
    highest = floor.height + position[1];
    texture = floor.texture;
  }
  return texture;
}
