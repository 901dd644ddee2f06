/** Assigns the residents in the streets to stalls, groups of neighbours, or a walk. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import type { TownDoor } from './livingTown';
import { areStallsOpen } from './openingHours';
import type { Resident } from './residents';

/** Metres from the map pixel's corner. */
export interface StreetSpot {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** A place where several people stand together. */
export interface Meeting {
  /** A market stall. People come to it from the whole town. */
  readonly market: boolean;
  readonly places: readonly StreetSpot[];
}

export interface Outing {
  readonly res: Resident;
  readonly spot: StreetSpot;
  /** People with the same group are shown together. */
  readonly group: string | null;
  /** Stays in place; the others walk past. */
  readonly stays: boolean;
}

/** Game minutes until everybody gets a new destination. */
export const OUTING_MINUTES = 24;
/** Maximum distance in metres to a group of neighbours. */
const NEIGHBOURHOOD_M = 130;
const GATHER_CHANCE = 0.5;
/** Fraction of them who go to a market stall. */
const SHOP_CHANCE = 0.35;

const apart = (a: { x: number; z: number }, b: { x: number; z: number }) => Math.hypot(a.x - b.x, a.z - b.z);

/** Residents processed per step. */
const RESIDENTS_PER_STEP = 150;

export function* planOutings(
  abroad: readonly Resident[],
  allMeetings: readonly Meeting[],
  doors: ReadonlyMap<number, TownDoor>,
  minutes: number,
): Steps<Outing[]> {
  const slot = Math.floor(minutes / OUTING_MINUTES);
  const isMarketOpen = areStallsOpen((minutes % MINUTES_PER_DAY) / 60);
  const meetings = allMeetings.filter(({ market }) => isMarketOpen || !market);
  const taken = meetings.map(() => 0);
  const stalls = meetings.flatMap(({ market }, at) => (market ? at : []));
  const near = doorsByBlock(doors);
  const outings: Outing[] = [];
  for (const [index, res] of abroad.entries()) {
    if (index % RESIDENTS_PER_STEP === RESIDENTS_PER_STEP - 1) yield;
    const home = res.home === undefined ? undefined : doors.get(res.home);
    if (!home) continue;
    const random = seededRandom(res.seed * 13 + slot * 7919);
    const at = random() < GATHER_CHANCE ? findMeeting(meetings, taken, stalls, home, random) : -1;
    if (at >= 0) {
      const spot = meetings[at]!.places[taken[at]!]!;
      taken[at]!++;
      outings.push({ res, spot, group: `m${at}`, stays: true });
      continue;
    }
    const neighbours = near.get(blockOf(home.building)) ?? [home];
    outings.push({ res, spot: pick(random, neighbours), group: null, stays: false });
  }
  return outings;
}

function findMeeting(
  meetings: readonly Meeting[],
  taken: readonly number[],
  stalls: readonly number[],
  home: TownDoor,
  random: RandomSource,
): number {
  const shops = random() < SHOP_CHANCE && stalls.length > 0;
  for (let tries = 0; tries < 12 && meetings.length > 0; tries++) {
    const at = shops ? pick(random, stalls) : Math.floor(random() * meetings.length);
    const spot = meetings[at]!.places[taken[at]!];
    if (spot && (shops || apart(spot, home) < NEIGHBOURHOOD_M)) return at;
  }
  return -1;
}

function doorsByBlock(doors: ReadonlyMap<number, TownDoor>): Map<number, TownDoor[]> {
  const blocks = new Map<number, TownDoor[]>();
  for (const door of doors.values()) {
    const block = blocks.get(blockOf(door.building));
    if (block) block.push(door);
    else blocks.set(blockOf(door.building), [door]);
  }
  return blocks;
}

const blockOf = (building: number): number => building >> 8;
