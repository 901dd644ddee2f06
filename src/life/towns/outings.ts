/** What those in the streets are about: at a stall, in a knot of neighbours, or on their way. */

import { seededRandom } from '../../core/random';
import type { TownDoor } from './livingTown';
import type { Resident } from './residents';

/** Metres from the map pixel's corner. */
export interface StreetSpot {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** Where several stand together: before a stall, or around what is to be told. */
export interface Meeting {
  readonly places: readonly StreetSpot[];
}

export interface Outing {
  readonly res: Resident;
  readonly spot: StreetSpot;
  /** Who stands together comes together. */
  readonly group: string | null;
  /** Stays at the spot; the others only pass it. */
  readonly stays: boolean;
}

/** Game minutes after which everybody thinks of something else. */
export const OUTING_MINUTES = 24;
/** As far as one goes for a talk, but to market one comes from everywhere. */
const NEIGHBOURHOOD = 120;
const GATHERS = 0.72;

const apart = (a: { x: number; z: number }, b: { x: number; z: number }) => Math.hypot(a.x - b.x, a.z - b.z);

export function planOutings(
  abroad: readonly Resident[],
  meetings: readonly Meeting[],
  doors: ReadonlyMap<number, TownDoor>,
  minutes: number,
): Outing[] {
  const slot = Math.floor(minutes / OUTING_MINUTES);
  const taken = meetings.map(() => 0);
  const allDoors = [...doors.values()];
  return abroad.flatMap((res): Outing[] => {
    const home = (res.home === undefined ? undefined : doors.get(res.home)) ?? allDoors[0];
    if (!home) return [];
    const random = seededRandom(res.seed * 13 + slot * 7919);
    const gathers = random() < GATHERS;
    for (let tries = 0; gathers && tries < 6; tries++) {
      const at = Math.floor(random() * meetings.length);
      const { places } = meetings[at] ?? { places: [] };
      const spot = places[taken[at]!];
      if (!spot || (places.length < 4 && apart(spot, home) > NEIGHBOURHOOD)) continue;
      taken[at]!++;
      return [{ res, spot, group: `m${at}`, stays: true }];
    }
    for (let tries = 0; tries < 8; tries++) {
      const door = allDoors[Math.floor(random() * allDoors.length)]!;
      if (apart(door, home) < NEIGHBOURHOOD) return [{ res, spot: door, group: null, stays: false }];
    }
    return [{ res, spot: home, group: null, stays: false }];
  });
}
