/*
 * Checks the solid geometry of a scene in two ways: against a slow search over a flat list of
 * triangles, and against small scenes whose distances can be worked out by hand. The list for the
 * slow search comes from the world's own `gather`, so the first test compares two ways of querying
 * the same geometry. Each test builds its own `SolidWorld`, mostly from one cube that is scaled,
 * skewed or moved by a matrix.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../core/random';
import type { Vec3 } from '../core/units';
import { BodySpace } from './bodySpace';
import { HeightField } from './heightField';
import { isEnclosed } from './isEnclosed';
import { SolidWorld } from './solidWorld';
import { TriangleList } from './triangles';

const AT_ORIGIN = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
/**
 * Bits 0, 1 and 2 of a corner's index select the positive side on x, y and z: corner 5 is [1, -1,
 * 1]. The edge is 2 long, so a scale of 3 gives a box from -3 to 3.
 */
const CUBE = [-1, -1, -1, 1, -1, -1, -1, 1, -1, 1, 1, -1, -1, -1, 1, 1, -1, 1, -1, 1, 1, 1, 1, 1];
/**
 * The order of the corners matters: it decides the direction of the normal and whether a hit
 * counts as one from behind.
 */
const CUBE_FACES = [
  [0, 1, 2, 1, 3, 2],
  [4, 6, 5, 5, 6, 7],
  [0, 2, 4, 4, 2, 6],
  [1, 5, 3, 5, 7, 3],
  [0, 4, 1, 1, 4, 5],
  [2, 3, 6, 3, 7, 6],
].flat();

function hills(): HeightField {
  const height = (column: number, row: number) => Math.sin(column * 0.7) * 4 + Math.cos(row * 0.45) * 3;
  return new HeightField({ cells: 32, cellSize: 6.4, height }, -100, 0, -100);
}

/** Reference implementation: tests the ray against every triangle. */
function slowRay(all: TriangleList, origin: Vec3, direction: Vec3, reach: number): number {
  let best = Infinity;
  for (let i = 0; i < all.count; i++) {
    const t = all.corners.subarray(i * 9, i * 9 + 9);
    const e = [0, 1, 2].map((axis) => t[3 + axis]! - t[axis]!) as unknown as Vec3;
    const f = [0, 1, 2].map((axis) => t[6 + axis]! - t[axis]!) as unknown as Vec3;
    const s = [0, 1, 2].map((axis) => origin[axis]! - t[axis]!) as unknown as Vec3;
    const p = cross(direction, f);
    const det = dot(e, p);
    const u = dot(s, p) / det;
    const q = cross(s, e);
    const v = dot(direction, q) / det;
    const dist = dot(f, q) / det;
    // A ray parallel to the triangle has `det` 0, which makes `u` and `v` infinite or NaN, so this
    // condition fails without a separate check.
    if (u >= 0 && v >= 0 && u + v <= 1 && dist > 1e-6 && dist < reach) best = Math.min(best, dist);
  }
  return best;
}
const cross = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];
const dot = (a: Vec3, b: Vec3) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

test('a ray hits the same as a search of all triangles, also after the origin moved', () => {
  const random = seededRandom(7);
  const spread = (size: number) => (random() - 0.5) * size;
  const world = new SolidWorld();
  const put = (first: number, last: number) => {
    for (let i = first; i < last; i++) {
      const size = 0.3 + random() * 6;
      const matrix = [size, 0, spread(2), 0, 0, size, 0, 0, spread(2), 0, size, 0, 0, 0, 0, 1];
      // The remainder puts boxes 50 to 89 into the buckets of 0 to 39, so one bucket holds boxes
      // that are far apart.
      world.addMesh(`box${i % 50}`, CUBE, CUBE_FACES, matrix, [spread(180), spread(30), spread(180)]);
    }
  };
  put(0, 40);
  put(50, 90);
  world.addGround('hills', hills());
  const all = new TriangleList();
  for (let i = 0; i < 300; i++) {
    if (i === 100) world.offsetOrigin(-31.4, 12.25);
    // Some are added later: new objects, and parts of existing ones.
    if (i === 200) put(40, 60);
    // The list holds positions in the frame of its last filling, so it is filled again after the
    // origin moves at 100 and after boxes are added at 200.
    if (i % 100 === 0) {
      all.begin(-500, -500, -500, 500, 500, 500);
      world.gather(all);
    }
    const origin: Vec3 = [spread(200), spread(40), spread(200)];
    // Every fifth ray is level and every seventh has no z part, to reach the branches for a
    // direction component of zero.
    const aim: Vec3 = [spread(2), i % 5 ? spread(1) : 0, i % 7 ? spread(2) : 0];
    const length = Math.hypot(...aim);
    const direction: Vec3 = [aim[0] / length, aim[1] / length, aim[2] / length];
    const slow = slowRay(all, origin, direction, 90);
    const quick = world.raycast(origin, direction, 90);
    if (Number.isFinite(slow)) expect(quick, `ray ${i}`).toBeCloseTo(slow, 2);
    else expect(quick, `ray ${i}`).toBe(Infinity);
  }
});

test('removing a bucket removes its triangles, and it can be added again at another place', () => {
  const world = new SolidWorld();
  const down: Vec3 = [0, -1, 0];
  world.addMesh('floor', CUBE, CUBE_FACES, AT_ORIGIN, [0, -5, 0]);
  world.addMesh('door', CUBE, CUBE_FACES, AT_ORIGIN);
  expect(world.raycastHit([0, 4, 0], down, 20)).toMatchObject({ dist: 3, key: 'door', normal: [0, 1, 0] });
  world.removeBucket('door');
  expect(world.raycastHit([0, 4, 0], down, 20)).toMatchObject({ dist: 8, key: 'floor' });
  // The bucket's old box is kept and grows to x = 41.75, so the ray at x = 0 still tests this
  // bucket but must find no triangle there.
  world.addMesh('door', CUBE, CUBE_FACES, AT_ORIGIN, [40, 0, 0]);
  expect(world.raycast([0, 4, 0], down, 20)).toBe(8);
  expect(world.raycast([40, 4, 0], down, 20)).toBe(3);
});

test('a point is enclosed only inside a solid object', () => {
  const world = new SolidWorld();
  world.addMesh('rock', CUBE, CUBE_FACES, [3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1]);
  expect(isEnclosed(world, [0, -1, 0])).toBe(true);
  expect(isEnclosed(world, [0, 3, 0])).toBe(false);
  expect(isEnclosed(world, [4, 0, 0])).toBe(false);
  world.addMesh(
    'city wall',
    CUBE,
    CUBE_FACES,
    [40, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1.6, 0, 0, 0, 0, 1],
    [0, 0, 20],
  );
  expect(isEnclosed(world, [0, -2.9, 20])).toBe(true);
  // The private fields are reachable only through the world itself, hence `bind`.
  expect(isEnclosed({ raycastHit: world.raycastHit.bind(world) }, [0, 0, 0])).toBe(false);
});

test('distances between objects do not change when the origin moves', () => {
  const world = new SolidWorld();
  world.addMesh('box', CUBE, CUBE_FACES, AT_ORIGIN, [40, 0, 0]);
  world.offsetOrigin(-30, 0);
  // The box at 40 is now at 40 - 30 = 10. A hit at 40 would mean no shift, one at 70 a shift with
  // the wrong sign.
  const hits = [10, 40, 70].map((x) => world.raycast([x, 5, 0], [0, -1, 0], 20));
  expect(hits).toEqual([4, Infinity, Infinity]);
});

test.each([
  { apart: 0.4, fits: false },
  { apart: 0.8, fits: true },
])('a body of 0.7 m fits between two walls $apart m apart: $fits', ({ apart, fits }) => {
  const world = new SolidWorld();
  // The cube reaches 1 to each side of its centre, so the inner faces are at ±`apart` / 2: ±0.2 or
  // ±0.4, against a half width of 0.35.
  for (const side of [-1, 1])
    world.addMesh(`wall${side}`, CUBE, CUBE_FACES, AT_ORIGIN, [side * (1 + apart / 2), 1, 0]);
  const space = new BodySpace();
  space.gather(world, -2, -1, -2, 2, 3, 2);
  expect(space.pushOut([0, 0, 0], 0.3, 1.8, 0.35, true)).toBe(fits);
});
