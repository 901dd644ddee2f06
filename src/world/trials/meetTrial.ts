/**
 * Places the player at an event and waits until it happens: a party on a road nearby
 * (`?place=gate&meet=merchants`), the remains of a robbed one (`meet=remains`), today's breach
 * (`meet=breach`), or a town that is raided (`meet=raid`).
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { runToEnd } from '../../core/steps';
import { mapPixelAt, mapPixelOrigin, metresFromUnits, unitsFromMetres } from '../../core/units';
import { isBreachNews } from '../../life/events/dailyGate';
import { raidOn } from '../../life/events/raidingParties';
import { placeOf, remainsOn, tripsOn } from '../../life/roads/wayfarers';
import { t } from '../../text/textManager';
import { RoadsAround } from '../events/roadsAround';
import { inMiddle } from '../landings';
import type { WorldRuntime } from '../worldRuntime';

/** Game minutes until the party reaches the player. */
const AHEAD_MIN = 2.5;
/** Distance in metres for a full view. */
const SOUTH_M = 9;
/** Minimum level for raids. */
const MIN_RAID_LEVEL = 5;

export async function meetTrial(
  world: WorldRuntime,
  kind: string,
): Promise<Readonly<Record<string, number>>> {
  if (kind === 'raid') awaitRaid(world);
  else if (kind === 'breach') await standAtBreach(world);
  else if (kind === 'remains') await standAtRemains(world);
  else await standOnRoad(world, kind);
  await world.until(() => world.streamer.isComplete && !world.controller.changing);
  return { metMinute: world.clock.ownMinutes };
}

function awaitRaid(world: WorldRuntime): void {
  const town = world.location()?.mapTableData.mapId ?? 0;
  world.player.level = Math.max(world.player.level, MIN_RAID_LEVEL);
  for (let minutes = world.clock.worldMinutes; ; minutes += MINUTES_PER_DAY) {
    const raid = raidOn(town, minutes, world.clock.worldPace);
    if (!raid) continue;
    world.clock.ownMinutes = raid.begins;
    return;
  }
}

async function standAtBreach(world: WorldRuntime): Promise<void> {
  const find = () =>
    world.hud.mapMarks
      .all()
      .flat()
      .find(({ name }) => name === t('breach.title'));
  const { clock } = world;
  while (!isBreachNews(Math.floor(clock.worldMinutes / MINUTES_PER_DAY))) clock.ownMinutes += MINUTES_PER_DAY;
  await world.until(() => {
    // The map shows a breach only after somebody has told the player.
    world.talk.rumour.all(Math.random);
    return find() !== undefined;
  });
  await world.moveTo(inMiddle(find()!.pixel, 34, -30, -0.85));
}

/** `x` and `z` are metres from the south-west corner of the province. False if there is a town. */
async function standAt(world: WorldRuntime, x: number, z: number, yaw: number): Promise<boolean> {
  const pixel = mapPixelAt(unitsFromMetres(x), unitsFromMetres(z));
  if (world.data.maps.locationAt(pixel.x, pixel.y)) return false;
  const origin = mapPixelOrigin(pixel.x, pixel.y);
  await world.moveTo({
    pixel,
    outside: [x - metresFromUnits(origin.x), 0, z - metresFromUnits(origin.z)],
    yaw,
  });
  return true;
}

async function standAtRemains(world: WorldRuntime): Promise<void> {
  const roads = runToEnd(new RoadsAround(world.data).findRoads({ ...world.streamer.current }));
  for (let { worldMinutes: minutes } = world.clock; ; minutes += MINUTES_PER_DAY) {
    for (const road of roads) {
      const remains = remainsOn(road, minutes);
      world.clock.ownMinutes = minutes;
      if (remains && (await standAt(world, remains.x, remains.z - SOUTH_M, 0))) return;
    }
  }
}

async function standOnRoad(world: WorldRuntime, kind: string): Promise<void> {
  const roads = runToEnd(new RoadsAround(world.data).findRoads({ ...world.streamer.current }));
  for (let minutes = world.clock.worldMinutes; ; minutes += 20) {
    for (const trip of roads.flatMap((road) => tripsOn(road, minutes))) {
      const { x, z, yaw } = placeOf(trip, minutes + AHEAD_MIN);
      if (trip.row.key !== kind) continue;
      world.clock.ownMinutes = minutes;
      if (await standAt(world, x, z, yaw + Math.PI)) return;
    }
  }
}
