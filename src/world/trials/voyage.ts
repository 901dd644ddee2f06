/**
 * Puts the player on a boat: `?place=harbour&boat=Rowboat`. `&out=300` is its distance from the harbour in
 * metres, `&heading=90` the direction (east), `&course=45` where it points. `&weather=thunder` and `&hour=19`
 * set weather and time, and `&helm=no` leaves the player ashore. `&crew=6` adds sailors, and
 * `&meets=MerryNoose&away=160` a ship at that distance in metres. `&meets=SeaSerpent` calls a sea serpent.
 */

import { parseInt32 } from '../../core/parseInt32';
import { WEATHERS } from '../../land/weather/weather';
import { stow } from '../../life/sea/goods';
import { HULLS } from '../../life/sea/hulls';
import { SEA_SHIPS } from '../../life/sea/ships';
import { queryParam } from '../../systems/pageReport';
import { findBerth } from '../sailing/berths';
import type { Sailing } from '../sailing/sailing';
import type { WorldRuntime } from '../worldRuntime';

/** Number of directions that are searched for open water. */
const WAYS_OUT = 24;
/** Greatest distance in metres from the player to the berth. */
const BERTH_RANGE_M = 160;

export async function putToSea(
  world: WorldRuntime,
  { fleet, helm, ships, serpents }: Sailing,
  name: string,
): Promise<void> {
  const hull = HULLS.find((one) => one.name.replaceAll(' ', '') === name);
  const berth = hull && findBerth(fleet, hull, BERTH_RANGE_M);
  if (!berth) throw new Error(`No ${name} can lie here.`);
  const weather = WEATHERS.find((one) => one === queryParam('weather'));
  if (weather) world.sky.set(weather);
  const hour = queryParam('hour');
  if (hour !== null) world.clock.ownMinutes += (Number(hour) - world.clock.hour) * 60;
  const out = parseInt32(queryParam('out'));
  const outwards = (yaw: number) => ({
    x: berth.x + Math.sin(yaw) * out,
    z: berth.z + Math.cos(yaw) * out,
    yaw,
  });
  const heading = queryParam('heading');
  const ways =
    heading === null
      ? Array.from({ length: WAYS_OUT }, (_, turn) => berth.yaw + (turn / WAYS_OUT) * Math.PI * 2)
      : [Number(heading) * (Math.PI / 180)];
  const place = ways.map(outwards).find(({ x, z, yaw }) => fleet.obstacle(hull, x, z, yaw) === null);
  if (!place) throw new Error('There is no open water so far out.');
  const boat = fleet.add(hull, place, null);
  const course = queryParam('course');
  if (course !== null) boat.motion.yaw = Number(course) * (Math.PI / 180);
  boat.crew = Math.min(hull.crew, parseInt32(queryParam('crew')));
  if (hull.guns > 0) stow(boat.hold, 'Round shot', hull.guns * 40);
  const steers = queryParam('helm') !== 'no';
  if (steers) {
    // Placed there at once: a boat far out would never load from the quay.
    helm.isWaiting = true;
    world.body.place(fleet.pointOf(boat, hull.helm, [0, 0, 0]));
  }
  await world.until(() => fleet.isInScene(boat));
  helm.isWaiting = false;
  if (steers) helm.take(boat);
  const met = queryParam('meets');
  if (met === 'SeaSerpent') await serpents.rise(boat);
  const ship = SEA_SHIPS.find(({ name }) => name.replace(/\W/g, '') === met);
  const range = Number(queryParam('away') ?? 200);
  for (let turn = 0; ship && turn < WAYS_OUT; turn++) {
    const bearing = boat.motion.yaw + Math.PI / 2 + (turn / WAYS_OUT) * Math.PI * 2;
    if (ships.spawnShip(ship, { range, bearing, yaw: boat.motion.yaw })) break;
  }
}
