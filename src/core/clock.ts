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

  /** The time of day in hours, from 0 to 24. */
  get hour(): number {
    return (this.minutes % MINUTES_PER_DAY) / 60;
  }
}
