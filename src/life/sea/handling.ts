/** How a boat answers to oars, sails and helm. Speeds in metres a second, angles in radians. */

import { clamp, smoothstep, yawBetween } from '../../core/maths/scalar';
import type { Wind } from '../../land/weather/wind';
import { crewFactor } from './crew';
import type { Hull } from './hulls';

export interface Motion {
  yaw: number;
  /** Ahead; less than 0 is astern. */
  speed: number;
  /** To the right. */
  turning: number;
  /** To the right, as the wind presses her over. */
  heel: number;
  /** Share of the sail that is set. */
  set: number;
  /** The yard's turn about the mast, to the right. */
  trim: number;
  /** The same for her headsail: how much of it is set, and how far it is let out to the right. */
  headsail: number;
  sheet: number;
  /** Where the oars are in their stroke. */
  stroke: number;
  /** The speed that she is on her way to. */
  goal: number;
}

export interface HelmWish {
  /** Oars, from -1 astern to 1 ahead. */
  ahead: number;
  /** The helm, from -1 left to 1 right. */
  side: number;
  sails: boolean;
  headsail: boolean;
  /** Where the yard is braced to by hand, and how far the headsail is let out; null lets the crew see to it. */
  trim: number | null;
  sheet: number | null;
  /** Kilograms aboard. */
  cargo: number;
  /** Sailors who work her, beside the player. */
  crew: number;
  /** Share of her speed that torn sails and leaks leave her. */
  left: number;
}

/** Top speeds and how quickly they are reached; turning in degrees. */
export interface Handling {
  readonly oarSpeed: number;
  readonly oarAcceleration: number;
  readonly oarTurning: number;
  readonly oarTurnAcceleration: number;
  readonly sailSpeed: number;
  readonly sailAcceleration: number;
  readonly sailTurning: number;
  readonly sailTurnAcceleration: number;
}

export const atRest = (yaw: number): Motion => ({
  yaw,
  speed: 0,
  turning: 0,
  heel: 0,
  set: 0,
  trim: 0,
  headsail: 0,
  sheet: 0,
  stroke: 0,
  goal: 0,
});

const DEGREE = Math.PI / 180;
/** Degrees of a second's turn that are gained in a second for each of acceleration. */
const TURN_GAIN = 14;
/** The yard goes no further round: the shrouds are in its way. */
export const MOST_TRIM = 1.05;
/** Wind that fills the sails wholly. */
const FRESH = 8;
const SECONDS_TO_SET = 3;
const DEEPEST_HEEL = 0.2;
/** Strokes a second. */
const STROKES = 0.62;

/** Where the yard stands best: half way between the wind and the way ahead. */
export function bestTrim(yaw: number, wind: Wind): number {
  return clamp(yawBetween(yaw, wind.yaw) / 2, -MOST_TRIM, MOST_TRIM);
}

/** A headsail is hauled in close to the wind, and let out before it, always on the side that lies away from it. */
const [HAULED, LET_OUT] = [0.15, 1.2];

/** Where the headsail stands best. */
export function bestSheet(yaw: number, wind: Wind): number {
  const off = yawBetween(yaw, wind.yaw);
  return Math.sign(off) * clamp((Math.PI - Math.abs(off)) / 2, HAULED, LET_OUT);
}

/** What each of the sails adds to her speed. */
const DRIVES = { square: 0.85, headsail: 0.3 } as const;
/** Radians by which a headsail draws closer to the wind's eye. */
const CLOSER = 0.3;

/** The part of a headsail's pull that a course and its sheet leave; before the wind the great sail covers it. */
export function headsailDrive({ tack, closest }: Hull, yaw: number, wind: Wind, sheet: number): number {
  if (!tack) return 0;
  const offEye = Math.PI - Math.abs(yawBetween(yaw, wind.yaw));
  const from = closest * DEGREE - CLOSER;
  const course = smoothstep(from, from + 0.5, offEye) * (1 - 0.7 * smoothstep(2.2, Math.PI, offEye));
  return course * Math.max(0, Math.cos((sheet - bestSheet(yaw, wind)) * 1.4)) * strengthOf(wind);
}

const strengthOf = ({ speed }: Wind): number => 0.2 + 0.8 * Math.sqrt(clamp(speed / FRESH, 0, 1.3));

/** Share of her full speed that a wind gives a boat on a course. */
export function sailDrive(hull: Hull, yaw: number, wind: Wind, trim: number): number {
  const fromAstern = Math.abs(yawBetween(yaw, wind.yaw));
  const offEye = Math.PI - fromAstern;
  const closest = hull.closest * DEGREE;
  // Most with the wind on the quarter; a little less before it, nothing in its eye.
  const course =
    smoothstep(closest - 0.12, closest + 0.75, offEye) * (1 - 0.18 * smoothstep(2.5, Math.PI, offEye));
  const braced = Math.max(0, Math.cos((trim - bestTrim(yaw, wind)) * 1.4));
  return course * braced * strengthOf(wind);
}

/** Heavy boats are slow: a full load takes nothing, twice as much half of the speed. */
export const loadFactor = (hull: Hull, cargo: number): number =>
  cargo <= hull.capacity ? 1 : Math.max(0.2, hull.capacity / cargo);

const approach = (value: number, target: number, most: number) => value + clamp(target - value, -most, most);

/** Lets a moment pass for a boat whose helm is held. */
export function sail(
  motion: Motion,
  hull: Hull,
  wish: HelmWish,
  wind: Wind,
  handling: Handling,
  seconds: number,
): void {
  const canSail = hull.sailing > 0;
  motion.set = approach(motion.set, canSail && wish.sails ? 1 : 0, seconds / SECONDS_TO_SET);
  motion.trim = approach(motion.trim, wish.trim ?? bestTrim(motion.yaw, wind), seconds * 0.7);

  motion.headsail = approach(motion.headsail, hull.tack && wish.headsail ? 1 : 0, seconds / SECONDS_TO_SET);
  motion.sheet = approach(motion.sheet, wish.sheet ?? bestSheet(motion.yaw, wind), seconds * 0.9);

  const drive =
    motion.set * DRIVES.square * sailDrive(hull, motion.yaw, wind, motion.trim) +
    motion.headsail * DRIVES.headsail * headsailDrive(hull, motion.yaw, wind, motion.sheet);
  const load = loadFactor(hull, wish.cargo) * crewFactor(hull, wish.crew) * wish.left;
  const underSail = drive * hull.sailing * handling.sailSpeed * load;
  // Nobody rows as fast backwards.
  const underOars = wish.ahead * hull.rowing * handling.oarSpeed * load * (wish.ahead < 0 ? 0.5 : 1);
  const slowed = wish.ahead < 0 ? underSail * (1 + wish.ahead) + underOars : Math.max(underSail, underOars);
  motion.goal = slowed;
  const gain = underSail > Math.abs(underOars) ? handling.sailAcceleration : handling.oarAcceleration;
  // The water takes the way off a boat more slowly than it was gained.
  const losesWay = Math.abs(slowed) < Math.abs(motion.speed) && wish.ahead >= 0;
  motion.speed = approach(motion.speed, slowed, gain * (losesWay ? 0.45 : 1) * seconds);

  const rows = wish.ahead !== 0 || Math.max(motion.set, motion.headsail) < 0.5;
  const fastest = (rows ? handling.oarTurning : handling.sailTurning) * hull.turning * DEGREE;
  // A rudder needs water that runs past it; with an oar one turns on the spot.
  const bites = rows && hull.rowing > 0.5 ? 1 : clamp(0.25 + Math.abs(motion.speed) / 4, 0, 1);
  const astern = motion.speed < -0.3 ? -1 : 1;
  const quickness = rows ? handling.oarTurnAcceleration : handling.sailTurnAcceleration;
  const turning = wish.side * fastest * bites * astern;
  motion.turning = approach(motion.turning, turning, quickness * TURN_GAIN * DEGREE * seconds);
  motion.yaw += motion.turning * seconds;

  const pressed = Math.sin(yawBetween(motion.yaw, wind.yaw)) * motion.set * clamp(wind.speed / 11, 0, 1.2);
  const leans = (pressed * DEEPEST_HEEL * 1.2 - motion.turning * motion.speed * 0.03) * (canSail ? 1 : 0.4);
  motion.heel += (clamp(leans, -DEEPEST_HEEL, DEEPEST_HEEL) - motion.heel) * (1 - Math.exp(-1.3 * seconds));
  if (wish.ahead !== 0 || (rows && wish.side !== 0))
    motion.stroke += STROKES * Math.PI * 2 * seconds * (wish.ahead < 0 ? -1 : 1);
}

/** She lies at anchor: the way comes off her and the sails come down. */
export function lieStill(motion: Motion, seconds: number): void {
  motion.speed = 0;
  motion.turning = 0;
  motion.heel *= Math.exp(-1.5 * seconds);
  motion.set = approach(motion.set, 0, seconds / SECONDS_TO_SET);
  motion.trim = approach(motion.trim, 0, seconds * 0.4);
  motion.headsail = approach(motion.headsail, 0, seconds / SECONDS_TO_SET);
}
