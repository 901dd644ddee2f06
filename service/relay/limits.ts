/** How much a connection may send. */

import { RateLimiter } from '../../src/rules/online/buckets';
import { FRAMES, type FrameKind, lengthOf, RELAY_TAKES } from '../../src/rules/online/messages';

/** In bytes: a character has up to three in UTF-8. */
export const MAX_FRAME_BYTES = Math.max(...(Object.keys(FRAMES) as FrameKind[]).map(lengthOf)) * 3;

/** Characters of all frames together. The host of a full dungeon needs a tenth of it. */
const [MAX_TEXT, TEXT_PER_SECOND] = [600_000, 120_000];

/** Limits of one connection. They stay with it from room to room. */
export class ConnectionLimits {
  readonly #rates = new RateLimiter(RELAY_TAKES);
  #text = MAX_TEXT;
  #at = 0;

  take(kind: FrameKind, length: number, now: number): 'passes' | 'tooFast' | 'tooLong' {
    this.#text = Math.min(MAX_TEXT, this.#text + (Math.max(0, now - this.#at) / 1000) * TEXT_PER_SECOND);
    this.#at = now;
    if (length > lengthOf(kind) || length > this.#text) return 'tooLong';
    this.#text -= length;
    return this.#rates.take(kind, now) ? 'passes' : 'tooFast';
  }
}
