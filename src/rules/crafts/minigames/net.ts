/**
 * Mini-game for fishing with a net: hold to cast, wait until the floats dip, then haul in while the weight
 * stays in its band.
 */

import { clamp } from '../../../core/maths/scalar';
import type { RandomSource } from '../../../core/random';
import type { MiniGame, MiniGameInput, MiniGameResult, MiniGameView } from './minigame';

/** Minimum and maximum range of a cast in metres, metres gained per second, and flight time in seconds. */
const [MIN_CAST_M, MAX_CAST_M] = [3, 14];
const CAST_M_PER_SECOND = 7;
const FLIGHT_SECONDS = 0.8;
/** Seconds until a bite, and seconds to react to it. */
const BITE_SECONDS = [1.5, 5] as const;
const REACTION_SECONDS = 1.4;
const MAX_MISSED_BITES = 3;
/**
 * The band: its height, and how fast it rises and sinks. Then seconds of hauling, and seconds outside the
 * band until the catch is lost.
 */
const BAND = { high: 0.34, raised: 0.75, sinks: 0.6 } as const;
const HAUL_SECONDS = 3.6;
const MAX_SLIP_SECONDS = 2.2;
/** Maximum fraction of MAX_SLIP_SECONDS for a `clean` result. */
const MAX_CLEAN_SLIP = 0.25;

export class Net implements MiniGame {
  #state: 'wind' | 'fly' | 'wait' | 'tug' | 'haul' = 'wind';
  #metres = MIN_CAST_M;
  #left = 0;
  #tugs = 0;
  #band = 0.3;
  #weight = 0.4;
  #pull = 0;
  #hauled = 0;
  #slipped = 0;
  #time = 0;

  constructor(
    private readonly random: RandomSource,
    /** There is a school of fish at the target. */
    private readonly school: boolean,
    private readonly splash: () => void = () => {},
  ) {}

  step(seconds: number, { pressed, held }: MiniGameInput): MiniGameResult | null {
    this.#left -= seconds;
    switch (this.#state) {
      case 'wind':
        if (held) this.#metres = Math.min(MAX_CAST_M, this.#metres + CAST_M_PER_SECOND * seconds);
        else if (this.#metres > MIN_CAST_M) this.#turn('fly', FLIGHT_SECONDS);
        return null;
      case 'fly':
        if (this.#left > 0) return null;
        this.splash();
        this.#wait();
        return null;
      case 'wait':
        if (this.#left <= 0) this.#turn('tug', REACTION_SECONDS);
        return null;
      case 'tug':
        if (pressed) {
          this.splash();
          this.#turn('haul', 0);
        } else if (this.#left <= 0) {
          this.#tugs++;
          if (this.#tugs >= MAX_MISSED_BITES) return 'spoilt';
          this.#wait();
        }
        return null;
      case 'haul':
        return this.#haul(seconds, held);
    }
  }

  #turn(state: 'fly' | 'wait' | 'tug' | 'haul', seconds: number): void {
    this.#state = state;
    this.#left = seconds;
  }

  /** A school bites sooner, and so do fish after a long cast. */
  #wait(): void {
    const [least, most] = BITE_SECONDS;
    const luck = this.random() * (this.school ? 0.4 : 1) * (1.3 - this.#metres / MAX_CAST_M / 2);
    this.#turn('wait', least + (most - least) * luck);
  }

  #haul(seconds: number, held: boolean): MiniGameResult | null {
    this.#time -= seconds;
    if (this.#time <= 0) {
      this.#time = 0.5 + this.random() * 0.7;
      this.#pull = (this.random() * 2 - 1) * 0.42;
    }
    this.#weight += this.#pull * seconds;
    if (this.#weight < 0.08 || this.#weight > 0.92) this.#pull = -this.#pull;
    this.#weight = clamp(this.#weight, 0.06, 0.94);
    this.#band = clamp(this.#band + (held ? BAND.raised : -BAND.sinks) * seconds, 0, 1 - BAND.high);
    if (this.#holds) this.#hauled += seconds;
    else this.#slipped += seconds;
    if (this.#slipped >= MAX_SLIP_SECONDS) return 'spoilt';
    if (this.#hauled < HAUL_SECONDS) return null;
    return this.#slipped / MAX_SLIP_SECONDS <= MAX_CLEAN_SLIP ? 'clean' : 'plain';
  }

  get #holds(): boolean {
    return this.#weight >= this.#band && this.#weight <= this.#band + BAND.high;
  }

  view(): MiniGameView {
    const m = Math.round(this.#metres);
    if (this.#state === 'haul')
      return {
        say: this.#slipped > 0 && !this.#holds ? 'fish.haulSlipping' : 'fish.haul',
        numbers: { pct: Math.round((this.#slipped / MAX_SLIP_SECONDS) * 100) },
        marks: [
          { shape: 'band', from: this.#band, to: this.#band + BAND.high, weight: this.#weight },
          { shape: 'progress', share: this.#hauled / HAUL_SECONDS },
        ],
      };
    const say = this.#state === 'wait' && this.school ? 'fish.waitSchool' : `fish.${this.#state}`;
    const share = (this.#metres - MIN_CAST_M) / (MAX_CAST_M - MIN_CAST_M);
    return {
      say,
      ...(this.#state === 'fly' && { also: 'fish.metres' }),
      numbers: { m },
      marks: this.#state === 'wind' ? [{ shape: 'progress', share }] : [],
    };
  }
}
