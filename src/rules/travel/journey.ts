/** Fast travel: duration, and costs of inns and ships. */

import travelSource from '../../../data/tables/travel.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { readTable, whole } from '../../core/table';
import type { MapPixel } from '../../core/units';
import { t } from '../../text/textManager';

const MINUTES = new Map(
  readTable('travel', travelSource, { climate: whole, minutes: whole }).map((row) => [
    row.climate,
    row.minutes,
  ]),
);
const ROAD = 0;
const SHIP = 1;
/** Game minutes per map pixel, on foot on a road and by ship. */
export const ROAD_MINUTES = MINUTES.get(ROAD) ?? 0;
export const SHIP_MINUTES = MINUTES.get(SHIP) ?? 0;

export interface JourneyChoices {
  /** Stops every night and takes twice as long, but is safer. */
  readonly speedCautious: boolean;
  readonly sleepModeInn: boolean;
  readonly travelShip: boolean;
}

/** The fastest way to travel. */
export const IN_A_HURRY: JourneyChoices = { speedCautious: false, sleepModeInn: true, travelShip: true };

export interface TravelLand {
  climateAt(x: number, y: number): Climate;
  hasRoad(x: number, y: number): boolean;
}

export interface JourneyLength {
  readonly minutes: number;
  readonly days: number;
}

export interface JourneyPlan extends JourneyLength {
  readonly gold: number;
  /** Map pixels of sea on the way. */
  readonly bySea: number;
  /** By ship; otherwise the sea is crossed by rowing. */
  readonly aboard: boolean;
}

/** The traveller's means, and factors on local prices. */
export interface JourneyMeans {
  readonly ownsShip?: boolean;
  /** Speed over land as a factor of walking. */
  readonly landPace?: number;
  readonly beds?: number;
  readonly passages?: number;
}

/** The text `key` with the days of a journey, or `keyHours` with the hours of one that is shorter than a day. */
export function journeyTimeText(
  key: string,
  minutes: number,
  args: Readonly<Record<string, string | number>> = {},
): string {
  if (minutes < MINUTES_PER_DAY) return t(`${key}Hours`, { ...args, hours: Math.round(minutes / 60) });
  return t(key, { ...args, days: Math.ceil(minutes / MINUTES_PER_DAY) });
}

/** Duration and costs in one line. */
export const journeyText = ({ minutes, gold }: Pick<JourneyPlan, 'minutes' | 'gold'>): string =>
  journeyTimeText('travel.sum', minutes, { gold });

const INN_NIGHT = 5;
const PASSAGE = 1;
/** Factor on the time at sea without a ship. */
const WITHOUT_SHIP = 2.5;
const CAUTION = 2;
/** Minimum map pixels of sea for a voyage. Travellers walk around less, such as a harbour or a bay. */
const LEAST_VOYAGE = 2;

export function planJourney(
  from: MapPixel,
  to: MapPixel,
  land: TravelLand,
  { speedCautious, sleepModeInn, travelShip }: JourneyChoices,
  { ownsShip = false, landPace = 1, beds = 1, passages = 1 }: JourneyMeans = {},
): JourneyPlan {
  const steps = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y));
  let minutes = 0;
  let sea = 0;
  for (let step = 1; step <= steps; step++) {
    const x = Math.round(from.x + ((to.x - from.x) * step) / steps);
    const y = Math.round(from.y + ((to.y - from.y) * step) / steps);
    const climate = land.climateAt(x, y);
    if (climate === CLIMATE.Sea) {
      sea++;
      minutes += SHIP_MINUTES * (travelShip ? 1 : WITHOUT_SHIP);
    } else minutes += (MINUTES.get(land.hasRoad(x, y) ? ROAD : climate) ?? 0) / landPace;
  }
  minutes *= speedCautious ? CAUTION : 1;
  const days = Math.max(1, Math.ceil(minutes / MINUTES_PER_DAY));
  const nights = Math.floor(minutes / MINUTES_PER_DAY);
  const bySea = sea < LEAST_VOYAGE ? 0 : sea;
  const inns = sleepModeInn ? nights * INN_NIGHT * beds : 0;
  const ships = travelShip && !ownsShip ? bySea * PASSAGE * passages : 0;
  const aboard = travelShip && bySea > 0;
  return { minutes: Math.round(minutes), days, gold: Math.round(inns + ships), bySea, aboard };
}

/** Hours between which vampires do not arrive: they wait under a roof until the sun is down. */
const [SUNRISE, SUNSET] = [5, 20];

/** The journey of a vampire, who must not arrive in the sun. */
export function untilDark<Plan extends JourneyLength>(plan: Plan, now: number): Plan {
  const ofDay = (now + plan.minutes) % MINUTES_PER_DAY;
  if (ofDay < SUNRISE * 60 || ofDay >= SUNSET * 60) return plan;
  const minutes = plan.minutes + Math.ceil(SUNSET * 60 - ofDay);
  return { ...plan, minutes, days: Math.max(1, Math.ceil(minutes / MINUTES_PER_DAY)) };
}
