/** NPC ships: their behaviour, whom they attack, and what the player can see of them from afar. */

import shipsSource from '../../../data/tables/seaShips.csv?raw';
import { FOE } from '../../core/codes/foes';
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
  fights: oneOf(Object.keys(FOE) as (keyof typeof FOE)[]),
};
export type ShipRecord = Row<typeof COLUMNS>;

export const SEA_SHIPS = readTable('seaShips', shipsSource, COLUMNS);

/** Minutes for which a ship stays hostile after an attack by the player. */
export const GRUDGE_MINUTES = 300;
/** Notoriety from which a crown's navy attacks the player. */
const HUNTED_NOTORIETY = 50;
/** Minimum capacity in kilograms of the boats that a pirate attacks, by temper. */
const PREY = { wary: 4000, bold: 900, steady: Infinity } as const;

export interface Sailor {
  /** Capacity of their boat in kilograms. */
  readonly capacity: number;
  readonly notoriety: number;
  /** Game minute of their last attack on this ship. */
  readonly provokedAt: number | null;
}

/** Whether a ship attacks the player. */
export function shipHostileTo({ faction, temper }: ShipRecord, sailor: Sailor, now: number): boolean {
  if (sailor.provokedAt !== null && now - sailor.provokedAt < GRUDGE_MINUTES) return true;
  if (faction === 'pirate') return sailor.capacity >= PREY[temper];
  return faction === 'navy' && sailor.notoriety >= HUNTED_NOTORIETY;
}

/** Whether a ship attacks another one: pirates attack merchants with enough cargo, the navy attacks pirates. */
export function huntsShip({ faction, temper }: ShipRecord, other: ShipRecord): boolean {
  if (faction === 'navy') return other.faction === 'pirate';
  return faction === 'pirate' && other.faction !== 'pirate' && other.hull.capacity >= PREY[temper];
}

/** Maximum strength of attacking pirates, relative to the player's boat. */
const MAX_ROBBER_STRENGTH = 1.05;

/** The strongest free pirate ship that is no stronger than the boat. Null for boats without guns. */
export function robberFor(boat: Hull, isFree: (ship: ShipRecord) => boolean): ShipRecord | null {
  const able = SEA_SHIPS.filter(
    (ship) =>
      ship.faction === 'pirate' && ship.hull.strength <= boat.strength * MAX_ROBBER_STRENGTH && isFree(ship),
  );
  if (boat.guns === 0) return null;
  return able.reduce<ShipRecord | null>(
    (best, ship) => (best && best.hull.strength >= ship.hull.strength ? best : ship),
    null,
  );
}

export interface Hailed extends Pick<ShipRecord, 'faction' | 'temper'> {
  readonly hostile?: boolean;
  /** Way in which it attacks. */
  readonly mode: 'board' | 'guns';
  /** Its destination, if known. */
  readonly bound?: string;
}

/** Description of a ship seen from afar. */
export function shipHailText({ hostile = false, faction, temper, mode, bound = '' }: Hailed): string {
  if (hostile) return t(mode === 'board' ? 'sea.hail.boards' : 'sea.hail.hunts');
  if (faction === 'pirate') return t(temper === 'bold' ? 'sea.hail.bold' : 'sea.hail.wary');
  if (bound !== '') return t('sea.hail.bound', { bound });
  return t(faction === 'navy' ? 'sea.hail.navy' : 'sea.hail.steady');
}

/** Range of distances in metres that a fighting ship keeps. */
const FIGHTS_AT = [75, 150] as const;

/** Heading of a fighting ship: it turns its side to the foe, or steers towards it to board. */
export function fightingHeading(yaw: number, bearing: number, away: number, boards: boolean): number {
  const [near, far] = FIGHTS_AT;
  if (boards || away > far * 1.6) return bearing;
  // Use the side that needs the shorter turn.
  const side = yawBetween(yaw, bearing) > 0 ? -1 : 1;
  const sheers = away < near ? 0.35 : away > far ? -0.45 : 0;
  return bearing + side * (Math.PI / 2 + sheers);
}

const MAX_TURN_RATE = 0.16;

/** Turns and accelerates an NPC ship towards a heading and speed, whatever the wind. */
export function keepCourse(
  motion: Motion,
  heading: number,
  speed: number,
  wind: Wind,
  seconds: number,
): void {
  const off = yawBetween(motion.yaw, heading);
  motion.turning = clamp(off, -MAX_TURN_RATE, MAX_TURN_RATE);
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
