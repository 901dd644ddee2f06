/**
 * Positions of retained objects, as instance attributes in one shared buffer. Each vertex array reads its own slot,
 * so that a draw needs no uniform for the position.
 */

import type { Vec3 } from '../../core/units';
import type { Gpu } from './gpu';

const [PLACE, BESIDES] = [7, 8];
const NUMBERS = 6;
const BYTES = NUMBERS * 4;
const NOTHING: Vec3 = [0, 0, 0];

/** Scene positions. Objects without a slot count from the origin. */
export const PLACE_GLSL = `
layout(location = ${PLACE}) in vec3 stands;
layout(location = ${BESIDES}) in vec3 besides; // three more numbers for the program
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

  allocate(position: Vec3, besides = NOTHING): number {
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

  /** Points the bound vertex array to a slot. */
  attach(slot: number): void {
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    for (const attribute of [PLACE, BESIDES]) {
      const first = slot * BYTES + (attribute - PLACE) * 12;
      gl.vertexAttribPointer(attribute, 3, gl.FLOAT, false, BYTES, first);
      gl.vertexAttribDivisor(attribute, 1);
      gl.enableVertexAttribArray(attribute);
    }
  }

  /** Sets the position for the next draws that have no slot. */
  setDefault(position: Vec3): void {
    this.#gpu.gl.vertexAttrib3f(PLACE, position[0], position[1], position[2]);
  }

  /** Uploads changed positions. Call once a frame, before anything is drawn. */
  send(): void {
    if (this.#isSent) return;
    this.#isSent = true;
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferData(gl.ARRAY_BUFFER, this.#data, gl.DYNAMIC_DRAW);
  }
}
