import { expect, test } from 'vitest';
import type { Vec3 } from '../core/units';
import type { RayHit } from '../physics/collider';
import { headDip } from './headDip';
import { findLedge, LEDGE_REACH_MARGIN, nearestWall } from './ledges';
import { cornerMove, traversalPoint, wallrunMove } from './traversal';

const MISS: RayHit = { dist: Infinity, normal: [0, 0, 0], key: null, back: false };
/** A collider whose hits depend on the start and direction of the ray. */
const feel = (hit: (from: Vec3, along: Vec3) => Partial<RayHit> | null) => ({
  // Fields that a test leaves out come from MISS, so the key is null unless given. A hit beyond
  // the reach counts as a miss.
  raycastHit: (from: Vec3, along: Vec3, reach: number): RayHit => {
    const found = { ...MISS, ...hit(from, along) };
    return found.dist <= reach ? found : MISS;
  },
});

test('a move takes time for its length, and at least 0.2 seconds', () => {
  const ledge = { feet: [0.1, 0, 0] as const, normal: [-1, 0, 0] as const, lipY: 0, key: null };
  expect(cornerMove([0, 0, 0], [0, 0, 0], ledge, 100).dur).toBe(0.2);
  const run = { up: [1, 0, 0] as const, to: [1, 5, 0] as const, normal: [-1, 0, 0] as const, key: 'wall' };
  expect(wallrunMove([1, 0, 0], run)).toMatchObject({ dur: 1.1, hang: null, wall: { normal: [-1, 0, 0] } });
});

test('the path turns at its fraction of the time, and immediately if that is 0', () => {
  const run = { up: [2, 0, 0] as const, to: [2, 4, 0] as const, normal: [-1, 0, 0] as const, key: null };
  const move = wallrunMove([0, 0, 0], run);
  expect(traversalPoint(move, 0)).toEqual([0, 0, 0]);
  expect(traversalPoint(move, 1)).toEqual([2, 4, 0]);
  // With a split of 0 the first leg takes no time, so time 0 already gives the turning point
  // instead of the start.
  expect(traversalPoint({ ...move, split: 0 }, 0)).toEqual([2, 0, 0]);
});

test('a floor is not a wall, and the nearer of two walls counts', () => {
  // The floor is nearest at 0.1 but faces up. Of the two walls, 0.3 beats 0.4, and the key 'low'
  // would reveal a wrong choice.
  const collider = feel(([, y]) => {
    if (y < 0.7) return { dist: 0.1, normal: [0, 1, 0] };
    return y < 1.3 ? { dist: 0.4, normal: [0, 0.3, -0.9], key: 'low' } : { dist: 0.3, normal: [0, 0, -1] };
  });
  expect(nearestWall(collider, [0, 0, 0], [0, 0, 1], 1.8, 0.5)).toEqual({
    dist: 0.3,
    normal: [0, 0, -1],
    key: null,
  });
});

test("a wall exactly at arm's length has no ledge", () => {
  const body = { radius: 0.3 };
  const atReach = feel((_, along) =>
    along[1] === 0 ? { dist: body.radius + LEDGE_REACH_MARGIN - 0.02 } : null,
  );
  expect(findLedge(atReach, [0, 0, 0], [0, 0, 1], 1.5, body)).toBeNull();
  expect(findLedge(atReach, [0, 0, 0], [0, 0, 1], Number.NaN, body)).toBeNull();
});

test.each([
  { name: 'a lintel above the eye', beam: [1.7, 2], crouching: false, dips: true },
  { name: 'a wall', beam: [0, 3], crouching: false, dips: false },
  { name: 'a lintel, already crouching', beam: [1.7, 2], crouching: true, dips: false },
])('the head ducks for $name: $dips', ({ beam, crouching, dips }) => {
  const [low, high] = beam as [number, number];
  // The upper probe starts at 1.8 + 0.02 = 1.82, inside both beams. The eye at 1.66 sees below the
  // lintel from 1.7, but not through the wall from 0.
  const collider = feel(([, y]) =>
    y > low && y < high ? { dist: 0.4, normal: [0, 0, -1], key: 'beam' } : null,
  );
  const body = {
    pos: [0, 0, 0] as Vec3,
    eye: [0, 1.66, 0] as Vec3,
    height: 1.8,
    standCapsule: 1.8,
    standingHeightAdjustment: 0,
    crouching,
    collider,
  };
  headDip(body, 0, 1);
  expect(body.standingHeightAdjustment > 0).toBe(dips);
});
