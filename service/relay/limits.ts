/** How much of each kind a player may send: nobody can flood anybody. What a game of ours sends stays well below. */

import { type Bucket, bucketOf, FULL_BUCKET } from '../../src/rules/online/buckets';

interface Limit {
  /** So many at once, and so many a second for long. */
  readonly burst: number;
  readonly perSecond: number;
  /** Signs of text in one frame. */
  readonly length: number;
  /** Metres to whom it is for. */
  readonly reach?: number;
}

const limit = (burst: number, perSecond: number, length: number, reach?: number): Limit => ({
  burst,
  perSecond,
  length,
  ...(reach === undefined ? {} : { reach }),
});

export const LIMITS = {
  join: limit(12, 0.5, 2000),
  pose: limit(30, 15, 400),
  look: limit(6, 0.3, 2000),
  beat: limit(10, 2, 40),
  world: limit(20, 8, 131_072),
  keep: limit(6, 3, 131_072),
  act: limit(45, 15, 4200, 400),
  chat: limit(8, 1, 2000),
  roll: limit(6, 0.7, 200),
  trade: limit(15, 3, 40_000, 20),
  duel: limit(20, 6, 4000, 80),
  card: limit(8, 1, 8000, 250),
  sync: limit(10, 1, 40_000),
  foes: limit(20, 14, 65_536, 900),
  loot: limit(20, 5, 30_000, 400),
  table: limit(20, 4, 2000),
  raids: limit(6, 1, 1000),
  arena: limit(6, 0.5, 400),
  renown: limit(6, 0.5, 200),
  channel: limit(8, 0.5, 100),
  mute: limit(6, 0.5, 300),
  event: limit(6, 0.5, 100),
} as const satisfies Readonly<Record<string, Limit>>;

export type Kind = keyof typeof LIMITS;
export const isKind = (kind: unknown): kind is Kind =>
  typeof kind === 'string' && Object.hasOwn(LIMITS, kind);

export const LONGEST_FRAME = Math.max(...Object.values(LIMITS).map(({ length }) => length)) * 3;

const STEPS = Object.fromEntries(
  Object.entries(LIMITS).map(([kind, { burst, perSecond }]) => [kind, bucketOf(burst, perSecond)]),
) as Readonly<Record<Kind, ReturnType<typeof bucketOf>>>;

/** Signs of text of all kinds together: whoever hosts a full dungeon needs a tenth of it. */
const [MOST_TEXT, TEXT_A_SECOND] = [600_000, 120_000];

/** What one line may still send. It goes with it from room to room. */
export class Allowance {
  readonly #buckets: Partial<Record<Kind, Bucket>> = {};
  #text = MOST_TEXT;
  #at = 0;

  take(kind: Kind, length: number, now: number): 'passes' | 'tooFast' | 'tooLong' {
    this.#text = Math.min(MOST_TEXT, this.#text + (Math.max(0, now - this.#at) / 1000) * TEXT_A_SECOND);
    this.#at = now;
    if (length > LIMITS[kind].length || length > this.#text) return 'tooLong';
    this.#text -= length;
    const { pass, bucket } = STEPS[kind](this.#buckets[kind] ?? FULL_BUCKET, now);
    this.#buckets[kind] = bucket;
    return pass ? 'passes' : 'tooFast';
  }
}
