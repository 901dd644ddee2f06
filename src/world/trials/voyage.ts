/**
 * Puts the player to sea, to look at it: `?place=harbour&boat=Rowboat`. `&out=300` is so many metres off, `&heading=90`
 * eastwards, `&course=45` looks north-east there, `&weather=thunder` and `&hour=19` as one likes, and `&helm=no` stays ashore.
 */

import { WEATHERS } from '../../land/weather/weather';
import { HULLS } from '../../life/sea/hulls';
import { pageWish } from '../../systems/pageReport';
import type { Sailing } from '../sailing/sailing';
import type { WorldRuntime } from '../worldRuntime';

/** Metres from where one stands to the berth. */
const REACH = 160;

export async function putToSea(world: WorldRuntime, { fleet, helm }: Sailing, name: string): Promise<void> {
  const hull = HULLS.find((one) => one.name.replaceAll(' ', '') === name);
  const berth = hull && fleet.berth(hull, REACH);
  if (!berth) throw new Error(`No ${name} can lie here.`);
  const weather = WEATHERS.find((one) => one === pageWish('weather'));
  if (weather) world.sky.set(weather);
  const hour = pageWish('hour');
  if (hour !== null) world.clock.minutes += (Number(hour) - world.clock.hour) * 60;
  const boat = fleet.add(hull, berth, null);
  const yaw = Number(pageWish('heading') ?? (berth.yaw * 180) / Math.PI) * (Math.PI / 180);
  const out = Number(pageWish('out') ?? 0);
  boat.motion.yaw = yaw;
  boat.x += Math.sin(yaw) * out;
  boat.z += Math.cos(yaw) * out;
  const course = pageWish('course');
  if (course !== null) boat.motion.yaw = Number(course) * (Math.PI / 180);
  if (fleet.obstacle(hull, boat.x, boat.z, yaw) !== null)
    throw new Error('There is no open water so far out.');
  await world.until(() => fleet.isUp(boat));
  if (pageWish('helm') !== 'no') helm.take(boat);
}
