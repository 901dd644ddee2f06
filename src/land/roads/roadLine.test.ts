import { expect, test } from 'vitest';
import { RoadDirectionBits } from '../../core/codes/roads';
import { MAP_PIXEL_METRES, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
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
  put(10, 10, bit(1, 0));
  put(11, 10, bit(-1, 0) | bit(1, 1));
  put(12, 11, bit(-1, -1) | bit(0, 1) | bit(1, 0));
  put(12, 12, bit(0, -1));
  const line = roadLine(planes, pixels, () => false);
  const steps = line.slice(1).map(([x, z], at) => Math.hypot(x - line[at]![0], z - line[at]![1]));
  // Only the part from the middle of the first place to its edge is straight.
  expect(Math.max(...steps.slice(1, -1))).toBeLessThan(40);
  expect(Math.max(...steps)).toBeLessThan(MAP_PIXEL_METRES / 2 + 1);
  const back = roadLine(planes, [...pixels].reverse(), () => false);
  expect(back).toEqual([...line].reverse());
});
