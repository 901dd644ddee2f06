/** Notices whether a part of a model has moved since it was last looked at. */

/** Rotation, position and scale: 4, 3 and 3 numbers in that order. */
export type TransformCache = number[];

export interface PartTransform {
  /** A quaternion. */
  readonly rotation: ArrayLike<number>;
  readonly position: ArrayLike<number>;
  readonly localScale: ArrayLike<number>;
}

/** True when the part lies as the cache has it; else the cache learns how it lies now. */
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
