/** Game time as an object, so that tests set and advance it. The game's rules never read the wall clock. */

export const MINUTES_PER_DAY = 1440;
/** Days after which a deserted place has new inhabitants. */
export const FORGOTTEN_DAYS = 7;
/** Twelve game seconds pass in one real second. */
export const GAME_SECONDS_PER_SECOND = 12;

/** Time of day as H:MM, from game minutes. */
export function hourText(minutes: number): string {
  const ofDay = Math.floor(minutes % MINUTES_PER_DAY);
  return `${Math.floor(ofDay / 60)}:${String(ofDay % 60).padStart(2, '0')}`;
}

/** Real seconds that pass in a number of game minutes, unless the player rests. */
export const playSeconds = (minutes: number): number => (minutes * 60) / GAME_SECONDS_PER_SECOND;

/** The same in real minutes, rounded up, for players to read. */
export const playMinutes = (minutes: number): number => Math.ceil(playSeconds(minutes) / 60);

/** Time runs this many times as fast for each point of haste. */
const HASTE_FACTOR = 3;
/** Approximate length of a hurried step in seconds. */
const HURRIED_STEP_S = 1 / 20;
/** Longer frames are not made up for: the many steps may be what makes them long. */
const MAX_HURRIED_FRAME_S = 1 / 30;

/** Time steps in a frame of this length, and the seconds of each. Without haste it is one. */
export function hurriedSteps(
  frameSeconds: number,
  haste: number,
): { readonly count: number; readonly seconds: number } {
  if (haste === 0) return { count: 1, seconds: frameSeconds };
  // Never slower than normal time.
  const passing = Math.max(frameSeconds, Math.min(frameSeconds, MAX_HURRIED_FRAME_S) * haste * HASTE_FACTOR);
  const count = Math.max(1, Math.round(passing / HURRIED_STEP_S));
  return { count, seconds: passing / count };
}

export class WorldClock {
  /** Game minutes of the shared world. Resting, journeys and pausing do not change them. Null alone. */
  sharedMinutes: (() => number) | null = null;
  /** Game seconds of world time per real second. The player's own clock always runs at GAME_SECONDS_PER_SECOND. */
  worldPace = GAME_SECONDS_PER_SECOND;

  constructor(
    /**
     * The player's own time: game minutes since the first midnight of the calendar, with a fraction. Deadlines, loans,
     * hunger and lessons use it.
     */
    public ownMinutes: number,
  ) {}

  /** Adds real seconds. */
  tick(seconds: number): void {
    this.ownMinutes += (seconds * GAME_SECONDS_PER_SECOND) / 60;
  }

  advance(minutes: number): void {
    this.ownMinutes += minutes;
  }

  /** The time that all players share. Sun, weather, towns, roads and events use it, so that all see the same. */
  get worldMinutes(): number {
    return this.sharedMinutes?.() ?? this.ownMinutes;
  }

  /** World time of day in hours, from 0 up to 24. */
  get hour(): number {
    return (this.worldMinutes % MINUTES_PER_DAY) / 60;
  }
}
