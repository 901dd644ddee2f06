/**
 * Keeps models from hanging in the air. Their shapes are those of the data folder, where what is below one may be too
 * low.
 */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { RockEgg } from '../../land/wilderness/rocks';

export interface ModelBox {
  readonly low: Vec3;
  readonly high: Vec3;
}

/** The box around a model that is placed by a column-major 4 x 4 matrix. */
export function boxAround(positions: ArrayLike<number>, matrix: ArrayLike<number>): ModelBox {
  const low: MutableVec3 = [Infinity, Infinity, Infinity];
  const high: MutableVec3 = [-Infinity, -Infinity, -Infinity];
  for (let at = 0; at < positions.length; at += 3) {
    for (const axis of [0, 1, 2] as const) {
      const placed =
        matrix[axis]! * positions[at]! +
        matrix[axis + 4]! * positions[at + 1]! +
        matrix[axis + 8]! * positions[at + 2]! +
        matrix[axis + 12]!;
      low[axis] = Math.min(low[axis], placed);
      high[axis] = Math.max(high[axis], placed);
    }
  }
  return { low, high };
}

/** Metres between two things that still look joined. */
const GAP_M = 0.4;

/** Whether two boxes overlap on an axis, or are less than `gap` metres apart. */
const meets = (a: ModelBox, b: ModelBox, axis: 0 | 1 | 2, gap = 0): boolean =>
  a.low[axis] < b.high[axis] + gap && b.low[axis] < a.high[axis] + gap;

/** Whether a model touches neither the ground or water below it, whose height is `surface`, nor any other model. */
export function hangsFree(box: ModelBox, surface: number, all: readonly ModelBox[]): boolean {
  const touches = (other: ModelBox) => ([0, 1, 2] as const).every((axis) => meets(box, other, axis, GAP_M));
  return box.low[1] > surface + GAP_M && !all.some((other) => other !== box && touches(other));
}

/**
 * Metres by which a model has to be lowered to stand on the ground or on the model below it. 0 if it stands or is held
 * by another one.
 */
export function hoverHeight(box: ModelBox, surface: number, all: readonly ModelBox[]): number {
  let floor = surface;
  for (const other of all) {
    if (other === box || !meets(box, other, 0) || !meets(box, other, 2)) continue;
    if (meets(box, other, 1)) return 0;
    if (other.high[1] <= box.low[1]) floor = Math.max(floor, other.high[1]);
  }
  const height = box.low[1] - floor;
  return height > 0 && height < GAP_M ? height : 0;
}

/** Rocks whose lowest point is below this height in the layout, in metres, lie on the ground; others on rocks. */
export const LOW_ROCK_M = 1;
/** Minimum fraction of a rock's height below ground. On its narrow foot it would look balanced. */
const SUNK = 0.2;

/** Height of a rock's middle. Sinks rocks that would stand on the ground or float just above it. */
export function settledHeight({ y, tall }: Pick<RockEgg, 'y' | 'tall'>, surface: number): number {
  return y - tall < LOW_ROCK_M ? Math.min(y, surface + tall * (1 - 2 * SUNK)) : y;
}
