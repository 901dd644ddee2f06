/** How fast a player may act, talk and roll dice. A bucket is stepped without being changed: its owner keeps the new state once the frame is on its way. */

export interface Bucket {
  readonly tokens: number;
  /** Clock of the last step, in milliseconds; null for one that was never used, which is full. */
  readonly at: number | null;
}

export interface BucketStep {
  readonly pass: boolean;
  readonly bucket: Bucket;
}

export const FULL_BUCKET: Bucket = Object.freeze({ tokens: 0, at: null });

/** A rule of `capacity` at once and `perSecond` for long. */
export const bucketOf =
  (capacity: number, perSecond: number) =>
  ({ tokens, at }: Bucket, now: number): BucketStep => {
    // A clock that was set back fills nothing.
    const filled = at === null ? capacity : tokens + (Math.max(0, now - at) / 1000) * perSecond;
    const left = Math.min(capacity, filled);
    return left >= 1
      ? { pass: true, bucket: { tokens: left - 1, at: now } }
      : { pass: false, bucket: { tokens: left, at: now } };
  };

export const takeActToken = bucketOf(30, 12);
export const takeChatToken = bucketOf(5, 0.7);
export const takeRollToken = bucketOf(4, 0.5);
