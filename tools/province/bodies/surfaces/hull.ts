/** An editable surface. Neighbouring triangles share their vertices, which are counter-clockwise from outside. */

import type { Vec3 } from '../../../../src/core/units';
import type { Material } from '../../art/solids/solid';

/** Material of a part of the surface, and the piece of the body or garment that it belongs to. */
export interface Patch {
  readonly piece: string;
  readonly material: Material;
}

export interface Hull {
  /** Three numbers per vertex. */
  readonly points: number[];
  readonly normals: number[];
  /** Three vertices per triangle. */
  readonly triangles: number[];
  /** One patch per triangle. */
  readonly patches: Patch[];
}

export const emptyHull = (): Hull => ({ points: [], normals: [], triangles: [], patches: [] });

/** A copy that can be modified. */
export const copyHull = ({ points, normals, triangles, patches }: Hull): Hull => ({
  points: [...points],
  normals: [...normals],
  triangles: [...triangles],
  patches: [...patches],
});

export function addCorner(hull: Hull, point: Vec3, normal: Vec3): number {
  hull.points.push(...point);
  hull.normals.push(...normal);
  return hull.points.length / 3 - 1;
}

/** Reverses the triangle if the normals of its vertices point the other way. */
export function addTriangle(hull: Hull, a: number, b: number, c: number, patch: Patch): void {
  const { points: p, normals: n } = hull;
  const [i, j, k] = [a * 3, b * 3, c * 3];
  const ux = p[j]! - p[i]!;
  const uy = p[j + 1]! - p[i + 1]!;
  const uz = p[j + 2]! - p[i + 2]!;
  const vx = p[k]! - p[i]!;
  const vy = p[k + 1]! - p[i + 1]!;
  const vz = p[k + 2]! - p[i + 2]!;
  const outward =
    (uy * vz - uz * vy) * (n[i]! + n[j]! + n[k]!) +
    (uz * vx - ux * vz) * (n[i + 1]! + n[j + 1]! + n[k + 1]!) +
    (ux * vy - uy * vx) * (n[i + 2]! + n[j + 2]! + n[k + 2]!);
  if (outward < 0) hull.triangles.push(a, c, b);
  else hull.triangles.push(a, b, c);
  hull.patches.push(patch);
}

/** Combines several surfaces without connecting them. */
export function combineHulls(hulls: readonly Hull[]): Hull {
  const all = emptyHull();
  for (const { points, normals, triangles, patches } of hulls) {
    const first = all.points.length / 3;
    for (const number of points) all.points.push(number);
    for (const number of normals) all.normals.push(number);
    for (const corner of triangles) all.triangles.push(first + corner);
    for (const patch of patches) all.patches.push(patch);
  }
  return all;
}

/** Mirrors a surface to the other side of the body. */
export function mirroredHull({ points, normals, triangles, patches }: Hull): Hull {
  const across = (list: readonly number[]) => list.map((number, at) => (at % 3 === 0 ? -number : number));
  const turned = triangles.map((corner, at) =>
    at % 3 === 0 ? corner : triangles[at % 3 === 1 ? at + 1 : at - 1]!,
  );
  return { points: across(points), normals: across(normals), triangles: turned, patches };
}

/** Keeps the triangles for which `wanted` is true, and their vertices. */
export function filterTriangles(hull: Hull, wanted: (triangle: number) => boolean): Hull {
  const out = emptyHull();
  const places = new Map<number, number>();
  for (let triangle = 0; triangle < hull.patches.length; triangle++) {
    if (!wanted(triangle)) continue;
    for (let side = 0; side < 3; side++) {
      const corner = hull.triangles[triangle * 3 + side]!;
      let place = places.get(corner);
      if (place === undefined) {
        place = out.points.length / 3;
        places.set(corner, place);
        for (let axis = 0; axis < 3; axis++) {
          out.points.push(hull.points[corner * 3 + axis]!);
          out.normals.push(hull.normals[corner * 3 + axis]!);
        }
      }
      out.triangles.push(place);
    }
    out.patches.push(hull.patches[triangle]!);
  }
  return out;
}

/** Folds open edges inwards by `depth` metres, so that the openings show cloth instead of a hole. */
export function addHems(hull: Hull, depth: number): Hull {
  const { points, normals, triangles, patches } = hull;
  const count = points.length / 3;
  const open = new Map<number, readonly [from: number, to: number, triangle: number]>();
  for (const [at, from] of triangles.entries()) {
    const triangle = Math.floor(at / 3);
    const to = triangles[triangle * 3 + ((at + 1) % 3)]!;
    const key = Math.min(from, to) * count + Math.max(from, to);
    if (!open.delete(key)) open.set(key, [from, to, triangle]);
  }
  const out = combineHulls([hull]);
  const inner = new Map<number, number>();
  const linings = new Map<Patch, Patch>();
  const turnedIn = (corner: number): number => {
    let place = inner.get(corner);
    if (place === undefined) {
      const at = (axis: number) => points[corner * 3 + axis]! - normals[corner * 3 + axis]! * depth;
      const facing = (axis: number) => normals[corner * 3 + axis]!;
      place = addCorner(out, [at(0), at(1), at(2)], [facing(0), facing(1), facing(2)]);
      inner.set(corner, place);
    }
    return place;
  };
  for (const [from, to, triangle] of open.values()) {
    const patch = patches[triangle]!;
    let lining = linings.get(patch);
    if (!lining) {
      const { paint: _, ...material } = patch.material;
      lining = { ...patch, material: { ...material, tone: material.tone * 0.6 } };
      linings.set(patch, lining);
    }
    out.triangles.push(to, from, turnedIn(from), to, turnedIn(from), turnedIn(to));
    out.patches.push(lining, lining);
  }
  return out;
}
