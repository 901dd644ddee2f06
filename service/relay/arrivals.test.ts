import { expect, test } from 'vitest';
import { Arrivals } from './arrivals';

/** Whether a player counts as just arrived after these positions, each with its time in seconds. */
function arrives(room: string | null, ...steps: readonly (readonly [seconds: number, x: number])[]): boolean {
  const arrivals = new Arrivals();
  for (const [seconds, x] of steps) arrivals.move(room, { x, z: 0 }, seconds * 1000);
  return arrivals.hasJustArrived((steps.at(-1)?.[0] ?? 0) * 1000);
}

test.each<[string, boolean, Parameters<typeof arrives>]>([
  ['a first position', false, [null, [0, 90_000]]],
  ['a gallop, received at once after five seconds', false, [null, [0, 0], [5, 2], [5, 60], [5, 100]]],
  [
    'a ship in fast time',
    false,
    [null, ...Array.from({ length: 99 }, (_, at) => [at / 10, at * 23] as const)],
  ],
  ['a short teleport in a dungeon', false, ['dungeon.1', [0, 0], [1, 80]]],
  ['a journey', true, [null, [0, 0], [20, 9000]]],
  ['a leap through a dungeon', true, ['dungeon.1', [0, 0], [20, 300]]],
  ['many short leaps', true, ['dungeon.1', [0, 0], [0.1, 80], [0.2, 0], [0.3, 80]]],
])('%s: arrived %s', (_name, expected, steps) => {
  expect(arrives(...steps)).toBe(expected);
});
