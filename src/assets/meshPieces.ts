/** Takes a mesh apart that was made of pieces: a hull, a mast, a sail. */

import type { Vec3 } from '../core/units';

export interface SegmentedMesh {
  readonly triangles: readonly { readonly piece: number; readonly tri: readonly number[] }[];
  /** Polygons of each piece, by piece number. */
  readonly groups: readonly (readonly number[])[];
  /** Polygons that meet in one point. */
  readonly fans: readonly { readonly polygons: readonly number[]; readonly tip: number }[];
  /** Vertex numbers of each polygon. */
  readonly polygons: readonly (readonly number[])[];
  readonly vertices: readonly Vec3[];
}

/** One list of coordinates for each piece, in the order in which the pieces first appear. */
export function pieceTriangleLists(mesh: SegmentedMesh): Float64Array[] {
  const pieces = new Map<number, number[]>();
  const listOf = (piece: number) => {
    const list = pieces.get(piece) ?? [];
    pieces.set(piece, list);
    return list;
  };
  for (const { piece, tri } of mesh.triangles) listOf(piece).push(...tri);

  const pieceOfPolygon = new Map<number, number>();
  for (const [piece, polygons] of mesh.groups.entries()) {
    for (const polygon of polygons) pieceOfPolygon.set(polygon, piece);
  }
  for (const { polygons, tip } of mesh.fans) {
    const piece = pieceOfPolygon.get(polygons[0] ?? -1);
    if (piece === undefined) continue;
    const rim = new Set(polygons.flatMap((polygon) => mesh.polygons[polygon] ?? []));
    rim.delete(tip);
    for (const vertex of rim) listOf(piece).push(...(mesh.vertices[vertex] ?? []));
  }
  return [...pieces.values()].map((coordinates) => Float64Array.from(coordinates));
}
