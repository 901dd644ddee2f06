/*
 * Checks the chain from raw triangles to waypoints: scenes of flat rectangles go through
 * navmeshBuild, and most path queries run on the exported mesh after NavWays has read it back. The
 * first tests look at the mesh or the exported fields themselves, the later ones at the waypoints
 * that findWay writes into a Float32Array. Two tests skip the geometry and hand polygons straight
 * to NavWays, so that the exact corners are known in advance. Each test makes its own scene;
 * queries within a test reuse one buffer, of which only the first count × 3 numbers matter.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../core/units';
import { exportNavmesh, INDOOR_AGENT, navmeshBuild, WALKING_AGENT } from './navmeshBuild';
import { NavWays } from './navWays';

/** Boxes; only their upper sides matter here. */
function floors(...tops: readonly (readonly [x0: number, z0: number, x1: number, z1: number, y: number])[]) {
  const vertices: number[] = [];
  const indices: number[] = [];
  for (const [x0, z0, x1, z1, y] of tops) {
    const first = vertices.length / 3;
    // The order of the corners decides which way the face looks. This one gives a normal with an
    // upward part of 1; reversed it would be -1, and columnBoxes would mark the whole floor as
    // unwalkable.
    vertices.push(x0, y, z0, x1, y, z0, x1, y, z1, x0, y, z1);
    indices.push(first, first + 1, first + 2, first, first + 2, first + 3);
  }
  return { vertices, indices };
}

/**
 * Sums the polygons by the shoelace formula. The sign is chosen so that corners running clockwise
 * seen from above count as positive: (0, 0), (0, 1), (1, 1), (1, 0) in x and z gives 2, halved to
 * an area of 1.
 */
const areaOf = (mesh: ReturnType<typeof navmeshBuild>['chf']['mesh']) =>
  mesh.polys.reduce((sum, { verts }) => {
    const corners = verts.map((vertex) => mesh.verts[vertex]!);
    const area = corners.reduce((total, a, i) => {
      const b = corners[(i + 1) % corners.length]!;
      return total + a.z * b.x - a.x * b.z;
    }, 0);
    // Checked per polygon, because one with reversed winding would otherwise just lower the sum
    // unnoticed.
    expect(area).toBeGreaterThan(0);
    return sum + area / 2;
  }, 0);

test('a hall with a step and a pillar becomes a few convex polygons that cover it', () => {
  // The floor has a hole of two metres for a pillar. The step of 0.3 can be climbed, the balcony cannot be reached.
  const { vertices, indices } = floors(
    [0, 0, 12, 5, 0],
    [0, 7, 12, 12, 0],
    [0, 5, 5, 7, 0],
    [7, 5, 12, 7, 0],
    [12, 0, 15, 12, 0.3],
    [16, 0, 20, 12, 3],
  );
  const anchor: Vec3 = [1, 1, 1];
  const build = navmeshBuild(vertices, indices, { floor: -1, anchor });
  const { mesh } = build.chf;
  expect(build.stats).toMatchObject({ tris: 12, polys: mesh.polys.length });
  expect(mesh.polys.length).toBeLessThan(30);
  expect(mesh.polys.every(({ verts }) => verts.length <= mesh.nvp)).toBe(true);
  // Hall and step together are 15 by 12 metres, the hole is 2 by 2, which makes 176. Erosion takes
  // one cell of 0.25 m along walls and edges, so the mesh must stay below that, but above 149.6.
  const whole = 15 * 12 - 4;
  expect(areaOf(mesh)).toBeGreaterThan(whole * 0.85);
  expect(areaOf(mesh)).toBeLessThan(whole);
  expect(mesh.verts.every(({ y }) => y < 1)).toBe(true);
  expect(mesh.verts.some(({ y }) => y > 0.2)).toBe(true);
});

test('there is nothing to walk on below the given floor or under a low ceiling', () => {
  const { vertices, indices } = floors([0, 0, 6, 6, 0], [3, 0, 6, 6, 1.2], [0, 8, 6, 12, -4]);
  // The second anchor is above the sunken floor at -4. That floor is below the limit of -2 and
  // already unwalkable when seeds are looked up, so this anchor yields no seed and must not bring
  // the floor back.
  const build = navmeshBuild(vertices, indices, { floor: -2, anchor: [1, 0, 1], anchors: [[1, -3, 10]] });
  const highest = Math.max(...build.chf.mesh.verts.map(({ x }) => x));
  // From x = 3 on only 1.2 m is free, less than the agent's 1.6. The top of the low ceiling is no
  // way out either, since 1.2 is more than the highest step of 0.45.
  expect(highest).toBeLessThanOrEqual(3.3);
  expect(Math.max(...build.chf.mesh.verts.map(({ z }) => z))).toBeLessThan(7);
});

test('the export rounds heights, keeps horizontal positions and packs the cells', () => {
  const span = (walkable: boolean, reg: number) => [{ column: 0, row: 0, y: 0, ceiling: 9, walkable, reg }];
  const mesh = { verts: [{ x: 0.12345, y: 1.2344, z: 7 }], polys: [{ verts: [0], reg: 0 }], nvp: 6 };
  // Nine cells need two bytes. Only cells 0 and 8 are both walkable and in a region, so each byte
  // has just its lowest bit set, which gives 01 and 01.
  const spans = [
    span(true, 1),
    span(true, 0),
    undefined,
    span(false, 1),
    undefined,
    undefined,
    undefined,
    undefined,
    span(true, 4),
  ];
  const chf = { cs: 0.3, xmin: 0, zmin: 0, nx: 3, nz: 3, spans, mesh };
  expect(exportNavmesh({ chf })).toMatchObject({
    v: [0.12345, 7, 1.234],
    stride: 3,
    p: [[0]],
    reg: [0],
    walk: '0101',
  });
});

test('the path leads round the pillar, and there is none to the balcony', () => {
  const { vertices, indices } = floors(
    [0, 0, 12, 4, 0],
    [0, 8, 12, 12, 0],
    [0, 4, 4, 8, 0],
    [8, 4, 12, 8, 0],
    [16, 0, 20, 12, 3],
  );
  // The extra anchor keeps the balcony in the mesh. The missing path at the end thus comes from
  // the gap between x = 12 and 16, not from a balcony without polygons.
  const build = navmeshBuild(vertices, indices, { floor: -1, anchor: [1, 1, 1], anchors: [[18, 4, 6]] });
  // Exported and read again, as it comes from the worker.
  const ways = NavWays.read(exportNavmesh(build));
  expect([ways.isWalkable(2, 2), ways.isWalkable(6, 6), ways.isWalkable(40, 2)]).toEqual([
    true,
    false,
    false,
  ]);
  const corners = new Float32Array(48);
  // The mesh may cut a corner by a little more than a cell.
  const from: Vec3 = [6, 0, 1];
  const to: Vec3 = [6.5, 0, 11];
  const count = ways.findWay(from, to, corners);
  // The waypoints do not include the start, so it is put in front to have the first leg checked
  // too.
  const points: Vec3[] = [from];
  for (let i = 0; i < count; i++) points.push([corners[i * 3]!, corners[i * 3 + 1]!, corners[i * 3 + 2]!]);
  expect(points.at(-1)).toEqual(to);
  let length = 0;
  for (const [i, b] of points.entries()) {
    const a = points[i - 1];
    if (!a) continue;
    length += Math.hypot(b[0] - a[0], b[2] - a[2]);
    // Samples 5 % apart catch a leg that crosses the pillar although both its ends are outside.
    // The forbidden square is 0.4 m smaller on each side than the real one, from 4 to 8.
    for (let share = 0; share <= 1; share += 0.05) {
      const x = a[0] + (b[0] - a[0]) * share;
      const z = a[2] + (b[2] - a[2]) * share;
      expect(x > 4.4 && x < 7.6 && z > 4.4 && z < 7.6, `through the pillar at ${x},${z}`).toBe(false);
    }
  }
  // Round the corners (8, 4) and (8, 8) the shortest way is about 3.6 + 4 + 3.4 = 11 metres. The
  // limit leaves room for the margin, but not for a real detour.
  expect(length).toBeLessThan(13.5);
  expect(ways.findWay(from, [18, 3, 6], corners)).toBe(0);
});

test.each([
  ['dungeons', WALKING_AGENT],
  ['buildings', INDOOR_AGENT],
])('a door of 1.2 m connects two rooms wherever it is in the wall: %s', (_, agent) => {
  const corners = new Float32Array(48);
  const isBlocked = (from: number) => {
    // Positions are rounded, so both jambs can be just inside their cells.
    const [west, east] = [from + 1e-5, from + 1.2 - 1e-5];
    const { vertices, indices } = floors([0, 0, 6, 8, 0]);
    // A wall across the room at z = 4 with a gap, and two jambs 0.3 m deep. The faces are upright,
    // so they are never walkable themselves and only block the cells they touch.
    const walls = [
      [0, 4, west, 4],
      [west, 4, west, 4.3],
      [east, 4, east, 4.3],
      [east, 4, 6, 4],
    ] as const;
    for (const [x0, z0, x1, z1] of walls) {
      const first = vertices.length / 3;
      vertices.push(x0, 0, z0, x1, 0, z1, x1, 3, z1, x0, 3, z0);
      indices.push(first, first + 1, first + 2, first, first + 2, first + 3);
    }
    const build = navmeshBuild(vertices, indices, { floor: -1, anchor: [1, 0, 1], agent });
    return NavWays.read(exportNavmesh(build)).findWay([1, 0, 1], [1, 0, 7], corners) === 0;
  };
  // Thirty positions from 2 to 3.45 in steps of 0.05 move the door across several cells of either
  // agent, so that it meets the grid at different offsets.
  const doors = Array.from({ length: 30 }, (_, at) => 2 + at / 20);
  expect(doors.filter(isBlocked)).toEqual([]);
});

test('the path from door to door leads through a large hall, not along the corridor behind it', () => {
  const hall = [4, 0, 24, 10, 0] as const;
  const { vertices, indices } = floors(hall, [-4, 1, 4, 3, 0], [-4, 7, 4, 9, 0], [-6, 1, -4, 9, 0]);
  const ways = NavWays.read(exportNavmesh(navmeshBuild(vertices, indices, { floor: -1, anchor: [5, 0, 1] })));
  const corners = new Float32Array(48);
  const count = ways.findWay([3, 0, 2], [3, 0, 8], corners);
  // Both ends are at x = 3, one metre from the hall, while the corridor starts seven metres
  // further west. A waypoint below 3 would mean the wrong way was taken.
  const west = Math.min(...Array.from({ length: count }, (_, i) => corners[i * 3]!));
  expect(west).toBeGreaterThanOrEqual(3);
});

/** The waypoints on a mesh of these polygons. Vertices are x, z and height. */
function pathAcross(v: readonly number[], p: readonly number[][], from: Vec3, to: Vec3): readonly number[] {
  // A build without triangles supplies the remaining fields with a grid of no cells, so the search
  // has only the given polygons, all in region 1.
  const empty = exportNavmesh(navmeshBuild([], [], { floor: 0, anchor: [0, 0, 0] }));
  const path = new Float32Array(30);
  const count = NavWays.read({ ...empty, v, p, reg: p.map(() => 1) }).findWay(from, to, path);
  return [...path.subarray(0, count * 3)];
}

test('the path along a wall turns at the near side of a wide opening in it', () => {
  const corners = [
    [0, 0],
    [8, 0],
    [8, 3],
    [6, 3],
    [4, 3],
    [0, 3],
    [8, 6],
    [6, 6],
    [4, 6],
    [2, 6],
    [0, 6],
  ] as const;
  // A hall, a room, and a second one in two parts.
  const polygons = [
    [0, 5, 4, 3, 2, 1],
    [3, 7, 6, 2],
    [5, 10, 9, 4],
    [4, 9, 8],
  ];
  const vertices = corners.flatMap(([x, z]) => [x, z, 0]);
  // The goal is in the last triangle, which is joined to the rest only by the edge from (4, 3) to
  // (2, 6). The way leaves the room at (6, 3) and must turn at (4, 3), the nearer end of the
  // opening.
  expect(pathAcross(vertices, polygons, [7, 0, 5], [3.5, 0, 5])).toEqual([6, 0, 3, 4, 0, 3, 3.5, 0, 5]);
});

test('the path does not lead back from a point that has just passed the edge of its polygon', () => {
  const corners = [
    [3, 4],
    [10, 4],
    [10, 2],
    [3, 2],
    [0, 2],
    [20, 2],
    [20, 1.9],
    [0, 1.9],
    [20, 0],
    [0, 0],
  ] as const;
  // An alcove beside a corridor in two strips. The corridor's hollow shows only in the alcove's height.
  const polygons = [
    [0, 1, 2, 3],
    [4, 3, 2, 5, 6, 7],
    [7, 6, 8, 9],
  ];
  const vertices = corners.flatMap(([x, z], at) => [x, z, at < 4 ? -2 : 0]);
  // The start is 0.05 past the alcove's edge at z = 2, but its height of -2 fits the alcove. The
  // goal alone is expected, without a waypoint back on that edge.
  expect(pathAcross(vertices, polygons, [8, -2, 1.95], [1, 0, 0.5])).toEqual([1, 0, 0.5]);
});

test('a path that is searched again on the way up or down stairs never leads back', () => {
  const [foot, top, high] = [10, 22, 7.2];
  const { vertices, indices } = floors([0, 0, foot, 6, 0], [top, 0, 30, 6, high]);
  const first = vertices.length / 3;
  // The ramp rises 7.2 over 12 metres, about 0.54 radians and well below the steepest slope of
  // 0.9.
  vertices.push(foot, 0, 2, top, high, 2, top, high, 4, foot, 0, 4);
  indices.push(first, first + 1, first + 2, first, first + 2, first + 3);
  const upstairs: Vec3 = [28, high, 1];
  const downstairs: Vec3 = [2, 0, 5];
  const build = navmeshBuild(vertices, indices, { floor: -1, anchor: downstairs, agent: INDOOR_AGENT });
  const ways = NavWays.read(exportNavmesh(build));
  const corners = new Float32Array(48);
  const leadsBack = (x: number) => {
    const here: Vec3 = [x, ((x - foot) / (top - foot)) * high, 3];
    return [upstairs, downstairs].some((goal) => {
      const isFound = ways.findWay(here, goal, corners) > 0;
      // The product is negative if the first waypoint and the goal are on opposite sides of x. At
      // x = 12 with the goal at 28, a waypoint at 11 gives -1 × 16. A missing path counts as a
      // failure too.
      return !isFound || (corners[0]! - x) * (goal[0] - x) < 0;
    });
  };
  const steps = Array.from({ length: 23 }, (_, step) => foot + 0.5 + step / 2);
  expect(steps.filter(leadsBack)).toEqual([]);
});
