/** Stands the player before a party that is on the road near by: `?place=gate&meet=merchants`. */

import { mapPixelAt, mapPixelOrigin, metresFromUnits, unitsFromMetres } from '../../core/units';
import { placeOf, tripsOn } from '../../life/roads/wayfarers';
import { RoadsAround } from '../events/roadsAround';
import type { WorldRuntime } from '../worldRuntime';

/** Towns around that are asked for their roads. */
const TOWNS = 60;
/** Minutes that they take to where the player stands. */
const AHEAD = 2.5;

export async function meetTrial(
  world: WorldRuntime,
  kind: string,
): Promise<Readonly<Record<string, number>>> {
  const roads = new RoadsAround(world.data);
  for (let town = 0; town < TOWNS; town++) roads.near(world.streamer.current);
  const { maps } = world.data;
  for (let { minutes } = world.clock; ; minutes += 20) {
    for (const trip of roads.near(world.streamer.current).flatMap((road) => tripsOn(road, minutes))) {
      const { x, z, yaw } = placeOf(trip, minutes + AHEAD);
      const pixel = mapPixelAt(unitsFromMetres(x), unitsFromMetres(z));
      if (trip.row.key !== kind || maps.locationAt(pixel.x, pixel.y)) continue;
      world.clock.minutes = minutes;
      const origin = mapPixelOrigin(pixel.x, pixel.y);
      const [east, north] = [x - metresFromUnits(origin.x), z - metresFromUnits(origin.z)];
      await world.travelTo(pixel, ([cx, cy, cz]) => [cx + east, cy, cz + north], yaw + Math.PI);
      await world.until(() => world.streamer.whole && !world.controller.changing);
      return { tripMinute: minutes };
    }
  }
}
