/** Rate limits as token buckets. A step does not change the bucket: the caller stores the new one. */

export interface Bucket {
  readonly tokens: number;
  /** Time of the last step in milliseconds; null for an unused bucket, which is full. */
  readonly at: number | null;
}

export interface BucketStep {
  readonly pass: boolean;
  readonly bucket: Bucket;
}

export const FULL_BUCKET: Bucket = Object.freeze({ tokens: 0, at: null });

/** A limit of `capacity` at once, refilled with `perSecond`. */
export const bucketOf =
  (capacity: number, perSecond: number) =>
  ({ tokens, at }: Bucket, now: number): BucketStep => {
    // A clock that was set back adds nothing.
    const filled = at === null ? capacity : tokens + (Math.max(0, now - at) / 1000) * perSecond;
    const left = Math.min(capacity, filled);
    return left >= 1
      ? { pass: true, bucket: { tokens: left - 1, at: now } }
      : { pass: false, bucket: { tokens: left, at: now } };
  };

export type BucketRule = ReturnType<typeof bucketOf>;

/** Rate limits for several kinds of messages. */
export class RateLimiter<Kind extends string> {
  readonly #buckets = new Map<Kind, Bucket>();

  constructor(private readonly rules: Readonly<Record<Kind, BucketRule>>) {}

  #step(kind: Kind, now: number): BucketStep {
    return this.rules[kind](this.#buckets.get(kind) ?? FULL_BUCKET, now);
  }

  /** Whether `take` would return true; changes nothing. */
  allows(kind: Kind, now: number): boolean {
    return this.#step(kind, now).pass;
  }

  /** Counts one more. Returns false if it comes too soon. */
  take(kind: Kind, now: number): boolean {
    const { pass, bucket } = this.#step(kind, now);
    this.#buckets.set(kind, bucket);
    return pass;
  }
}
