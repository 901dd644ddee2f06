/** Movement of a boat by oars, sails and helm. Speeds in metres per second, angles in radians. */

import { clamp, smoothstep, yawBetween } from '../../core/maths/scalar';
import type { Wind } from '../../land/weather/wind';
import { crewFactor } from './crew';
import type { Hull } from './hulls';

export interface Motion {
  yaw: number;
  /** Forwards; negative is astern. */
  speed: number;
  /** Turn rate to the right. */
  turning: number;
  /** Heel to the right, from the wind. */
  heel: number;
  /** Set fraction of the sail. */
  set: number;
  /** Angle of the yard about the mast, to the right. */
  trim: number;
  /** The same for the headsail: set fraction, and angle to the right. */
  headsail: number;
  sheet: number;
  /** Phase of the oar stroke. */
  stroke: number;
  /** The speed that it approaches. */
  goal: number;
}

export interface HelmWish {
  /** Oars, from -1 (astern) to 1 (ahead). */
  ahead: number;
  /** Helm, from -1 (left) to 1 (right). */
  side: number;
  sails: boolean;
  headsail: boolean;
  /** Angles of yard and headsail set by the player; null lets the crew choose. */
  trim: number | null;
  sheet: number | null;
  /** Kilograms. */
  cargo: number;
  /** Sailors, not counting the player. */
  crew: number;
  /** Fraction of the speed that remains with the damage. */
  left: number;
}

/** Top speeds and accelerations; turning in degrees. */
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
/** Gain in turn rate per second, in degrees, for each unit of acceleration. */
const TURN_GAIN = 14;
/** Maximum angle of the yard; the shrouds block it further round. */
export const MOST_TRIM = 1.05;
/** Wind in metres per second at which the sails are full. */
const FULL_SAIL_WIND = 8;
const SECONDS_TO_SET = 3;
const DEEPEST_HEEL = 0.2;
/** Strokes per second. */
const STROKES_PER_S = 0.62;

/** Best angle of the yard: half way between wind and course. */
export function bestTrim(yaw: number, wind: Wind): number {
  return clamp(yawBetween(yaw, wind.yaw) / 2, -MOST_TRIM, MOST_TRIM);
}

/** Angles of the headsail close to the wind and before it, always on the leeward side. */
const [HAULED, LET_OUT] = [0.15, 1.2];

/** Best angle of the headsail. */
export function bestSheet(yaw: number, wind: Wind): number {
  const off = yawBetween(yaw, wind.yaw);
  return Math.sign(off) * clamp((Math.PI - Math.abs(off)) / 2, HAULED, LET_OUT);
}

/** Contribution of each sail to the speed. */
const DRIVES = { square: 0.85, headsail: 0.3 } as const;
/** Radians by which the headsail works closer to the wind than the square sail. */
const CLOSER = 0.3;

/** Drive of the headsail, from 0, by course and sheet. Before the wind the main sail covers it. */
export function headsailDrive({ tack, closest }: Hull, yaw: number, wind: Wind, sheet: number): number {
  if (!tack) return 0;
  const offEye = Math.PI - Math.abs(yawBetween(yaw, wind.yaw));
  const from = closest * DEGREE - CLOSER;
  const course = smoothstep(from, from + 0.5, offEye) * (1 - 0.7 * smoothstep(2.2, Math.PI, offEye));
  return course * Math.max(0, Math.cos((sheet - bestSheet(yaw, wind)) * 1.4)) * strengthOf(wind);
}

const strengthOf = ({ speed }: Wind): number => 0.2 + 0.8 * Math.sqrt(clamp(speed / FULL_SAIL_WIND, 0, 1.3));

/** Fraction of the full speed, by course, wind and angle of the yard. */
export function sailDrive(hull: Hull, yaw: number, wind: Wind, trim: number): number {
  const fromAstern = Math.abs(yawBetween(yaw, wind.yaw));
  const offEye = Math.PI - fromAstern;
  const closest = hull.closest * DEGREE;
  // Maximum with the wind from the quarter, a little less with the wind from astern, nothing against the wind.
  const course =
    smoothstep(closest - 0.12, closest + 0.75, offEye) * (1 - 0.18 * smoothstep(2.5, Math.PI, offEye));
  const braced = Math.max(0, Math.cos((trim - bestTrim(yaw, wind)) * 1.4));
  return course * braced * strengthOf(wind);
}

/** Full speed up to the capacity, half speed at twice the capacity. */
export const loadFactor = (hull: Hull, cargo: number): number =>
  cargo <= hull.capacity ? 1 : Math.max(0.2, hull.capacity / cargo);

const approach = (value: number, target: number, most: number) => value + clamp(target - value, -most, most);

/** Advances the movement by `seconds`, with someone at the helm. */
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
  // Rowing backwards is half as fast.
  const underOars = wish.ahead * hull.rowing * handling.oarSpeed * load * (wish.ahead < 0 ? 0.5 : 1);
  const slowed = wish.ahead < 0 ? underSail * (1 + wish.ahead) + underOars : Math.max(underSail, underOars);
  motion.goal = slowed;
  const gain = underSail > Math.abs(underOars) ? handling.sailAcceleration : handling.oarAcceleration;
  // A boat slows down less quickly than it speeds up.
  const losesWay = Math.abs(slowed) < Math.abs(motion.speed) && wish.ahead >= 0;
  motion.speed = approach(motion.speed, slowed, gain * (losesWay ? 0.45 : 1) * seconds);

  const rows = wish.ahead !== 0 || Math.max(motion.set, motion.headsail) < 0.5;
  const fastest = (rows ? handling.oarTurning : handling.sailTurning) * hull.turning * DEGREE;
  // A rudder works only while the boat moves; with oars it can turn in place.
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
    motion.stroke += STROKES_PER_S * Math.PI * 2 * seconds * (wish.ahead < 0 ? -1 : 1);
}

/** At anchor: the boat stops and takes in its sails. */
export function lieStill(motion: Motion, seconds: number): void {
  motion.speed = 0;
  motion.turning = 0;
  motion.heel *= Math.exp(-1.5 * seconds);
  motion.set = approach(motion.set, 0, seconds / SECONDS_TO_SET);
  motion.trim = approach(motion.trim, 0, seconds * 0.4);
  motion.headsail = approach(motion.headsail, 0, seconds / SECONDS_TO_SET);
}
