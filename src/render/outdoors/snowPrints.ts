/** The player's footprints in the snow, and dents of the fallen near them. */

import { GROUND } from '../../core/codes/ground';
import { lerp4Float32 } from '../../core/maths/mathf';
import type { Vec3 } from '../../core/units';
import { type CarveSample, carveDepth } from '../../land/ground/carveDepth';
import { DeformationRings } from '../../land/ground/deformationRings';
import type { Gpu } from '../gl/gpu';
import { type Program, TEXTURE_UNIT } from '../gl/program';
import type { View } from '../view';
import type { GroundPass, GroundPoint } from './groundPass';

const TEXELS = 320;
const TEXEL_METRES = 0.055;
const SIDE_METRES = TEXELS * TEXEL_METRES;
/** Metres from the middle at which the area follows the player. */
const FOLLOW_DISTANCE_M = 3;
const STRIDE_M = 0.78;
/** Metres between the tracks of the two feet. */
const TRACK_WIDTH_M = 0.27;
const FOOT_RADIUS_M = 0.125;
/** Radius of the dents of a body, their distances along it in metres, and their depth from 0 to 1. */
const BODY = { radius: 0.32, along: [-0.5, 0, 0.5], depth: 0.5 } as const;
/** Metres above the ground: higher feet are on something else, or jump. */
const MAX_FOOT_HEIGHT_M = 0.4;
/** Texels per second that heavy snowfall fills. */
const REFILL_TEXELS_PER_S = 9000;

const SNOW = {
  wildernessMaximumDepth: 1,
  settlementMaximumDepth: 0.5,
  pathMaximumDepth: 0.6,
  roadBermRise: 0,
  roadBermsEnabled: false,
  basicRoadsIntegration: true,
};

export class SnowPrints {
  readonly #gpu: Gpu;
  readonly #ground: GroundPass;
  readonly #rings = new DeformationRings(TEXELS, 1);
  readonly #point: GroundPoint = { height: 0, east: 0, north: 0, surface: 0, climate: 0, elevation: 0 };
  #texture: WebGLTexture | null = null;
  /** South-west corner of the area. */
  #x = Number.NaN;
  #z = 0;
  #lastX = 0;
  #lastZ = 0;
  #left = false;
  /** Kind of ground under the last steps, blended. */
  #trodden: CarveSample = [0, 0, 0, 0];
  /** Value of the `prints` uniform, reused to avoid garbage. */
  readonly #place = new Float32Array(3);

  constructor(gpu: Gpu, ground: GroundPass) {
    this.#gpu = gpu;
    this.#ground = ground;
  }

  restore(): void {
    this.#texture = null;
    this.#rings.local.dirty = true;
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#x += dx;
    this.#z += dz;
    this.#lastX += dx;
    this.#lastZ += dz;
  }

  /** `feet` is null while the player does not walk: then only falling snow changes the prints. */
  update(feet: Vec3 | null, snowfall: number, seconds: number): void {
    if (feet) this.#walk(feet);
    if (snowfall > 0.1) this.#rings.refill(Math.round(REFILL_TEXELS_PER_S * snowfall * seconds));
    if (this.#rings.local.dirty) this.#upload();
  }

  #walk([x, y, z]: Vec3): void {
    if (Number.isNaN(this.#x)) {
      this.#x = x - SIDE_METRES / 2;
      this.#z = z - SIDE_METRES / 2;
    }
    this.#follow(x, z);
    const dx = x - this.#lastX;
    const dz = z - this.#lastZ;
    const gone = Math.hypot(dx, dz);
    if (gone >= STRIDE_M) {
      // A teleport leaves no footprint.
      if (gone < STRIDE_M * 3) this.#step(x, y, z, dx / gone, dz / gone);
      this.#lastX = x;
      this.#lastZ = z;
    }
  }

  #follow(x: number, z: number): void {
    const dx = x - this.#x - SIDE_METRES / 2;
    const dz = z - this.#z - SIDE_METRES / 2;
    if (Math.max(Math.abs(dx), Math.abs(dz)) < FOLLOW_DISTANCE_M) return;
    const columns = Math.round(dx / TEXEL_METRES);
    const rows = Math.round(dz / TEXEL_METRES);
    this.#rings._scrollDynamic(columns, rows);
    this.#x += columns * TEXEL_METRES;
    this.#z += rows * TEXEL_METRES;
  }

  #step(x: number, y: number, z: number, east: number, north: number): void {
    const point = this.#ground.pointAt(x, z, this.#point);
    if (!point || Math.abs(y - point.height) > MAX_FOOT_HEIGHT_M) return;
    this.#left = !this.#left;
    const aside = (this.#left ? -TRACK_WIDTH_M : TRACK_WIDTH_M) / 2;
    const road = Number(point.surface === GROUND.Track);
    const settlement = Number(point.surface > GROUND.Track || point.surface === GROUND.Cobbles);
    // Beside a road the snow is thinner.
    this.#trodden = lerp4Float32(this.#trodden, [settlement, road, 0, 0], 0.7);
    const depth = carveDepth(this.#trodden, 0.95, 0.4, 0.55, SNOW);
    const foot = FOOT_RADIUS_M / TEXEL_METRES;
    // Heel and toe.
    for (const along of [-0.08, 0.08]) {
      const px = (x + north * aside + east * along - this.#x) / TEXEL_METRES;
      const pz = (z - east * aside + north * along - this.#z) / TEXEL_METRES;
      this.#rings.press(px, pz, foot, depth);
    }
  }

  /** Presses a body into the snow that lies from west to east. Does nothing if it is too far from the player. */
  pressBody([x, y, z]: Vec3): void {
    const point = this.#ground.pointAt(x, z, this.#point);
    const isInArea = Math.abs(x - this.#x - SIDE_METRES / 2) < SIDE_METRES / 2;
    if (!point || !isInArea || Math.abs(y - point.height) > MAX_FOOT_HEIGHT_M) return;
    for (const along of BODY.along) {
      const [px, pz] = [(x + along - this.#x) / TEXEL_METRES, (z - this.#z) / TEXEL_METRES];
      this.#rings.press(px, pz, BODY.radius / TEXEL_METRES, BODY.depth);
    }
  }

  #upload(): void {
    const { gl } = this.#gpu;
    this.#gpu.activate(TEXTURE_UNIT.prints);
    if (!this.#texture) {
      this.#texture = gl.createTexture();
      gl.bindTexture(gl.TEXTURE_2D, this.#texture);
      gl.texStorage2D(gl.TEXTURE_2D, 1, gl.R8, TEXELS, TEXELS);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    }
    gl.bindTexture(gl.TEXTURE_2D, this.#texture);
    const { dynamic } = this.#rings.local;
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, TEXELS, TEXELS, gl.RED, gl.UNSIGNED_BYTE, dynamic);
    this.#rings.local.dirty = false;
  }

  /** Sets the `prints` uniform. A size of 0 shows none. */
  place(program: Program, view: View, shown: boolean): void {
    const visible = shown && this.#texture !== null && this.#rings.local.hasDeformation;
    const place = this.#place.fill(0);
    if (visible) {
      place[0] = this.#x - view.eye[0]!;
      place[1] = this.#z - view.eye[2]!;
      place[2] = 1 / SIDE_METRES;
    }
    program.setUniform('prints', place);
  }
}
