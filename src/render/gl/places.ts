/**
 * Where things stand, kept on the card beside their corners: a draw has to tell nobody. All share one buffer, of which
 * each vertex array reads its own numbers.
 */

import type { Vec3 } from '../../core/units';
import type { Gpu } from './gpu';

const [PLACE, BESIDES] = [7, 8];
const NUMBERS = 6;
const BYTES = NUMBERS * 4;
const NOTHING: Vec3 = [0, 0, 0];

/** Scene positions; what has no place of its own counts from the origin. */
export const PLACE_GLSL = `
layout(location = ${PLACE}) in vec3 stands;
layout(location = ${BESIDES}) in vec3 besides; // what its program wants to know of a thing
`;

export class InstancePositions {
  readonly #gpu: Gpu;
  #data = new Float32Array(512 * NUMBERS);
  #buffer!: WebGLBuffer;
  readonly #free: number[] = [];
  #count = 0;
  #isSent = false;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    this.#buffer = this.#gpu.gl.createBuffer();
    this.#isSent = false;
  }

  take(position: Vec3, besides = NOTHING): number {
    const slot = this.#free.pop() ?? this.#count++;
    if (this.#count * NUMBERS > this.#data.length) {
      const more = new Float32Array(this.#data.length * 2);
      more.set(this.#data);
      this.#data = more;
    }
    this.#data.set(besides, slot * NUMBERS + 3);
    this.move(slot, position);
    return slot;
  }

  move(slot: number, position: Vec3): void {
    this.#data.set(position, slot * NUMBERS);
    this.#isSent = false;
  }

  release(slot: number): void {
    this.#free.push(slot);
  }

  /** Lets the vertex array that is bound read a slot. */
  describe(slot: number): void {
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    for (const attribute of [PLACE, BESIDES]) {
      const first = slot * BYTES + (attribute - PLACE) * 12;
      gl.vertexAttribPointer(attribute, 3, gl.FLOAT, false, BYTES, first);
      gl.vertexAttribDivisor(attribute, 1);
      gl.enableVertexAttribArray(attribute);
    }
  }

  /** Where the next things stand that have no slot. */
  tell(position: Vec3): void {
    this.#gpu.gl.vertexAttrib3f(PLACE, position[0], position[1], position[2]);
  }

  /** Once a frame, before anything is drawn. */
  send(): void {
    if (this.#isSent) return;
    this.#isSent = true;
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferData(gl.ARRAY_BUFFER, this.#data, gl.DYNAMIC_DRAW);
  }
}
