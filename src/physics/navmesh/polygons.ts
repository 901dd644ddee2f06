/** Triangulates outlines and merges the triangles to convex polygons. */

import type { Contour, ContourPoint } from './contours';
import type { CellGrid, NavAgent } from './spans';

/**
 * Vertices are in metres, and polygons list indices into them, clockwise seen from above. No
 * polygon has more than nvp corners.
 */
export interface PolyMesh {
  readonly verts: { readonly x: number; readonly y: number; readonly z: number }[];
  readonly polys: { readonly verts: readonly number[]; readonly reg: number }[];
  readonly nvp: number;
}

export function buildPolygons(grid: CellGrid, contours: readonly Contour[], agent: NavAgent): PolyMesh {
  const mesh: PolyMesh = { verts: [], polys: [], nvp: agent.nvp };
  // Kept across all contours, so that regions that meet at a corner get the same vertex index
  // there.
  const known = new Map<string, number>();
  const vertexOf = ({ x, y, z }: ContourPoint): number => {
    // Floors above each other have separate vertices.
    const level = Math.round(y / (agent.height / 2));
    // Points close in height can round to different levels: with a height of 1.6 a level is 0.8,
    // so 0.39 falls into level 0 and 0.41 into level 1. The levels next to it are therefore
    // searched as well, and the climb decides.
    for (const near of [level, level - 1, level + 1]) {
      const vertex = known.get(`${x},${z},${near}`);
      if (vertex !== undefined && Math.abs(mesh.verts[vertex]!.y - y) <= agent.climb) return vertex;
    }
    const vertex = mesh.verts.length;
    known.set(`${x},${z},${level}`, vertex);
    mesh.verts.push({ x: grid.xmin + x * grid.cs, y, z: grid.zmin + z * grid.cs });
    return vertex;
  };
  for (const { reg, points } of contours) {
    // Up to the end of joinConvex the numbers are positions in this contour's points, because the
    // convexity test needs cell coordinates. Only then are they replaced by mesh vertices.
    const polys = triangulate(points).map((triangle) => [...triangle]);
    joinConvex(polys, points, agent.nvp);
    const vertices = points.map(vertexOf);
    for (const poly of polys) {
      const verts = poly.map((corner) => vertices[corner]!);
      // Two points of an outline can end up as one vertex, for instance where it touches itself. A
      // polygon that names a vertex twice is dropped.
      if (new Set(verts).size === verts.length) mesh.polys.push({ verts, reg });
    }
  }
  return mesh;
}

/** Twice the signed area; positive if c is to the right of the line from a to b, seen from above. */
function side(a: ContourPoint, b: ContourPoint, c: ContourPoint): number {
  return (b.z - a.z) * (c.x - a.x) - (b.x - a.x) * (c.z - a.z);
}

/** Ear clipping, the shortest cut first. */
function triangulate(points: readonly ContourPoint[]): [number, number, number][] {
  const left = points.map((_, i) => i);
  const triangles: [number, number, number][] = [];
  const at = (i: number) => left[(i + left.length) % left.length]!;
  const isEar = (i: number) => {
    const [a, b, c] = [at(i - 1), at(i), at(i + 1)];
    const [pa, pb, pc] = [points[a]!, points[b]!, points[c]!];
    // Hollow and straight corners are no ears; cutting a straight one would give a triangle
    // without area.
    if (side(pa, pb, pc) <= 0) return false;
    return left.every((other) => {
      if (other === a || other === b || other === c) return true;
      const p = points[other]!;
      const inside = side(pa, pb, p) >= 0 && side(pb, pc, p) >= 0 && side(pc, pa, p) >= 0;
      // Points on the border count as inside and block the ear, except those in the same place as
      // one of its corners, which occur where the outline touches itself.
      return !inside || samePlace(p, pa) || samePlace(p, pb) || samePlace(p, pc);
    });
  };
  while (left.length > 3) {
    let best = -1;
    let shortest = Infinity;
    for (let i = 0; i < left.length; i++) {
      const a = points[at(i - 1)]!;
      const c = points[at(i + 1)]!;
      const cut = (a.x - c.x) ** 2 + (a.z - c.z) ** 2;
      // The length is compared first, since isEar goes through all remaining points.
      if (cut < shortest && isEar(i)) {
        best = i;
        shortest = cut;
      }
    }
    // An outline that crosses itself has no more ears: keep the triangles found so far.
    if (best < 0) return triangles;
    triangles.push([at(best - 1), at(best), at(best + 1)]);
    left.splice(best, 1);
  }
  if (side(points[at(0)]!, points[at(1)]!, points[at(2)]!) > 0) triangles.push([at(0), at(1), at(2)]);
  return triangles;
}

function samePlace(a: ContourPoint, b: ContourPoint): boolean {
  return a.x === b.x && a.z === b.z;
}

/** Merges neighbours over their longest shared edge while the result stays convex and has at most `most` vertices. */
function joinConvex(polys: number[][], points: readonly ContourPoint[], most: number): void {
  // Each round joins one pair and leaves one polygon fewer, so the loop ends at the latest when a
  // single one is left.
  for (;;) {
    let best: { readonly a: number; readonly b: number; readonly joined: number[] } | null = null;
    let longest = 0;
    for (let a = 0; a < polys.length; a++) {
      for (let b = a + 1; b < polys.length; b++) {
        const joined = join(polys[a]!, polys[b]!, points, most);
        if (!joined || joined.length2 <= longest) continue;
        longest = joined.length2;
        best = { a, b, joined: joined.poly };
      }
    }
    if (!best) return;
    polys[best.a] = best.joined;
    // b is greater than a, so removing it does not shift the polygon just stored at a.
    polys.splice(best.b, 1);
  }
}

function join(
  a: readonly number[],
  b: readonly number[],
  points: readonly ContourPoint[],
  most: number,
): { readonly poly: number[]; readonly length2: number } | null {
  // The two shared corners count once: two quadrilaterals make 4 + 4 - 2 = 6, which still fits a
  // limit of 6.
  if (a.length + b.length - 2 > most) return null;
  for (let i = 0; i < a.length; i++) {
    const from = a[i]!;
    const to = a[(i + 1) % a.length]!;
    // Both polygons run clockwise, so the shared edge has the opposite direction in b.
    const j = b.findIndex((corner, k) => corner === to && b[(k + 1) % b.length] === from);
    if (j < 0) continue;
    // Goes round a from the end of the shared edge, then round b, leaving out the last corner of
    // each because the other supplies it. From [0, 1, 2] and [0, 2, 3] with the shared edge 2 to 0
    // comes [0, 1] and [2, 3].
    const poly = [
      ...Array.from({ length: a.length - 1 }, (_, k) => a[(i + 1 + k) % a.length]!),
      ...Array.from({ length: b.length - 1 }, (_, k) => b[(j + 1 + k) % b.length]!),
    ];
    const convex = poly.every((corner, k) => {
      const next = points[poly[(k + 1) % poly.length]!]!;
      return side(points[corner]!, next, points[poly[(k + 2) % poly.length]!]!) >= 0;
    });
    const p = points[from]!;
    const q = points[to]!;
    return convex ? { poly, length2: (p.x - q.x) ** 2 + (p.z - q.z) ** 2 } : null;
  }
  return null;
}
