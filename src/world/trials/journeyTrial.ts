/**
 * Plays journeys over land at speed, each from an inn to one of the nearest other towns. Half of them begin in walled
 * cities. `?place=square&trial=journeys&count=20&seed=1`, or a single one with `&only=Lorenmoor>Upper Bramford`.
 */

import type { MapsFile } from '../../assets/classic/mapsFile';
import type { LocationRecord } from '../../assets/records';
import { BUILDING, isTown } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { queryParam } from '../../systems/pageReport';
import type { Fights } from '../fights/fights';
import { beforeBuilding } from '../landings';
import { wayOverLand } from '../travel/overland';
import type { RoadJourney } from '../travel/roadJourney';
import type { WorldRuntime } from '../worldRuntime';

const NEIGHBOURS = 3;
/** Game hours for each map pixel of the way after which a journey counts as lost, and how often it may be interrupted. */
const [MAX_HOURS_PER_PIXEL, MAX_HALTS] = [3, 30];

interface Ground {
  readonly journey: RoadJourney;
  readonly fights: Fights;
}

export type Trip = readonly [from: LocationRecord, to: LocationRecord];

export async function journeyTrial(
  world: WorldRuntime,
  ground: Ground,
  count: number,
  seed: number,
): Promise<Record<string, number>> {
  const reachable = tripsBetween(townsOf(world.data.maps)).filter(([from, to]) =>
    wayOverLand(world.data, from.mapPixel, to.mapPixel),
  );
  const random = seededRandom(seed);
  const order = new Map(reachable.map((trip) => [trip, random()]));
  const drawn = reachable.toSorted((a, b) => order.get(a)! - order.get(b)!);
  // From inside a walled city the way leads through its gates. Each of them counts once.
  const cities = new Map(
    drawn.filter(([from]) => from.exterior.exteriorData.walled).map((trip) => [trip[0], trip]),
  );
  const walled = [...cities.values()];
  const [start, goal] = (queryParam('only') ?? '').split('>');
  const played = goal
    ? drawn.filter(([from, to]) => from.storedName === start && to.storedName === goal)
    : [...new Set([...walled.slice(0, Math.ceil(count / 2)), ...drawn])].slice(0, count);
  world.skipsDrawing = true;
  const lost: string[] = [];
  for (const [from, to] of played) {
    const end = await play(world, ground, from, to);
    if (end !== null) lost.push(`${from.storedName} to ${to.storedName}: ${end}`);
  }
  world.skipsDrawing = false;
  // Only now: an error ends the trial.
  if (lost.length > 0) console.error(`[trial] journeys that did not arrive: ${lost.join('; ')}`);
  return { played: played.length, arrived: played.length - lost.length };
}

export const townsOf = (maps: MapsFile): readonly LocationRecord[] =>
  maps.regions.flatMap(({ index, mapTable }) =>
    mapTable.flatMap(
      ({ locationType }, place) => (isTown(locationType) && maps.getLocation(index, place)) || [],
    ),
  );

/** From each town to its nearest neighbours. */
export function tripsBetween(towns: readonly LocationRecord[]): readonly Trip[] {
  return towns.flatMap((from) => {
    const away = ({ mapPixel: { x, y } }: LocationRecord) =>
      Math.hypot(x - from.mapPixel.x, y - from.mapPixel.y);
    const others = towns.filter((town) => town !== from).sort((a, b) => away(a) - away(b));
    return others.slice(0, NEIGHBOURS).map((to): Trip => [from, to]);
  });
}

/** Null if the player arrived, else where and why the journey ended. */
async function play(
  world: WorldRuntime,
  { journey, fights }: Ground,
  from: LocationRecord,
  { storedName: name, mapPixel }: LocationRecord,
): Promise<string | null> {
  const { body, player, clock } = world;
  await world.moveTo(beforeBuilding(world.data, from.mapPixel, BUILDING.Tavern));
  const far = wayOverLand(world.data, from.mapPixel, mapPixel)?.length ?? 0;
  const latest = clock.ownMinutes + far * MAX_HOURS_PER_PIXEL * 60;
  const isThere = () => world.streamer.current.x === mapPixel.x && world.streamer.current.y === mapPixel.y;
  let halts = 0;
  while (!isThere() && halts < MAX_HALTS) {
    player.health = player.maxHealth;
    player.fatigue = player.maxFatigue;
    // This trial is about the way, so foes on it are removed.
    for (const foe of [...(fights.stage?.foes ?? [])]) fights.stage?.remove(foe);
    journey.begin({ name, region: '', kind: 'towns', rank: 1, pixel: mapPixel });
    if (!journey.isOn) return `did not begin after ${halts} halts`;
    await world.until(() => {
      if (!journey.isOn || clock.ownMinutes > latest) return true;
      // In each frame, because the journey sets its own pace.
      world.haste = 40;
      return false;
    });
    if (journey.isOn) break;
    halts++;
  }
  journey.stop();
  const at = body.pos.map(Math.round).join(' ');
  return isThere()
    ? null
    : `ended at ${world.streamer.current.x},${world.streamer.current.y} (${at}) after ${halts} halts`;
}
