/** Ships that one meets at sea: who they are, whom they are after, and what one makes of them from afar. */

import shipsSource from '../../../data/tables/seaShips.csv?raw';
import { clamp, yawBetween } from '../../core/maths/scalar';
import { oneOf, type Row, readTable, text } from '../../core/table';
import type { Wind } from '../../land/weather/wind';
import { t } from '../../text/textManager';
import { bestSheet, bestTrim, type Motion } from './handling';
import { HULLS, type Hull } from './hulls';

const TEMPERS = ['bold', 'wary', 'steady'] as const;
export type Temper = (typeof TEMPERS)[number];

const hullNamed = (name: string): Hull => {
  const hull = HULLS.find((one) => one.name === name);
  if (!hull) throw new Error(`nobody builds a "${name}"`);
  return hull;
};

const COLUMNS = {
  name: text,
  faction: oneOf(['merchant', 'pirate', 'navy']),
  temper: oneOf(TEMPERS),
  hull: hullNamed,
  captain: text,
};
export type ShipRecord = Row<typeof COLUMNS>;

export const SEA_SHIPS = readTable('seaShips', shipsSource, COLUMNS);

/** Minutes for which a ship remembers who did her harm. */
export const GRUDGE_MINUTES = 300;
/** Notoriety from which a crown's navy hunts somebody. */
const HUNTED = 50;
/** Kilograms that a boat must carry to be worth a wary pirate's while, and a bold one's. */
const PREY = { wary: 4000, bold: 900, steady: Infinity } as const;

export interface Sailor {
  /** What their boat carries. */
  readonly capacity: number;
  readonly notoriety: number;
  /** The minute at which they did this ship harm. */
  readonly provokedAt: number | null;
}

/** Whether a ship is after the player. */
export function shipHostileTo({ faction, temper }: ShipRecord, sailor: Sailor, now: number): boolean {
  if (sailor.provokedAt !== null && now - sailor.provokedAt < GRUDGE_MINUTES) return true;
  if (faction === 'pirate') return sailor.capacity >= PREY[temper];
  return faction === 'navy' && sailor.notoriety >= HUNTED;
}

/** Whether a ship is after another one: pirates hunt whoever pays, the navy hunts pirates. */
export function huntsShip({ faction, temper }: ShipRecord, other: ShipRecord): boolean {
  if (faction === 'navy') return other.faction === 'pirate';
  return faction === 'pirate' && other.faction !== 'pirate' && other.hull.capacity >= PREY[temper];
}

/** How much stronger than a boat the pirates are who lie in wait for her, at most. */
const A_MATCH = 1.05;

/** Who lies in wait for a boat of that kind: a match for her, and no more. Nobody bothers with one that has no guns. */
export function robberFor(boat: Hull, isFree: (ship: ShipRecord) => boolean): ShipRecord | null {
  const able = SEA_SHIPS.filter(
    (ship) => ship.faction === 'pirate' && ship.hull.strength <= boat.strength * A_MATCH && isFree(ship),
  );
  if (boat.guns === 0) return null;
  return able.reduce<ShipRecord | null>(
    (best, ship) => (best && best.hull.strength >= ship.hull.strength ? best : ship),
    null,
  );
}

export interface Hailed extends Pick<ShipRecord, 'faction' | 'temper'> {
  readonly hostile?: boolean;
  /** How she means to fight. */
  readonly mode: 'board' | 'guns';
  /** Where she goes, if one knows. */
  readonly bound?: string;
}

/** What one makes of her from afar. */
export function shipHailText({ hostile = false, faction, temper, mode, bound = '' }: Hailed): string {
  if (hostile) return t(mode === 'board' ? 'sea.hail.boards' : 'sea.hail.hunts');
  if (faction === 'pirate') return t(temper === 'bold' ? 'sea.hail.bold' : 'sea.hail.wary');
  if (bound !== '') return t('sea.hail.bound', { bound });
  return t(faction === 'navy' ? 'sea.hail.navy' : 'sea.hail.steady');
}

/** Metres at which a fight is fought: nearer than that one sheers off, farther one closes in. */
const FIGHTS_AT = [75, 150] as const;

/** Where a ship steers that fights: she shows her side to her foe, or runs at her to board. */
export function fightingHeading(yaw: number, bearing: number, away: number, boards: boolean): number {
  const [near, far] = FIGHTS_AT;
  if (boards || away > far * 1.6) return bearing;
  // The broadside that needs the shorter turn.
  const side = yawBetween(yaw, bearing) > 0 ? -1 : 1;
  const sheers = away < near ? 0.35 : away > far ? -0.45 : 0;
  return bearing + side * (Math.PI / 2 + sheers);
}

const TURN = 0.16;

/** Takes a ship a moment on towards a heading; her crew knows its business, and needs no luck with the wind. */
export function keepCourse(
  motion: Motion,
  heading: number,
  speed: number,
  wind: Wind,
  seconds: number,
): void {
  const off = yawBetween(motion.yaw, heading);
  motion.turning = clamp(off, -TURN, TURN);
  motion.yaw += motion.turning * seconds;
  motion.speed += clamp(speed - motion.speed, -0.8 * seconds, 0.5 * seconds);
  motion.set = clamp(motion.set + (speed > 0 ? 0.3 : -0.3) * seconds, 0, 1);
  motion.headsail = motion.set;
  motion.sheet = bestSheet(motion.yaw, wind);
  const brace = bestTrim(motion.yaw, wind) - motion.trim;
  motion.trim += clamp(brace, -0.3 * seconds, 0.3 * seconds);
  const heel = Math.sin(wind.yaw - motion.yaw) * motion.set * clamp(wind.speed / 60, 0, 0.14);
  motion.heel += (heel - motion.heel) * (1 - Math.exp(-seconds));
}
