/*
 * Lays roads by hand as direction masks and checks the line that `roadLine` joins from the strokes
 * of each map pixel. The second test looks at the strokes of a single pixel.
 */
import { expect, test } from 'vitest';
import { RoadDirectionBits } from '../../core/codes/roads';
import { MAP_PIXEL_METRES, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { planRoads } from './layRoads';
import { roadLine } from './roadLine';

const bit = (dx: number, dy: number) => RoadDirectionBits.find((way) => way.dx === dx && way.dy === dy)!.bit;

test('the line follows the road without gaps through bends and crossings, and is the same in reverse', () => {
  const plane = () => new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
  const planes = { roads: plane(), tracks: plane() };
  const pixels = [
    { x: 10, y: 10 },
    { x: 11, y: 10 },
    { x: 12, y: 11 },
    { x: 12, y: 12 },
  ];
  const put = (x: number, y: number, mask: number) => {
    planes.roads[y * WORLD_WIDTH + x] = mask;
  };
  put(10, 10, bit(1, 0) | bit(-1, 0));
  put(11, 10, bit(-1, 0) | bit(1, 1));
  // Three directions make this a crossing: its strokes end in the middle, and the line is joined
  // from two of them. The pixel before has one stroke from side to side.
  put(12, 11, bit(-1, -1) | bit(0, 1) | bit(1, 0));
  put(12, 12, bit(0, -1));
  const line = roadLine(planes, pixels, () => false);
  const steps = line.slice(1).map(([x, z], at) => Math.hypot(x - line[at]![0], z - line[at]![1]));
  expect(Math.max(...steps)).toBeLessThan(40);
  // It begins at the side of the first map pixel, where travellers may be, and ends in the middle of the last.
  expect(line[0]![0]).toBeCloseTo(10 * MAP_PIXEL_METRES);
  expect(line.at(-1)![1]).toBeCloseTo((WORLD_HEIGHT - 12.5) * MAP_PIXEL_METRES);
  const back = roadLine(planes, [...pixels].reverse(), () => false);
  // Forwards the line covers pixel 10 from its western side, backwards it stops in the middle at
  // 10.5, so only the stretch beyond can be equal.
  const inner = (points: typeof line) =>
    points.filter(([x]) => x > 10.6 * MAP_PIXEL_METRES && x < 12 * MAP_PIXEL_METRES);
  expect(inner(back)).toEqual(inner(line).reverse());
});

test('a track leads up to the road that it joins, also where the road bends', () => {
  const masks = { roads: bit(0, 1) | bit(1, 0), roadCorners: 0, paths: bit(-1, 0), pathCorners: 0 };
  const strokes = planRoads(masks, null, 10, 10);
  // Tracks come after roads in the plan. Taking this one out keeps its own points from making the
  // distance zero.
  const track = strokes.pop()!;
  const [x, z] = track.points.slice(-2);
  const away = strokes.flatMap(({ points }) =>
    Array.from({ length: points.length / 2 }, (_, at) =>
      Math.hypot(points[at * 2]! - x!, points[at * 2 + 1]! - z!),
    ),
  );
  expect(Math.min(...away)).toBeLessThan(0.5);
});
