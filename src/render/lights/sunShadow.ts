/**
 * Shadow map of the sun and the moons for the surroundings of the eye. Drawn again only when the eye or the light has
 * moved enough, or after `MAX_AGE_S` seconds.
 */

import type { Vec3 } from '../../core/units';
import type { FrameUniforms } from '../frameBlock';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';

/** Texels along a side, and metres from the middle to the edge. */
const MAP_SIDE = 1536;
export const SHADOW_REACH_M = 115;
/** Metres above and below the middle that things may throw a shadow from. */
const DEPTH_M = 260;
/** The map is drawn again when the eye has moved this many metres, or the light's direction by this much. */
const EYE_STEP_M = 14;
const LIGHT_STEP = 0.004;
/** The same for steady shadows: about twenty seconds of sun. */
const STEADY_STEP = 0.02;
/** Seconds after which the map is drawn again, so that it shows things that came or went. */
const MAX_AGE_S = 2.5;

/** Draws everything that throws shadows near the middle. */
export type ShadowPainter = (light: ShadowLight) => void;

export interface ShadowLight {
  /** From metres around the middle to the map, column-major. */
  readonly matrix: Float32Array;
  readonly middle: Vec3;
  /** Direction to the light. */
  readonly source: Vec3;
}

export class SunShadow {
  /** Edges of shadows do not creep with the sun or the eye: they move in steps. */
  steady = false;
  readonly #gpu: Gpu;
  readonly #middle: [number, number, number] = [0, 0, 0];
  readonly #source: [number, number, number] = [0, 0, 0];
  readonly #matrix = new Float32Array(16);
  readonly #fromEye = new Float32Array(16);
  #texture!: WebGLTexture;
  #framebuffer: WebGLFramebuffer | null = null;
  #age = Infinity;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    this.#framebuffer = null;
    this.#age = Infinity;
    this.#createTexture(1);
  }

  #createTexture(side: number): void {
    const { gl } = this.#gpu;
    this.#texture = gl.createTexture();
    this.#gpu.activate(TEXTURE_UNIT.shadow);
    gl.bindTexture(gl.TEXTURE_2D, this.#texture);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.DEPTH_COMPONENT24, side, side);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_COMPARE_MODE, gl.COMPARE_REF_TO_TEXTURE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#middle[0] += dx;
    this.#middle[2] += dz;
  }

  /** Draws the map again if necessary, and writes its matrix into the frame's uniforms. */
  update(
    block: FrameUniforms,
    eye: ArrayLike<number>,
    source: Vec3,
    seconds: number,
    paint: ShadowPainter,
  ): void {
    this.#age += seconds;
    const moved = Math.hypot(eye[0]! - this.#middle[0], eye[1]! - this.#middle[1], eye[2]! - this.#middle[2]);
    const turned = Math.hypot(
      source[0] - this.#source[0],
      source[1] - this.#source[1],
      source[2] - this.#source[2],
    );
    const hasTurned = turned > (this.steady ? STEADY_STEP : LIGHT_STEP);
    if (this.#age > MAX_AGE_S || moved > EYE_STEP_M || hasTurned) {
      this.#redraw(eye, this.steady && !hasTurned ? this.#source : source, paint);
    }
    this.#place(eye);
    block.setShadow(this.#fromEye, 1);
  }

  #redraw(eye: ArrayLike<number>, source: Vec3, paint: ShadowPainter): void {
    this.#age = 0;
    for (let axis = 0; axis < 3; axis++) {
      this.#middle[axis] = eye[axis]!;
      this.#source[axis] = source[axis]!;
    }
    this.#look(source);
    if (this.steady) this.#settle();
    const { gl } = this.#gpu;
    if (!this.#framebuffer) {
      gl.deleteTexture(this.#texture);
      this.#createTexture(MAP_SIDE);
      this.#framebuffer = gl.createFramebuffer();
      this.#gpu.setTarget(this.#framebuffer, MAP_SIDE, MAP_SIDE);
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.TEXTURE_2D, this.#texture, 0);
    }
    this.#gpu.setTarget(this.#framebuffer, MAP_SIDE, MAP_SIDE);
    this.#gpu.activate(TEXTURE_UNIT.shadow);
    gl.bindTexture(gl.TEXTURE_2D, null);
    this.#gpu.setDrawState(DRAW_STATES.thin);
    gl.enable(gl.POLYGON_OFFSET_FILL);
    gl.polygonOffset(1.5, 4);
    gl.clear(gl.DEPTH_BUFFER_BIT);
    paint({ matrix: this.#matrix, middle: this.#middle, source: this.#source });
    gl.disable(gl.POLYGON_OFFSET_FILL);
    this.#gpu.activate(TEXTURE_UNIT.shadow);
    gl.bindTexture(gl.TEXTURE_2D, this.#texture);
  }

  /** A box around the middle, seen from the light. */
  #look([x, y, z]: Vec3): void {
    const flat = Math.hypot(x, z) || 1;
    const right = [z / flat, 0, -x / flat];
    const up = [(-x * y) / flat, flat, (-z * y) / flat];
    const m = this.#matrix;
    for (let axis = 0; axis < 3; axis++) {
      m[axis * 4] = right[axis]! / SHADOW_REACH_M;
      m[axis * 4 + 1] = up[axis]! / SHADOW_REACH_M;
      m[axis * 4 + 2] = -[x, y, z][axis]! / DEPTH_M;
      m[axis * 4 + 3] = 0;
    }
    m[12] = 0;
    m[13] = 0;
    m[14] = 0;
    m[15] = 1;
  }

  /** Moves the middle by less than a texel, so that the texels stay at the same places in the world. */
  #settle(): void {
    const m = this.#matrix;
    const middle = this.#middle;
    for (let row = 0; row < 2; row++) {
      const along = m[row]! * middle[0] + m[4 + row]! * middle[1] + m[8 + row]! * middle[2];
      const aside = Math.round((along * MAP_SIDE) / 2) / (MAP_SIDE / 2) - along;
      // The rows are axes of length 1 / SHADOW_REACH.
      for (let axis = 0; axis < 3; axis++) middle[axis]! += aside * m[axis * 4 + row]! * SHADOW_REACH_M ** 2;
    }
  }

  /** The matrix from metres around the eye to 0 to 1 on the map. */
  #place(eye: ArrayLike<number>): void {
    const m = this.#matrix;
    const dx = eye[0]! - this.#middle[0];
    const dy = eye[1]! - this.#middle[1];
    const dz = eye[2]! - this.#middle[2];
    for (let row = 0; row < 3; row++) {
      for (let column = 0; column < 3; column++) this.#fromEye[column * 4 + row] = m[column * 4 + row]! / 2;
      this.#fromEye[12 + row] = (m[row]! * dx + m[4 + row]! * dy + m[8 + row]! * dz) / 2 + 0.5;
    }
    this.#fromEye[15] = 1;
  }
}
