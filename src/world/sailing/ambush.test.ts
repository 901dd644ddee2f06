/*
 * Checks where `ambushOn` places an ambush along a straight journey east, with an island in the
 * way and a stubbed desk that offers a contract from a chosen column onwards.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { middleOfPixel } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { testWorld } from '../testWorld';
import { ambushOn } from './ambush';
import { launch } from './boat';

/** An island on the map pixels 14 to 16. */
const world = testWorld({
  data: {
    maps: { getClimateIndex: (x: number) => (x >= 14 && x <= 16 ? CLIMATE.Moor : CLIMATE.Sea) },
  } as never,
});

test('pirates wait for a cargo on the open sea, and not for a rowboat', () => {
  const [x, z] = middleOfPixel({ x: 10, y: 50 });
  const wayOf = (name: string, from: number) =>
    ambushOn(
      world,
      { hunted: [], contractToRaid: (_, at) => ((at?.x ?? 0) >= from ? ({} as never) : null) },
      launch(1, HULLS.find((hull) => hull.name === name)!, { x, z, yaw: 0 }),
      { x: 30, y: 50 },
    );
  expect(wayOf('Large Boat', 12)).toEqual({ at: { x: 12, y: 50 }, share: 0.1 });
  // Pixel 13 touches the island at 14, and 17 touches it at 16, so 18 is the first with sea all
  // round.
  expect(wayOf('Large Boat', 13)?.at.x).toBe(18);
  expect([wayOf('Large Boat', 99), wayOf('Rowboat', 12)]).toEqual([null, null]);
});
