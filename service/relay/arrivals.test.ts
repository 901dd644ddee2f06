import { expect, test } from 'vitest';
import { Arrivals } from './arrivals';

/** What a player can do to others nearby after these positions, each with its time in seconds. */
function reachAfter(
  room: string | null,
  ...steps: readonly (readonly [seconds: number, x: number])[]
): string {
  const arrivals = new Arrivals();
  for (const [seconds, x] of steps) arrivals.move(room, { x, z: 0 }, seconds * 1000);
  const now = (steps.at(-1)?.[0] ?? 0) * 1000;
  return arrivals.allows(false, now) ? 'fight' : arrivals.allows(true, now) ? 'sail past' : 'nothing';
}

const evenly = (metresPerSecond: number) =>
  Array.from({ length: 99 }, (_, at) => [at / 10, (at * metresPerSecond) / 10] as const);

test.each<[string, string, Parameters<typeof reachAfter>]>([
  ['a first position', 'fight', [null, [0, 90_000]]],
  ['a gallop, received at once after five seconds', 'fight', [null, [0, 0], [5, 2], [5, 60], [5, 100]]],
  ['a long gallop', 'fight', [null, ...evenly(28)]],
  ['a ship in fast time', 'sail past', [null, ...evenly(230)]],
  ['a short teleport in a dungeon', 'fight', ['dungeon.1', [0, 0], [1, 80]]],
  ['a journey', 'nothing', [null, [0, 0], [20, 9000]]],
  ['a leap through a dungeon', 'nothing', ['dungeon.1', [0, 0], [20, 300]]],
  ['many short leaps', 'nothing', ['dungeon.1', [0, 0], [0.1, 80], [0.2, 0], [0.3, 80]]],
])('after %s a player can %s', (_name, expected, steps) => {
  expect(reachAfter(...steps)).toBe(expected);
});
