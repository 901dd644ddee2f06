/** Time as an object: the game never reads the wall clock, and a test ticks an evening in a millisecond. */

export const MINUTES_PER_DAY = 1440;
/** Days after which others have moved into a place that was left. */
export const FORGOTTEN_DAYS = 7;
/** Twelve game seconds pass in one real second. */
export const GAME_SECONDS_PER_SECOND = 12;

/** The hour as a clock shows it. */
export function hourText(minutes: number): string {
  const ofDay = Math.floor(minutes % MINUTES_PER_DAY);
  return `${Math.floor(ofDay / 60)}:${String(ofDay % 60).padStart(2, '0')}`;
}

export class WorldClock {
  /**
   * Minutes that the world is ahead of the player's own time. In the shared world everyone has the same sky, whenever
   * they rest or hold still; alone there is no difference.
   */
  worldAhead = 0;
  /** Game minutes that pass in the world in a real one; the player's own time keeps its pace in the shared world, too. */
  worldPace = GAME_SECONDS_PER_SECOND;

  constructor(
    /**
     * The player's own time, in game minutes since the first midnight of the calendar; fractional. What one has to keep
     * or wait for goes by it: terms, loans, hunger, lessons.
     */
    public ownMinutes: number,
  ) {}

  /** Lets real seconds pass. */
  tick(seconds: number): void {
    this.ownMinutes += (seconds * GAME_SECONDS_PER_SECOND) / 60;
  }

  advance(minutes: number): void {
    this.ownMinutes += minutes;
  }

  /** The time that all share. Sun, weather, towns, roads and events go by it, so that everybody finds the same. */
  get worldMinutes(): number {
    return this.ownMinutes + this.worldAhead;
  }

  /** The time of day in hours, from 0 to 24. */
  get hour(): number {
    return (this.worldMinutes % MINUTES_PER_DAY) / 60;
  }
}
