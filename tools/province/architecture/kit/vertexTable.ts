/** Finds equal vertices of a mesh, so that smooth neighbouring faces share them. */

import type { Vec3 } from '../../../../src/core/units';

/** Vertices with the same position rounded to 1/SAME metres are equal. */
const STEPS_PER_METRE = 1e4;
/** Integers per vertex: position, normal and texture coordinates. */
const NUMBERS_PER_VERTEX = 8;
const MAX_LOAD = 0.6;

/**
 * A hash table in typed arrays. Meshes look up thousands of vertices, and strings as keys would take longer than
 * drawing.
 */
export class VertexTable {
  count = 0;
  #known = new Int32Array(64 * NUMBERS_PER_VERTEX);
  /** Vertex numbers by hash; -1 is free. */
  #slots = new Int32Array(128).fill(-1);
  readonly #asked = new Int32Array(NUMBERS_PER_VERTEX);

  /** Returns the number of a vertex, and adds it if it is new. */
  numberOf(point: Vec3, normal: Vec3, [u, v]: readonly [u: number, v: number]): number {
    const asked = this.#asked;
    for (let axis = 0; axis < 3; axis++) {
      asked[axis] = Math.round(point[axis]! * STEPS_PER_METRE);
      asked[axis + 3] = Math.round(normal[axis]! * STEPS_PER_METRE);
    }
    asked[6] = Math.round(u * STEPS_PER_METRE);
    asked[7] = Math.round(v * STEPS_PER_METRE);
    const slot = this.#slotOf(asked, 0);
    const known = this.#slots[slot]!;
    if (known >= 0) return known;
    if ((this.count + 1) * NUMBERS_PER_VERTEX > this.#known.length) this.#known = grown(this.#known);
    this.#known.set(asked, this.count * NUMBERS_PER_VERTEX);
    this.#slots[slot] = this.count;
    if (this.count > this.#slots.length * MAX_LOAD) this.#spread();
    return this.count++;
  }

  /** The slot of a vertex, or the free slot where it belongs. */
  #slotOf(list: Int32Array, first: number): number {
    const known = this.#known;
    const slots = this.#slots;
    let hash = 0;
    for (let at = 0; at < NUMBERS_PER_VERTEX; at++)
      hash = Math.imul(hash ^ list[first + at]!, 0x9e3779b1) ^ (hash >>> 15);
    for (let slot = hash >>> 0; ; slot++) {
      slot &= slots.length - 1;
      const number = slots[slot]!;
      if (number < 0) return slot;
      let at = 0;
      while (at < NUMBERS_PER_VERTEX && known[number * NUMBERS_PER_VERTEX + at] === list[first + at]) at++;
      if (at === NUMBERS_PER_VERTEX) return slot;
    }
  }

  #spread(): void {
    this.#slots = new Int32Array(this.#slots.length * 2).fill(-1);
    for (let number = 0; number <= this.count; number++)
      this.#slots[this.#slotOf(this.#known, number * NUMBERS_PER_VERTEX)] = number;
  }
}

function grown(from: Int32Array): Int32Array<ArrayBuffer> {
  const to = new Int32Array(from.length * 2);
  to.set(from);
  return to;
}
