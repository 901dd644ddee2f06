/** Travellers between towns. Their positions depend only on the time, so that every player sees the same. */

import source from '../../../data/tables/wayfarers.csv?raw';
import { MINUTES_PER_DAY, playSeconds } from '../../core/clock';
import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { clamp } from '../../core/maths/scalar';
import { lwRng, pickOf, pickWeighted, rollInt } from '../../core/maths/seed';
import { list, oneOf, readTable, whole } from '../../core/table';
import type { MapPixel } from '../../core/units';
import type { Resident } from '../towns/residents';
import { type PathPlace, pointAlongPath, type WalkingPath } from '../towns/walkingPath';

export const WAYFARERS = readTable('wayfarers', source, {
  key: oneOf(['merchants', 'pilgrims', 'patrol', 'travellers', 'robbers']),
  weight: whole,
  least: whole,
  most: whole,
  wage: whole,
  foe: whole,
  head: list(oneOf(PERSON_LOOKS)),
  others: list(oneOf(PERSON_LOOKS)),
});
export type WayfarerRow = (typeof WAYFARERS)[number];

/** A road between two towns, in world metres. */
export interface Road {
  readonly key: string;
  readonly from: string;
  readonly to: string;
  readonly there: MapPixel;
  readonly path: WalkingPath;
  /** Metres along it to the yard before the houses, where merchants trade. Undefined if there is no room. */
  readonly yard?: number;
}

export interface Trip {
  readonly key: string;
  readonly row: WayfarerRow;
  readonly road: Road;
  /** Departure, in walking time (see `walkingTime`). */
  readonly setsOut: number;
}

export interface Wayfarer {
  readonly look: PersonLook;
  readonly seed: number;
}

/** Travellers walk for AWAKE_MINUTES from DAWN on, and rest beside the road at night. */
const DAWN = 5 * 60;
const AWAKE_MINUTES = 16 * 60;
/** Metres per game minute: about as fast as their figures walk. */
const PACE_M_PER_MINUTE = 8.8;
/** The same in metres per real second. */
export const WAYFARER_SPEED = PACE_M_PER_MINUTE / playSeconds(1);
/** Interval in walking minutes at which a party may depart, and the chance that one does. */
const DEPARTURE_INTERVAL_MINUTES = 170;
const DEPARTURE_CHANCE = 0.55;
/** Walking minutes for which merchants stay in a town's yard. */
const TRADING_MINUTES = 300;

/** Minutes of daytime since the start of the calendar: the time during which travellers walk. */
export function walkingTime(minutes: number): number {
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  return day * AWAKE_MINUTES + clamp(minutes - day * MINUTES_PER_DAY - DAWN, 0, AWAKE_MINUTES);
}

/** The first game minute with this walking time. */
export function clockTime(walking: number): number {
  const day = Math.floor(walking / AWAKE_MINUTES);
  return day * MINUTES_PER_DAY + DAWN + (walking - day * AWAKE_MINUTES);
}

export function isResting(minutes: number): boolean {
  const ofDay = minutes % MINUTES_PER_DAY;
  return ofDay < DAWN || ofDay >= DAWN + AWAKE_MINUTES;
}

/** All trips on a road at a time. */
export function tripsOn(road: Road, minutes: number): Trip[] {
  const now = walkingTime(minutes);
  const longest = road.path.len / PACE_M_PER_MINUTE + TRADING_MINUTES;
  const trips: Trip[] = [];
  for (
    let turn = Math.floor((now - longest) / DEPARTURE_INTERVAL_MINUTES);
    turn * DEPARTURE_INTERVAL_MINUTES <= now;
    turn++
  ) {
    const key = `${road.key}@${turn}`;
    const random = lwRng('trip', key);
    if (random() >= DEPARTURE_CHANCE) continue;
    const setsOut = (turn + random()) * DEPARTURE_INTERVAL_MINUTES;
    const row = pickWeighted(random, WAYFARERS, ({ weight }) => weight);
    const trip = { key, row, road, setsOut };
    const lasts = wayOf(trip) / PACE_M_PER_MINUTE + (yardOf(trip) === null ? 0 : TRADING_MINUTES);
    if (setsOut <= now && now < setsOut + lasts) trips.push(trip);
  }
  return trips;
}

const yardOf = ({ row, road }: Pick<Trip, 'row' | 'road'>): number | null =>
  row.key === 'merchants' ? (road.yard ?? null) : null;
/** Length of the trip in metres. */
export const wayOf = (trip: Pick<Trip, 'row' | 'road'>): number => yardOf(trip) ?? trip.road.path.len;

/** Metres walked since the start. */
export const walkedBy = (trip: Trip, minutes: number): number =>
  Math.min(wayOf(trip), (walkingTime(minutes) - trip.setsOut) * PACE_M_PER_MINUTE);

/** Whether these are merchants who have arrived and can be traded with. */
export const isInYard = (trip: Trip, minutes: number): boolean =>
  yardOf(trip) !== null && minutes >= arrivalOf(trip);

/** The trip of a party that did not move between two times. */
export const delayed = (trip: Trip, from: number, to: number): Trip => ({
  ...trip,
  setsOut: trip.setsOut + walkingTime(to) - walkingTime(from),
});

export const placeOf = (trip: Trip, minutes: number, into?: PathPlace): PathPlace =>
  pointAlongPath(trip.road.path, walkedBy(trip, minutes), into);

/** Game minute of the arrival. */
export const arrivalOf = (trip: Trip): number => clockTime(trip.setsOut + wayOf(trip) / PACE_M_PER_MINUTE);

/** The leader comes first. */
export function membersOf({ key, row }: Trip): Wayfarer[] {
  const random = lwRng('party', key);
  const count = rollInt(random, row.least, row.most);
  return Array.from({ length: count }, (_, place) => ({
    look: pickOf(random, place === 0 ? row.head : row.others),
    seed: Math.floor(random() * 0x7fff),
  }));
}

/** Days for which a robbed wagon stays beside a road, and the chance that there is one. */
const [REMAINS_DAYS, ROBBERY_CHANCE] = [5, 0.45];
/** Fractions of the road between which there are robberies, so that none is near a town. */
const [FROM_TOWN, TO_TOWN] = [0.2, 0.8];
/** Metres from the middle of the road to the wagon. */
const ROADSIDE_M = 5;

export interface Remains {
  readonly key: string;
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** Remains of a robbed party on a road; null if there are none. */
export function remainsOn({ key, path }: Road, minutes: number): Remains | null {
  const turn = Math.floor(minutes / MINUTES_PER_DAY / REMAINS_DAYS);
  const random = lwRng('remains', key, turn);
  if (random() >= ROBBERY_CHANCE) return null;
  const share = FROM_TOWN + random() * (TO_TOWN - FROM_TOWN);
  const { x, z, yaw } = pointAlongPath(path, share * path.len);
  return {
    key: `${key}!${turn}`,
    x: x + Math.cos(yaw) * ROADSIDE_M,
    z: z - Math.sin(yaw) * ROADSIDE_M,
    yaw: random() * Math.PI * 2,
  };
}

/** Chance that merchants stay at home and let hired travellers carry their goods. */
const HIRING_CHANCE = 0.65;

export interface Hirer {
  readonly name: string;
  /** Key of the shop's building. */
  readonly work: number | undefined;
  /** Current position of the hired party's leader. */
  readonly head: PathPlace;
}

/**
 * The merchant who hired a traveller, one of the `roster` of the town where the trip began. Null if nobody did.
 * `person` is the traveller's seed.
 */
export function hirerOf(
  trip: Trip,
  person: number,
  roster: readonly Pick<Resident, 'id' | 'name' | 'job' | 'work'>[],
  minutes: number,
): Hirer | null {
  const random = lwRng('hirer', trip.key);
  if (trip.row.key !== 'merchants' || random() >= HIRING_CHANCE) return null;
  const keepers = roster.filter(({ job }) => job === 'keeper').sort((a, b) => (a.id < b.id ? -1 : 1));
  if (keepers.length === 0 || membersOf(trip).every(({ seed }) => seed !== person)) return null;
  const { name, work } = pickOf(random, keepers);
  return { name, work, head: placeOf(trip, minutes) };
}

/**
 * Range in metres within which the player is with a party, minutes between checks, and minutes after which the party is
 * lost.
 */
const COMPANY_RANGE_M = 300;
const CHECK_INTERVAL_MINUTES = 5;
export const LOST_AFTER_MINUTES = 60;

/** Walking minutes for which a party waits in the morning for a sleeping guard. */
const MORNING_MINUTES = 180;

/**
 * Whether a party in sight still waits for its guard, who was last with it at `until`. Hours that the player skips by day
 * count as time apart.
 */
export function waitsForGuard(until: number, minutes: number): boolean {
  const walked = walkingTime(minutes) - walkingTime(until);
  const isMorning = minutes - until > walked + 1;
  return walked < (isMorning ? MORNING_MINUTES : LOST_AFTER_MINUTES);
}

/** Game minute until which a player who stayed in place was with a party, within a time range. */
export function lastTimeTogether(
  trip: Trip,
  player: { readonly x: number; readonly z: number } | null,
  start: number,
  end: number,
): number {
  if (!player || !Number.isFinite(start) || !Number.isFinite(end)) return start;
  let until = start;
  for (
    let time = start;
    time - until <= LOST_AFTER_MINUTES;
    time = Math.min(end, time + CHECK_INTERVAL_MINUTES)
  ) {
    const { x, z } = placeOf(trip, time);
    if (Math.hypot(x - player.x, z - player.z) <= COMPANY_RANGE_M) until = time;
    if (time >= end) break;
  }
  return until;
}
