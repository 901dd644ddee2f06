/**
 * Puts the player to sea, to look at it: `?place=harbour&boat=Rowboat`. `&out=300` is so many metres off, `&heading=90`
 * eastwards, `&course=45` looks north-east there, `&weather=thunder` and `&hour=19` as one likes, and `&helm=no` stays ashore.
 * `&crew=6` has sailors aboard, and `&meets=MerryNoose` a ship of that name, `&away=160` metres off;
 * `&meets=SeaSerpent` wakes what lives in the deep.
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

/** Directions in which one looks for open water. */
const WAYS_OUT = 24;
/** Metres from where one stands to the berth. */
const REACH = 160;

export async function putToSea(
  world: WorldRuntime,
  { fleet, helm, ships, serpents }: Sailing,
  name: string,
): Promise<void> {
  const hull = HULLS.find((one) => one.name.replaceAll(' ', '') === name);
  const berth = hull && findBerth(fleet, hull, REACH);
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
    // From the quay a boat far out would never come into sight.
    helm.waits = true;
    world.body.place(fleet.pointOf(boat, hull.helm, [0, 0, 0]));
  }
  await world.until(() => fleet.isUp(boat));
  helm.waits = false;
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
