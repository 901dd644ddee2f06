/**
 * A GPU buffer that many objects share, so that one call draws all of them. It grows when needed; released ranges are
 * used again.
 */

import type { Gpu } from './gpu';

interface Range {
  first: number;
  count: number;
}

/** Counts in units, such as vertices or indices. */
export class SharedBuffer {
  readonly #gpu: Gpu;
  readonly #target: 'ARRAY_BUFFER' | 'ELEMENT_ARRAY_BUFFER';
  readonly #unitBytes: number;
  /** Free ranges between used ones, sorted and never adjacent. */
  readonly #free: Range[] = [];
  #end = 0;
  #capacity: number;
  readonly #most: number;
  #buffer: WebGLBuffer;

  /** Grows up to `most` units. If `capacity` is larger, the first object may fill it alone. */
  constructor(
    gpu: Gpu,
    target: 'ARRAY_BUFFER' | 'ELEMENT_ARRAY_BUFFER',
    unitBytes: number,
    capacity: number,
    most = Infinity,
  ) {
    this.#gpu = gpu;
    this.#target = target;
    this.#unitBytes = unitBytes;
    this.#capacity = capacity;
    this.#most = Math.max(capacity, most);
    this.#buffer = this.#create();
  }

  /** Replaced when `allocate` has to grow: vertex arrays must then be pointed to the new one. */
  get buffer(): WebGLBuffer {
    return this.#buffer;
  }

  get capacity(): number {
    return this.#capacity;
  }

  get isEmpty(): boolean {
    return this.#end === 0;
  }

  /** Leaves the buffer bound, and no vertex array. */
  #create(): WebGLBuffer {
    const { gl } = this.#gpu;
    const buffer = gl.createBuffer();
    this.#gpu.bindVertexArray(null);
    gl.bindBuffer(gl[this.#target], buffer);
    gl.bufferData(gl[this.#target], this.#capacity * this.#unitBytes, gl.STATIC_DRAW);
    return buffer;
  }

  /** Creates the buffer again after the context was lost. Ranges stay; their data must be written again. */
  restore(): void {
    this.#buffer = this.#create();
  }

  /** Returns the first unit of the new range, or -1 if `most` is reached. */
  allocate(count: number): number {
    const at = this.#free.findIndex((room) => room.count >= count);
    const room = this.#free[at];
    if (room) {
      const { first } = room;
      room.first += count;
      room.count -= count;
      if (room.count === 0) this.#free.splice(at, 1);
      return first;
    }
    const first = this.#end;
    if (first + count > this.#most) return -1;
    this.#end += count;
    if (this.#end > this.#capacity) this.#grow(first);
    return first;
  }

  #grow(filled: number): void {
    const { gl } = this.#gpu;
    const before = this.#buffer;
    this.#capacity = Math.min(Math.max(this.#capacity * 2, this.#end), this.#most);
    this.#buffer = this.#create();
    gl.bindBuffer(gl.COPY_READ_BUFFER, before);
    gl.copyBufferSubData(gl.COPY_READ_BUFFER, gl[this.#target], 0, 0, filled * this.#unitBytes);
    gl.deleteBuffer(before);
  }

  release(first: number, count: number): void {
    if (count === 0) return;
    let at = this.#free.findIndex((room) => room.first > first);
    if (at < 0) at = this.#free.length;
    const [before, after] = [this.#free[at - 1], this.#free[at]];
    const joinsBefore = before !== undefined && before.first + before.count === first;
    const joinsAfter = after !== undefined && first + count === after.first;
    if (joinsBefore) {
      before.count += count + (joinsAfter ? after.count : 0);
      if (joinsAfter) this.#free.splice(at, 1);
    } else if (joinsAfter) {
      after.first = first;
      after.count += count;
    } else this.#free.splice(at, 0, { first, count });
    const last = this.#free.at(-1);
    if (last && last.first + last.count === this.#end) {
      this.#end = last.first;
      this.#free.pop();
    }
  }

  write(first: number, data: ArrayBufferView): void {
    const { gl } = this.#gpu;
    this.#gpu.bindVertexArray(null);
    gl.bindBuffer(gl[this.#target], this.#buffer);
    gl.bufferSubData(gl[this.#target], first * this.#unitBytes, data);
  }

  delete(): void {
    this.#gpu.gl.deleteBuffer(this.#buffer);
  }
}
