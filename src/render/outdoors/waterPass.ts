/** The sea, and still pools indoors. */

import { MAP_PIXEL_METRES, type MutableVec3, type Vec3 } from '../../core/units';
import { GROUND_SQUARES } from '../../land/ground/ground';
import type { Breakers } from '../../land/water/surf';
import type { FrameUniforms } from '../frameBlock';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { Program } from '../gl/program';
import type { SeaLook, Standing } from '../types';
import type { View } from '../view';
import type { GroundPass } from './groundPass';
import { GroundPieces, WHOLE_PIXEL } from './groundPieces';
import { MAX_WAKES, POOL_VERTEX, SEA_VERTEX, WATER_FRAGMENT } from './waterGlsl';

const ALL_SQUARES = (1 << (GROUND_SQUARES * GROUND_SQUARES)) - 1;

class Pool implements Standing {
  readonly origin: MutableVec3;
  readonly width: number;
  readonly depth: number;
  readonly box: Float32Array;
  visible = true;
  readonly #pools: Set<Pool>;

  /** Adds itself to `pools` until it is released. */
  constructor(pools: Set<Pool>, width: number, depth: number, origin: Vec3) {
    this.#pools = pools;
    this.width = width;
    this.depth = depth;
    this.box = Float32Array.of(0, 0, 0, width, 0, depth);
    this.origin = [...origin];
    pools.add(this);
  }

  release(): void {
    this.#pools.delete(this);
  }
}

export class WaterPass {
  readonly #gpu: Gpu;
  readonly #ground: GroundPass;
  readonly #pools = new Set<Pool>();
  readonly #wakes = new Float32Array(MAX_WAKES * 8);
  #wakeCount = 0;
  /** `#wakeCount` of the last upload. */
  #wakesBefore = 0;
  /** Value of the `surface` uniform, reused to avoid garbage. */
  readonly #surface = new Float32Array(3);
  #breakers: Readonly<Breakers> | null = null;
  /** The pieces of sea in view. */
  readonly #pieces: GroundPieces;
  #sea!: Program;
  #pool!: Program;
  #empty!: WebGLVertexArrayObject;

  constructor(gpu: Gpu, block: FrameUniforms, ground: GroundPass) {
    this.#gpu = gpu;
    this.#ground = ground;
    this.#pieces = new GroundPieces(gpu, block, 'sea', ground.levels);
    this.restore();
  }

  restore(): void {
    const { gl } = this.#gpu;
    this.#sea = new Program(gl, 'sea', SEA_VERTEX, WATER_FRAGMENT);
    this.#pool = new Program(gl, 'pools', POOL_VERTEX, WATER_FRAGMENT);
    this.#empty = gl.createVertexArray();
  }

  createPool(width: number, depth: number, origin: Vec3): Standing {
    return new Pool(this.#pools, width, depth, origin);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { origin } of this.#pools) {
      origin[0] += dx;
      origin[2] += dz;
    }
  }

  /** Sets the waves that break on the coasts; null for none. The caller keeps the object and animates it. */
  setBreakers(breakers: Readonly<Breakers> | null): void {
    this.#breakers = breakers;
    this.#ground.invalidate();
  }

  /** Adds foam behind a boat in the next frame. Only the first four boats have any. */
  addWake([x, , z]: Vec3, yaw: number, halfWidth: number, speed: number): void {
    if (this.#wakeCount === MAX_WAKES) return;
    const at = this.#wakeCount++ * 8;
    const wakes = this.#wakes;
    wakes[at] = x;
    wakes[at + 1] = z;
    wakes[at + 2] = Math.sin(yaw);
    wakes[at + 3] = Math.cos(yaw);
    wakes[at + 4] = halfWidth;
    wakes[at + 5] = 4 + speed * 4 + halfWidth * 3;
    wakes[at + 6] = Math.min(1, speed / 5);
  }

  /** Call after everything solid and the sky. */
  draw(view: View, outdoors: boolean, look: SeaLook): void {
    if (outdoors && look.surface) this.#drawSea(view, look);
    if (this.#pools.size > 0) this.#drawPools(view, look);
  }

  endFrame(): void {
    this.#wakeCount = 0;
  }

  #drawSea(view: View, look: SeaLook): void {
    if (this.#pieces.isEmpty) return;
    this.#gpu.setDrawState(DRAW_STATES.water);
    this.#sea.use();
    this.#setClearness(this.#sea, look);
    this.#setWakes(view);
    this.#pieces.draw(this.#ground.mesh);
  }

  /** Finds the sea in view. Call after the ground's `find`. */
  find(view: View): void {
    const { levels, inSight } = this.#ground;
    this.#pieces.clear();
    for (let place = 0; place < inSight.count; place++) {
      const patch = inSight.at(place);
      const shown = patch.picture.wetSquares & patch.squaresInSight;
      if (shown === 0) continue;
      // The water is smoother than its bed, and needs a quarter of the vertices; near the eye half of them, where
      // banks are narrow.
      const bed = this.#ground.levelAt(inSight.distanceAt(place), patch);
      const level = Math.min(bed + (bed === 0 ? 1 : 2), levels.length - 1);
      const breaks = Number(this.#hasBreakers(patch.origin, view));
      // Far away, sea that is hidden under land costs less than one piece for each wet square.
      if (shown === ALL_SQUARES || level === levels.length - 1)
        this.#pieces.add(patch.numbers, level, WHOLE_PIXEL, breaks);
      else {
        for (let square = 0; 1 << square <= shown; square++) {
          if (shown & (1 << square)) this.#pieces.add(patch.numbers, level, square, breaks);
        }
      }
    }
  }

  write(): void {
    this.#pieces.write();
  }

  #setClearness(program: Program, { clearAbove, clearBelow, dark }: SeaLook): void {
    const surface = this.#surface;
    surface[0] = 3 * (1 - clearAbove);
    surface[1] = 1 - clearBelow;
    surface[2] = dark ? 0.5 : 1;
    program.setUniform('surface', surface);
  }

  /** Waves break only near the eye. */
  #hasBreakers(origin: Vec3, { eye }: View): boolean {
    if (!this.#breakers) return false;
    const east = Math.abs(Math.floor((eye[0]! - origin[0]) / MAP_PIXEL_METRES));
    const north = Math.abs(Math.floor((eye[2]! - origin[2]) / MAP_PIXEL_METRES));
    return Math.max(east, north) <= this.#breakers.around;
  }

  /** Writes the breakers into the frame's uniforms. */
  writeBreakers(block: FrameUniforms): void {
    const breakers = this.#breakers;
    if (breakers) block.set('breakers', breakers.phase, breakers.full, breakers.reach, 0);
  }

  #setWakes({ eye }: View): void {
    const { gl } = this.#gpu;
    for (let wake = 0; wake < this.#wakeCount; wake++) {
      this.#wakes[wake * 8]! -= eye[0]!;
      this.#wakes[wake * 8 + 1]! -= eye[2]!;
    }
    // Without wakes, now or before, the uniforms are unchanged.
    if (this.#wakeCount + this.#wakesBefore === 0) return;
    gl.uniform1i(this.#sea.uniformLocation('wakeCount'), this.#wakeCount);
    this.#wakesBefore = this.#wakeCount;
    gl.uniform4fv(this.#sea.uniformLocation('wakes'), this.#wakes);
  }

  #drawPools(view: View, look: SeaLook): void {
    const { gl } = this.#gpu;
    this.#gpu.setDrawState(DRAW_STATES.water);
    this.#pool.use();
    this.#setClearness(this.#pool, look);
    this.#gpu.bindVertexArray(this.#empty);
    for (const { origin, width, depth, box, visible } of this.#pools) {
      if (!visible || !view.seesBox(box, origin)) continue;
      gl.uniform3fv(this.#pool.uniformLocation('offset'), view.fromEye(origin));
      gl.uniform2f(this.#pool.uniformLocation('size'), width, depth);
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      this.#gpu.drawCalls++;
    }
  }
}
