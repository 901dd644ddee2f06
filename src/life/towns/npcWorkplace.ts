/** Finds the hall where a person can be met outside their home. */

import { BUILDING } from '../../core/codes/places';
import type { TownDoor, TownPlaces } from './livingTown';
import type { Resident } from './residents';

/** Hall by the type of the building in which they work. */
const HALL_OF_WORK: ReadonlyMap<number, number> = new Map([
  [BUILDING.GuildHall, BUILDING.GuildHall],
  [BUILDING.Library, BUILDING.GuildHall],
  [BUILDING.Temple, BUILDING.Temple],
  [BUILDING.Palace, BUILDING.Palace],
]);
/** Hall by their look. */
const HALL_OF_LOOK = [
  [/^(fighter|mage|scholar|thief|assassin)/, BUILDING.GuildHall],
  [/^priest/, BUILDING.Temple],
  [/^knight/, BUILDING.Palace],
] as const;

/** The nearest matching hall to a point, in metres of the town; null if they belong to none. */
export function npcWorkplace(
  { job, work, look }: Pick<Resident, 'job' | 'work' | 'look'>,
  { types, doors, orderHall }: TownPlaces,
  near: { readonly x: number; readonly z: number },
): TownDoor | null {
  if (job === 'guildsman') return doors.get(work ?? 0) ?? null;
  const away = ({ x, z }: TownDoor) => Math.hypot(x - near.x, z - near.z);
  const nearest = (hall: number): TownDoor | null =>
    [...doors.values()]
      .filter(({ building }) => types.get(building) === hall)
      .sort((a, b) => away(a) - away(b))[0] ?? null;
  const order = doors.get(orderHall);
  if (order && (job === 'courtier' || look.startsWith('knight'))) return order;
  const hall =
    HALL_OF_WORK.get(types.get(work ?? 0) ?? -1) ?? HALL_OF_LOOK.find(([who]) => who.test(look))?.[1];
  return hall === undefined ? null : nearest(hall);
}
