/** Ground metal: blades and axe heads with flat facets and sharp edges, which solids are too round for. */

import type { Vec3 } from '../../../../src/core/units';
import { cross, type Frame, unit } from '../../art/solids/frame';
import type { Material } from '../../art/solids/solid';
import { addCorner, addTriangle, emptyHull, type Hull, type Patch } from './hull';

/** Half of the thickness here, and the place in the sheet's plane. */
export type SheetPoint = readonly [thick: number, y: number, z: number];

/**
 * A sheet in the plane of y and z, the same on both sides. Its points are rows from low to high y, each from low to
 * high z. Facets between two columns have the material of that column. The rim is closed where the thickness is 0.
 */
export function sheet(
  at: Frame,
  rows: readonly (readonly SheetPoint[])[],
  materials: readonly Material[],
): Hull {
  const hull = emptyHull();
  const patches = new Map<Material, Patch>();
  for (const material of materials) patches.set(material, { piece: '', material });
  for (const side of [1, -1]) {
    const place = ([thick, y, z]: SheetPoint): Vec3 => at.point(thick * side, y, z);
    for (let row = 1; row < rows.length; row++) {
      for (const [column, material] of materials.entries()) {
        const [low, high] = [rows[row - 1]!, rows[row]!];
        const quad = [low[column]!, low[column + 1]!, high[column + 1]!, high[column]!].map(place);
        addFacet(hull, quad as [Vec3, Vec3, Vec3, Vec3], side, patches.get(material)!);
      }
    }
  }
  return hull;
}

function addFacet(hull: Hull, [a, b, c, d]: [Vec3, Vec3, Vec3, Vec3], side: number, patch: Patch): void {
  const way = (from: Vec3, to: Vec3): Vec3 => [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
  // Both diagonals, so that a quad with two equal corners has a normal, too.
  const across = cross(way(b, d), way(a, c));
  if (Math.hypot(...across) < 1e-12) return;
  const normal = unit([across[0] * side, across[1] * side, across[2] * side]);
  const corners = [a, b, c, d].map((point) => addCorner(hull, point, normal));
  addTriangle(hull, corners[0]!, corners[1]!, corners[2]!, patch);
  addTriangle(hull, corners[0]!, corners[2]!, corners[3]!, patch);
}
