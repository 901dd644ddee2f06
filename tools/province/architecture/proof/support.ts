/** Finds solid things that hang in the air. */

import type { CpuMesh } from '../../../../src/assets/records';
import type { Vec3 } from '../../../../src/core/units';
import { SolidWorld } from '../../../../src/physics/solidWorld';

/** Metres between two things that still seem to touch. */
const GAP_M = 0.06;
/** Distance in metres between the points of a face that are tested. */
const GRAIN_M = 0.25;
const MAX_GRAINS = 24;
/** Larger pieces are walls and floors: others touch them, so they need no test of their own. */
const LARGE_M = 15;

const IN_PLACE = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

export interface PlacedModel {
  readonly name: string;
  readonly mesh: Pick<CpuMesh, 'positions' | 'indices'>;
  /** Column-major, 4 x 4. */
  readonly matrix: ArrayLike<number>;
}

/** A part of a model that shares no vertex with the rest. */
export interface Piece {
  readonly name: string;
  /** The vertices of its triangles. */
  readonly corners: readonly Vec3[];
  readonly low: Vec3;
  readonly high: Vec3;
}

function piecesOf({ name, mesh, matrix: m }: PlacedModel): Piece[] {
  const corners = Array.from(mesh.indices, (index): Vec3 => {
    const [x = 0, y = 0, z = 0] = mesh.positions.slice(index * 3, index * 3 + 3);
    const along = (axis: number) => m[axis]! * x + m[axis + 4]! * y + m[axis + 8]! * z + m[axis + 12]!;
    return [along(0), along(1), along(2)];
  });
  const parents = new Map<string, string>();
  const rootOf = (key: string): string => {
    let root = key;
    while (parents.has(root)) root = parents.get(root)!;
    return root;
  };
  const keys = corners.map((corner) => corner.map((value) => Math.round(value * 500)).join());
  for (let i = 0; i < keys.length; i++) {
    const [root, other] = [rootOf(keys[i]!), rootOf(keys[i - (i % 3)]!)];
    if (root !== other) parents.set(root, other);
  }
  const pieces = new Map<string, Vec3[]>();
  for (const [i, corner] of corners.entries()) {
    const root = rootOf(keys[i]!);
    const own = pieces.get(root);
    if (own) own.push(corner);
    else pieces.set(root, [corner]);
  }
  return [...pieces.values()].map((all) => {
    const bound = (pick: (...values: number[]) => number): Vec3 => {
      const end = (axis: number) => all.reduce((best, at) => pick(best, at[axis]!), all[0]![axis]!);
      return [end(0), end(1), end(2)];
    };
    return { name, corners: all, low: bound(Math.min), high: bound(Math.max) };
  });
}

const mix = (a: Vec3, b: Vec3, share: number): Vec3 => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
];

/** What is near a triangle, or crossed by its edges. */
function* touchedBy([a, b, c]: readonly [Vec3, Vec3, Vec3], world: SolidWorld): Generator<string | null> {
  const edges = [
    [a, b],
    [b, c],
    [c, a],
  ] as const;
  let longest = 0;
  for (const [from, to] of edges) {
    const way: Vec3 = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
    const length = Math.hypot(...way);
    longest = Math.max(longest, length);
    let done = 0;
    while (done < length) {
      const { dist, key } = world.raycastHit(mix(from, to, done / length), way, length - done);
      if (dist === Infinity) break;
      yield key;
      done += dist + 0.001;
    }
  }
  const steps = Math.min(MAX_GRAINS, Math.ceil(longest / GRAIN_M));
  for (let i = 0; i <= steps; i++) {
    const [from, to] = [mix(a, b, i / steps), mix(a, c, i / steps)];
    for (let j = 0; j <= i; j++)
      for (const { key } of world.sphereOverlaps(mix(from, to, i && j / i), GAP_M)) yield key;
  }
}

/** Returns the pieces that touch neither something held, such as the ground, nor anything that rests on it. */
export function findFloating(models: readonly PlacedModel[], isHeld: (piece: Piece) => boolean): Piece[] {
  const pieces = models.flatMap(piecesOf);
  const world = new SolidWorld();
  for (const [index, { corners }] of pieces.entries())
    world.addMesh(String(index), corners.flat(), [...corners.keys()], IN_PLACE);
  const touching = pieces.map(() => new Set<number>());
  for (const [index, { corners, low, high }] of pieces.entries()) {
    if (high[0] - low[0] > LARGE_M) continue;
    for (let first = 0; first < corners.length; first += 3) {
      for (const key of touchedBy([corners[first]!, corners[first + 1]!, corners[first + 2]!], world)) {
        touching[index]!.add(Number(key));
        touching[Number(key)]!.add(index);
      }
    }
  }
  const held = new Set(pieces.flatMap((piece, index) => (isHeld(piece) ? [index] : [])));
  // A set also visits what is added meanwhile.
  for (const index of held) for (const other of touching[index]!) held.add(other);
  return pieces.filter((_, index) => !held.has(index));
}
