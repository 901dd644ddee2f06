/** Numbers the corners of a mesh: faces that meet smoothly share theirs. */

import type { Vec3 } from '../../../../src/core/units';

/** Corners closer to each other than one part of this are the same. */
const SAME = 1e4;
/** Where a corner is, which way it looks, and its place on the surface. */
const NUMBERS = 8;
const MOST_FULL = 0.6;

/** Thousands are asked for in each mesh: a text as the name of each would take longer than all the drawing. */
export class Corners {
  count = 0;
  #known = new Int32Array(64 * NUMBERS);
  /** Numbers of corners by their hash; -1 is free. */
  #slots = new Int32Array(128).fill(-1);
  readonly #asked = new Int32Array(NUMBERS);

  /** The number of a corner; a new one gets the next. */
  numberOf(point: Vec3, normal: Vec3, [u, v]: readonly [u: number, v: number]): number {
    const asked = this.#asked;
    for (let axis = 0; axis < 3; axis++) {
      asked[axis] = Math.round(point[axis]! * SAME);
      asked[axis + 3] = Math.round(normal[axis]! * SAME);
    }
    asked[6] = Math.round(u * SAME);
    asked[7] = Math.round(v * SAME);
    const slot = this.#slotOf(asked, 0);
    const known = this.#slots[slot]!;
    if (known >= 0) return known;
    if ((this.count + 1) * NUMBERS > this.#known.length) this.#known = grown(this.#known);
    this.#known.set(asked, this.count * NUMBERS);
    this.#slots[slot] = this.count;
    if (this.count > this.#slots.length * MOST_FULL) this.#spread();
    return this.count++;
  }

  /** Where eight numbers of a list stand among the slots, or would stand. */
  #slotOf(list: Int32Array, first: number): number {
    const known = this.#known;
    const slots = this.#slots;
    let hash = 0;
    for (let at = 0; at < NUMBERS; at++)
      hash = Math.imul(hash ^ list[first + at]!, 0x9e3779b1) ^ (hash >>> 15);
    for (let slot = hash >>> 0; ; slot++) {
      slot &= slots.length - 1;
      const number = slots[slot]!;
      if (number < 0) return slot;
      let at = 0;
      while (at < NUMBERS && known[number * NUMBERS + at] === list[first + at]) at++;
      if (at === NUMBERS) return slot;
    }
  }

  #spread(): void {
    this.#slots = new Int32Array(this.#slots.length * 2).fill(-1);
    for (let number = 0; number <= this.count; number++)
      this.#slots[this.#slotOf(this.#known, number * NUMBERS)] = number;
  }
}

function grown(from: Int32Array): Int32Array<ArrayBuffer> {
  const to = new Int32Array(from.length * 2);
  to.set(from);
  return to;
}
