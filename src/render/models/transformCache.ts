/** Detects whether a part of a model has moved since the last check. */

/** Rotation, position and scale: 4, 3 and 3 numbers. */
export type TransformCache = number[];

export interface PartTransform {
  /** A quaternion. */
  readonly rotation: ArrayLike<number>;
  readonly position: ArrayLike<number>;
  readonly localScale: ArrayLike<number>;
}

/** Returns whether the part is unchanged. If not, updates the cache. */
export function transformUnchanged(
  cache: TransformCache,
  { rotation, position, localScale }: PartTransform,
): boolean {
  let isSame = cache.length === 10;
  for (let at = 0; at < 10; at++) {
    const value = at < 4 ? rotation[at]! : at < 7 ? position[at - 4]! : localScale[at - 7]!;
    if (cache[at] === value) continue;
    cache[at] = value;
    isSame = false;
  }
  return isSame;
}
