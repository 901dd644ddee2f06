/** The programs that draw sprites, and the index buffer that all of them share. */

import type { Gpu } from '../gl/gpu';
import { Program } from '../gl/program';
import {
  CONTACT_FRAGMENT,
  CONTACT_VERTEX,
  SPRITE_FRAGMENT,
  SPRITE_SHADOW_FRAGMENT,
  SPRITE_SHADOW_VERTEX,
  SPRITE_VERTEX,
} from './spriteGlsl';
import { spriteIndices } from './sprites';

/** Distance up to which contact shadows are drawn. */
export const CONTACT_METRES = 75;

const FIRST_COUNT = 4096;

/** The sprites themselves, their contact shadows, or their depth in the shadow map. */
export type SpriteDrawing = 'picture' | 'contact' | 'shadow';

export class SpriteProgram {
  readonly #gpu: Gpu;
  #programs!: Readonly<Record<SpriteDrawing, Program>>;
  #indices!: WebGLBuffer;
  #count = FIRST_COUNT;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    const { gl } = this.#gpu;
    this.#programs = {
      picture: new Program(gl, 'sprites', SPRITE_VERTEX, SPRITE_FRAGMENT),
      contact: new Program(gl, 'contacts', CONTACT_VERTEX, CONTACT_FRAGMENT),
      shadow: new Program(gl, 'sprite shadows', SPRITE_SHADOW_VERTEX, SPRITE_SHADOW_FRAGMENT),
    };
    this.#indices = gl.createBuffer();
    this.#fill();
  }

  #fill(): void {
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#indices);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, spriteIndices(this.#count), gl.STATIC_DRAW);
  }

  /** The shared index buffer, grown to at least `count` sprites. Bind the vertex array that will use it first. */
  indicesFor(count: number): WebGLBuffer {
    if (count > this.#count) {
      while (this.#count < count) this.#count *= 2;
      this.#fill();
    }
    return this.#indices;
  }

  use(drawing: SpriteDrawing): Program {
    const program = this.#programs[drawing];
    program.use();
    return program;
  }
}
