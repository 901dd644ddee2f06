/** Finds the widest view of open land, for test places. */

import type { SoftBody } from '../player/playerMotor';
import { Trunks } from './streaming/trunks';
import type { Uses } from './uses';

/**
 * Slopes are metres of rise per metre: steepest allows less than 1.28 m over the 8 m that isLevel
 * probes.
 */
const VIEW = {
  searchedM: 240,
  stepM: 40,
  directions: 16,
  farM: 480,
  sampleM: 12,
  openM: 8,
  steepest: 0.16,
} as const;

/** Goes to level ground near the player from which most land is seen, and looks there. */
export async function walkToView(
  world: Uses<'body' | 'control' | 'groundHeight' | 'streamer' | 'until'>,
): Promise<void> {
  const [x, , z] = world.body.pos;
  const edge = VIEW.searchedM + VIEW.farM;
  // A view from the edge of the searched square reaches 480 m farther, so land must be ready up to
  // 240 + 480 = 720 m away, tested at the four corners.
  await world.until(() =>
    [-edge, edge].every((east) =>
      [-edge, edge].every((north) => world.streamer.isReadyAt(x + east, z + north)),
    ),
  );
  const isLevel = (east: number, north: number): boolean => {
    const height = world.groundHeight(east, north);
    const rise = (aside: number, up: number) =>
      Math.abs(world.groundHeight(east + aside, north + up) - height) / 8;
    return height > 1 && Math.max(rise(8, 0), rise(-8, 0), rise(0, 8), rise(0, -8)) < VIEW.steepest;
  };
  /** Metres of visible land in one direction. */
  const seenFrom = (east: number, north: number, yaw: number): number => {
    const eye = world.groundHeight(east, north) + 1.7;
    // The first sample always counts, as any slope exceeds negative infinity.
    let [highest, seen] = [-Infinity, 0];
    for (let way: number = VIEW.sampleM; way < VIEW.farM; way += VIEW.sampleM) {
      const slope = (world.groundHeight(east + Math.sin(yaw) * way, north + Math.cos(yaw) * way) - eye) / way;
      // Land is seen if it reaches the steepest line of sight so far. A bank 5 m up at 24 m gives
      // (5 - 1.7) / 24 = 0.14 and hides flat ground behind it.
      if (slope >= highest) seen += VIEW.sampleM;
      highest = Math.max(highest, slope);
    }
    return seen;
  };
  const trunks = new Trunks(world.streamer);
  /** No tree stands close in front of the eye. */
  const isOpen = (east: number, north: number, yaw: number): boolean => {
    const near: SoftBody[] = [];
    trunks.addNear([east, 0, north], VIEW.openM, near);
    // A cosine of 0.75 is about 41 degrees: trunks farther aside or behind do not matter. Without
    // trunks the view is open.
    return near.every(({ feet }) => Math.cos(Math.atan2(feet[0] - east, feet[2] - north) - yaw) < 0.75);
  };
  // If no spot qualifies, the player keeps their place and direction.
  let best = { east: x, north: z, yaw: world.control.camera.yaw, seen: 0 };
  for (let east = x - VIEW.searchedM; east <= x + VIEW.searchedM; east += VIEW.stepM) {
    for (let north = z - VIEW.searchedM; north <= z + VIEW.searchedM; north += VIEW.stepM) {
      if (!isLevel(east, north)) continue;
      const views = Array.from({ length: VIEW.directions }, (_, turn) =>
        seenFrom(east, north, (turn / VIEW.directions) * Math.PI * 2),
      );
      for (const [turn, middle] of views.entries()) {
        // Adds both neighbouring directions, so that a broad view beats a narrow gap. The first
        // and last directions are neighbours, hence the wrapping indices.
        const seen = middle + views.at(turn - 1)! + views[(turn + 1) % VIEW.directions]!;
        // The trunks are looked up only for a view that would win.
        if (seen > best.seen && isOpen(east, north, (turn / VIEW.directions) * Math.PI * 2))
          best = { east, north, yaw: (turn / VIEW.directions) * Math.PI * 2, seen };
      }
    }
  }
  world.body.place([best.east, world.groundHeight(best.east, best.north), best.north]);
  world.control.face(best.yaw);
}
