/** Converts a surface to a renderable mesh: the look of each vertex and its bone weights. */

import { GRAINS, type SkinMesh } from '../../../src/assets/tarnwick/body';
import { clamp } from '../../../src/core/maths/scalar';
import type { Vec3 } from '../../../src/core/units';
import type { Material } from '../art/solids/solid';
import type { WeightsAt } from './boneWeights';
import type { Hull } from './surfaces/hull';

/** Ramp and grain, shade, strength of the shading, and shine, as bytes. */
function lookOf({ ramp, tone, grain = 'smooth', shading = 1, shine = 0 }: Material): readonly number[] {
  // The first byte holds two values: ramp 3 with the grain at index 2 gives 3 + 32 = 35, so the
  // ramp has to stay below 16 to remain separable. The tone is kept in sixteenths: 7.5 becomes
  // 120, and the upper limit of 15 becomes 240, which still fits in a byte.
  return [
    ramp + 16 * GRAINS.indexOf(grain),
    Math.round(clamp(tone, 0, 15) * 16),
    Math.round(clamp(shading, 0, 1) * 255),
    Math.round(clamp(shine, 0, 1) * 255),
  ];
}

/** Vertices between two materials are duplicated. */
export function toSkinMesh(hull: Hull, sharesAt: WeightsAt): SkinMesh {
  const corners: { readonly from: number; readonly look: readonly number[] }[] = [];
  const places = new Map<string, number>();
  const looks = new Map<Material, readonly number[]>();
  const triangles = hull.triangles.map((corner, at) => {
    const { material } = hull.patches[Math.floor(at / 3)]!;
    const look = looks.get(material) ?? lookOf(material);
    looks.set(material, look);
    // The key holds the bytes of the look, not the material object, so materials that come out
    // with equal bytes share their vertices. Corner 5 with two different looks gets two entries.
    const key = `${corner} ${look}`;
    let place = places.get(key);
    if (place === undefined) {
      place = corners.push({ from: corner, look }) - 1;
      places.set(key, place);
    }
    return place;
  });
  const mesh = {
    positions: new Float32Array(corners.length * 3),
    normals: new Float32Array(corners.length * 3),
    looks: new Uint8Array(corners.length * 4),
    bones: new Uint8Array(corners.length * 4),
    shares: new Uint8Array(corners.length * 4),
    triangles: Uint16Array.from(triangles),
  };
  for (const [at, { from, look }] of corners.entries()) {
    const point = hull.points.slice(from * 3, from * 3 + 3) as unknown as Vec3;
    mesh.positions.set(point, at * 3);
    mesh.normals.set(hull.normals.slice(from * 3, from * 3 + 3), at * 3);
    mesh.looks.set(look, at * 4);
    // Each vertex has four slots, so `sharesAt` may give four pairs at most; slots it does not
    // fill stay 0.
    for (const [place, [bone, share]] of sharesAt(point).entries()) {
      mesh.bones[at * 4 + place] = bone;
      mesh.shares[at * 4 + place] = share;
    }
  }
  return mesh;
}

/** Merges several meshes into one. */
export function mergeMeshes(meshes: readonly SkinMesh[]): SkinMesh {
  const [first] = meshes;
  // A single mesh is returned itself, not as a copy. An empty list falls through and gives a mesh
  // with empty arrays.
  if (meshes.length === 1) return first!;
  let corners = 0;
  const triangles = meshes.flatMap((mesh) => {
    // Indices move up by the vertices of the meshes before: after a mesh of 10 vertices, index 2
    // becomes 12. The arrays below have to join the meshes in the same order.
    const own = Array.from(mesh.triangles, (corner) => corner + corners);
    corners += mesh.positions.length / 3;
    return own;
  });
  const bytes = (of: (mesh: SkinMesh) => Uint8Array) =>
    Uint8Array.from(meshes.flatMap((mesh) => [...of(mesh)]));
  const floats = (of: (mesh: SkinMesh) => Float32Array) =>
    Float32Array.from(meshes.flatMap((mesh) => [...of(mesh)]));
  return {
    positions: floats(({ positions }) => positions),
    normals: floats(({ normals }) => normals),
    looks: bytes(({ looks }) => looks),
    bones: bytes(({ bones }) => bones),
    shares: bytes(({ shares }) => shares),
    triangles: Uint16Array.from(triangles),
  };
}
