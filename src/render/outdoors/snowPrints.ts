/** The player's footprints in the snow, and dents of the fallen near them. */

import { GROUND, isRoad } from '../../core/codes/ground';
import { lerp4Float32 } from '../../core/maths/mathf';
import type { Vec3 } from '../../core/units';
import { type CarveSample, carveDepth } from '../../land/ground/carveDepth';
import { type DeformationRing, DeformationRings } from '../../land/ground/deformationRings';
import type { Gpu } from '../gl/gpu';
import { type Program, TEXTURE_UNIT } from '../gl/program';
import type { View } from '../view';
import { type GroundPass, type GroundPoint, newGroundPoint } from './groundPass';

const TEXELS = 320;
/** Metres per texel close to the player, and in the wider area around. */
const [NEAR_TEXEL_M, FAR_TEXEL_M] = [0.055, 0.22];
/** Distance from the middle at which an area follows the player, as a fraction of its side. */
const FOLLOW_SHARE = 0.17;
/** Smallest radius of a dent in texels, so that single steps can be seen in the wider area. */
const LEAST_RADIUS = 0.95;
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

/** Width in metres of the bank of snow beside a road. */
const BERM_M = 2;

const SNOW = {
  wildernessMaximumDepth: 1,
  settlementMaximumDepth: 0.5,
  pathMaximumDepth: 0.6,
  roadBermRise: 0.3,
  roadBermsEnabled: true,
  basicRoadsIntegration: true,
};

/** A square around the player in which prints are kept. */
class PrintArea {
  readonly side: number;
  /** South-west corner. */
  x = Number.NaN;
  z = 0;

  constructor(
    readonly ring: DeformationRing,
    private readonly texelMetres: number,
  ) {
    this.side = TEXELS * texelMetres;
  }

  /** Returns how many texels it has to move to stay around the player, or null. */
  follow(x: number, z: number): readonly [columns: number, rows: number] | null {
    if (Number.isNaN(this.x)) {
      this.x = x - this.side / 2;
      this.z = z - this.side / 2;
    }
    const dx = x - this.x - this.side / 2;
    const dz = z - this.z - this.side / 2;
    if (Math.max(Math.abs(dx), Math.abs(dz)) < this.side * FOLLOW_SHARE) return null;
    const [columns, rows] = [Math.round(dx / this.texelMetres), Math.round(dz / this.texelMetres)];
    this.x += columns * this.texelMetres;
    this.z += rows * this.texelMetres;
    return [columns, rows];
  }

  press(x: number, z: number, radius: number, depth: number): void {
    const [column, row] = [(x - this.x) / this.texelMetres, (z - this.z) / this.texelMetres];
    this.ring.press(column, row, Math.max(LEAST_RADIUS, radius / this.texelMetres), depth);
  }

  holds(x: number, z: number): boolean {
    return x > this.x && z > this.z && x < this.x + this.side && z < this.z + this.side;
  }

  /** Value of its uniform: the corner relative to the eye, and 1 / its size; 0 shows none. */
  place(view: View, shown: boolean, place: Float32Array): Float32Array {
    place.fill(0);
    if (!shown || !this.ring.hasDeformation) return place;
    place[0] = this.x - view.eye[0]!;
    place[1] = this.z - view.eye[2]!;
    place[2] = 1 / this.side;
    return place;
  }
}

export class SnowPrints {
  readonly #gpu: Gpu;
  readonly #ground: GroundPass;
  readonly #rings = new DeformationRings(TEXELS, TEXELS);
  readonly #near = new PrintArea(this.#rings.local, NEAR_TEXEL_M);
  readonly #far = new PrintArea(this.#rings.mid, FAR_TEXEL_M);
  readonly #point = newGroundPoint();
  readonly #beside = newGroundPoint();
  #texture: WebGLTexture | null = null;
  #lastX = 0;
  #lastZ = 0;
  #left = false;
  /** Kind of ground under the last steps, blended. */
  #trodden: CarveSample = [0, 0, 0, 0];
  /** Value of the uniforms, reused to avoid garbage. */
  readonly #place = new Float32Array(3);

  constructor(gpu: Gpu, ground: GroundPass) {
    this.#gpu = gpu;
    this.#ground = ground;
  }

  restore(): void {
    this.#texture = null;
    this.#rings.local.dirty = true;
    this.#rings.mid.dirty = true;
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const area of [this.#near, this.#far]) {
      area.x += dx;
      area.z += dz;
    }
    this.#lastX += dx;
    this.#lastZ += dz;
  }

  /** The player is elsewhere, where scene positions mean other ground. */
  forget(): void {
    this.#rings._scrollDynamic(TEXELS, 0);
    this.#rings.mid.follow(TEXELS, 0);
    this.#rings.corpses.hasImpressions = false;
  }

  /** `feet` is null while the player does not walk: then only falling snow changes the prints. */
  update(feet: Vec3 | null, snowfall: number, seconds: number): void {
    if (feet) this.#walk(feet);
    if (snowfall > 0.1) this.#rings.refill(Math.round(REFILL_TEXELS_PER_S * snowfall * seconds));
    this.#upload();
  }

  #walk([x, y, z]: Vec3): void {
    const moved = this.#near.follow(x, z);
    if (moved) this.#rings._scrollDynamic(...moved);
    const movedFar = this.#far.follow(x, z);
    if (movedFar) this.#rings.mid.follow(...movedFar);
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

  #step(x: number, y: number, z: number, east: number, north: number): void {
    const point = this.#ground.pointAt(x, z, this.#point);
    if (!point || Math.abs(y - point.height) > MAX_FOOT_HEIGHT_M || !this.#isSnowy(point, x, z)) return;
    this.#left = !this.#left;
    const aside = (this.#left ? -TRACK_WIDTH_M : TRACK_WIDTH_M) / 2;
    const { surface } = point;
    const ground: CarveSample = [
      Number(surface > GROUND.Track),
      Number(surface === GROUND.Cobbles),
      Number(surface === GROUND.Track),
      Number(!isRoad(surface) && this.#isBesideRoad(x, z)),
    ];
    this.#trodden = lerp4Float32(this.#trodden, ground, 0.7);
    const depth = carveDepth(this.#trodden, 0.8, 0.4, 0.55, SNOW);
    // Heel and toe.
    for (const along of [-0.08, 0.08]) {
      const px = x + north * aside + east * along;
      const pz = z - east * aside + north * along;
      for (const area of [this.#near, this.#far]) area.press(px, pz, FOOT_RADIUS_M, depth);
    }
  }

  /** In winter, and all year on high land. */
  #isSnowy({ isSnowed }: GroundPoint, x: number, z: number): boolean {
    return isSnowed || this.#ground.isSnowyAt(x, z);
  }

  /** Snow from the road lies there. */
  #isBesideRoad(x: number, z: number): boolean {
    return [-BERM_M, BERM_M].some(
      (away) =>
        isRoad(this.#ground.pointAt(x + away, z, this.#beside)?.surface ?? 0) ||
        isRoad(this.#ground.pointAt(x, z + away, this.#beside)?.surface ?? 0),
    );
  }

  /** Presses a body into the snow that lies from west to east. Does nothing if it is too far from the player. */
  pressBody([x, y, z]: Vec3): void {
    const point = this.#ground.pointAt(x, z, this.#point);
    if (!point || !this.#far.holds(x, z) || Math.abs(y - point.height) > MAX_FOOT_HEIGHT_M) return;
    if (!this.#isSnowy(point, x, z)) return;
    this.#rings.corpses.hasImpressions = true;
    for (const along of BODY.along)
      for (const area of [this.#near, this.#far]) area.press(x + along, z, BODY.radius, BODY.depth);
  }

  /** The texture has the prints close to the player in its lower half, and the wider area in its upper half. */
  #upload(): void {
    const { local, mid } = this.#rings;
    if (!local.dirty && !mid.dirty) return;
    if (!this.#texture && !local.hasDeformation && !mid.hasDeformation) return;
    const { gl } = this.#gpu;
    this.#gpu.activate(TEXTURE_UNIT.prints);
    if (!this.#texture) {
      this.#texture = gl.createTexture();
      gl.bindTexture(gl.TEXTURE_2D, this.#texture);
      gl.texStorage2D(gl.TEXTURE_2D, 1, gl.R8, TEXELS, TEXELS * 2);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    }
    gl.bindTexture(gl.TEXTURE_2D, this.#texture);
    for (const [half, ring] of [local, mid].entries()) {
      if (!ring.dirty) continue;
      const below = half * TEXELS;
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, below, TEXELS, TEXELS, gl.RED, gl.UNSIGNED_BYTE, ring.dynamic);
      ring.dirty = false;
    }
  }

  /** Sets the uniforms that say where the prints are. */
  place(program: Program, view: View): void {
    const isShown = this.#texture !== null;
    program.setUniform('prints', this.#near.place(view, isShown, this.#place));
    program.setUniform('farPrints', this.#far.place(view, isShown, this.#place));
  }
}
