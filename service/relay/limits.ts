/** How much a connection may send: nobody can flood anybody. */

import { RateLimiter } from '../../src/rules/online/buckets';
import { FRAMES, type FrameKind, lengthOf, RELAY_TAKES } from '../../src/rules/online/messages';

/** Bytes: a character has up to three in UTF-8. */
export const LONGEST_FRAME = Math.max(...(Object.keys(FRAMES) as FrameKind[]).map(lengthOf)) * 3;

/** Characters of all kinds together: a host of a full dungeon needs a tenth of it. */
const [MOST_TEXT, TEXT_A_SECOND] = [600_000, 120_000];

/** What one connection may still send. It goes with it from room to room. */
export class ConnectionLimits {
  readonly #rates = new RateLimiter(RELAY_TAKES);
  #text = MOST_TEXT;
  #at = 0;

  take(kind: FrameKind, length: number, now: number): 'passes' | 'tooFast' | 'tooLong' {
    this.#text = Math.min(MOST_TEXT, this.#text + (Math.max(0, now - this.#at) / 1000) * TEXT_A_SECOND);
    this.#at = now;
    if (length > lengthOf(kind) || length > this.#text) return 'tooLong';
    this.#text -= length;
    return this.#rates.take(kind, now) ? 'passes' : 'tooFast';
  }
}
