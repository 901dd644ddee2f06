/** Time as an object: the game never reads the wall clock, and a test ticks an evening in a millisecond. */

export const MINUTES_PER_DAY = 1440;
/** Twelve game seconds pass in one real second. */
export const GAME_SECONDS_PER_SECOND = 12;

export interface GameClock {
  /** Game minutes since the first midnight of the calendar; fractional. */
  readonly minutes: number;
}

export class WorldClock implements GameClock {
  minutes: number;
  /**
   * Minutes that the sky is ahead of the player's own time. In the shared world everyone has the same sky, whenever
   * they rest or hold still; alone there is no difference.
   */
  skyAhead = 0;

  constructor(minutes: number) {
    this.minutes = minutes;
  }

  /** Lets real seconds pass. */
  tick(seconds: number): void {
    this.minutes += (seconds * GAME_SECONDS_PER_SECOND) / 60;
  }

  advance(minutes: number): void {
    this.minutes += minutes;
  }

  /** What sun, weather and the people of the towns go by. */
  get skyMinutes(): number {
    return this.minutes + this.skyAhead;
  }

  /** The time of day in hours, from 0 to 24. */
  get hour(): number {
    return (this.skyMinutes % MINUTES_PER_DAY) / 60;
  }
}
