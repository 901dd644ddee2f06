/** A wagon in the open world: follows its horse, tilts with the ground, and turns its wheels. */

import { mat4 } from 'gl-matrix';
import type { PositionHolder } from '../../core/floatingOrigin';
import { shiftPoint } from '../../core/maths/points';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { SoftBody } from '../../player/playerMotor';
import type { GpuMesh } from '../../render/types';
import { harnessTracePoints, WAGON_MODELS, WHEELS } from '../../rules/travel/wagonModels';
import type { SceneArt } from '../sceneArt';

/** Metres from the wagon's centre to the horse. */
export const POLE = 3.4;
/** Half the distances between the axles and between the wheels of an axle, in metres. */
const [AXLES, TRACK] = [0.95, 0.85];
/** A greater difference between left and right, in metres, is the edge of a bridge or quay: the wagon stays level. */
const EDGE_M = 1;
const TRACES = harnessTracePoints('wagon');
/** Where the traces are attached to the horse, relative to its position. */
const COLLAR = { aside: 0.3, up: 1.05, ahead: 0.45 } as const;

/** Collision: three cylinders along the wagon. */
const BULK = { at: [-1, 0, 1], radius: 0.75, height: 1.9 } as const;

type Ground = (x: number, z: number) => number;

export class WagonBody implements PositionHolder {
  /** On the ground, between the axles. */
  readonly position: MutableVec3 = [0, 0, 0];
  yaw = 0;
  readonly bulk: readonly (SoftBody & { readonly feet: MutableVec3 })[] = BULK.at.map(() => ({
    feet: [0, 0, 0],
    radius: BULK.radius,
    height: BULK.height,
    dead: false,
  }));
  readonly #ground = { point: this.position, slope: [0, 0] as [east: number, north: number] };
  readonly #extras = { ground: this.#ground };
  #rolled = 0;
  /** Position and rotation as last drawn. */
  readonly matrix = new Float32Array(16);
  readonly #part = new Float32Array(16);
  readonly #body: GpuMesh;

  constructor(
    private readonly art: SceneArt,
    private readonly ground: Ground,
    swaps: ReadonlyMap<string, string> | null,
  ) {
    const mesh = art.data.mesh(WAGON_MODELS.wagon);
    this.#body = art.renderer.createMesh(mesh, 'wagon', swaps ?? undefined);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const point of [this.position, ...this.bulk.map(({ feet }) => feet)]) shiftPoint(point, dx, 0, dz);
  }

  stand(x: number, z: number, yaw: number): void {
    this.yaw = yaw;
    this.#settle(x, z);
  }

  /** Moves the wagon so that it keeps its distance to the horse. Returns the metres that it rolled. */
  pull(x: number, z: number): number {
    const [px, , pz] = this.position;
    this.yaw = Math.atan2(x - px, z - pz);
    const [sin, cos] = [Math.sin(this.yaw), Math.cos(this.yaw)];
    const [nx, nz] = [x - sin * POLE, z - cos * POLE];
    const metres = Math.hypot(nx - px, nz - pz);
    this.#rolled += metres * Math.sign((nx - px) * sin + (nz - pz) * cos);
    this.#settle(nx, nz);
    return metres;
  }

  #settle(x: number, z: number): void {
    const [sin, cos] = [Math.sin(this.yaw), Math.cos(this.yaw)];
    const at = (ahead: number, right: number) =>
      this.ground(x + sin * ahead + cos * right, z + cos * ahead - sin * right);
    const [front, back] = [at(AXLES, 0), at(-AXLES, 0)];
    this.position[0] = x;
    this.position[1] = (front + back) / 2;
    this.position[2] = z;
    const rise = (front - back) / (AXLES * 2);
    const drop = at(0, TRACK) - at(0, -TRACK);
    const tilt = Math.abs(drop) < EDGE_M ? drop / (TRACK * 2) : 0;
    this.#ground.slope[0] = sin * rise + cos * tilt;
    this.#ground.slope[1] = cos * rise - sin * tilt;
    for (let part = 0; part < BULK.at.length; part++) {
      const { feet } = this.bulk[part]!;
      feet[0] = x + sin * BULK.at[part]!;
      feet[1] = this.position[1];
      feet[2] = z + cos * BULK.at[part]!;
    }
  }

  /** Called in each frame, with the horse if one is hitched. */
  draw(horse: { readonly feet: Vec3; readonly yaw: number } | null): void {
    const [x, y, z] = this.position;
    const [sin, cos] = [Math.sin(this.yaw), Math.cos(this.yaw)];
    const [east, north] = this.#ground.slope;
    const behind: Vec3 = [x - sin, y - sin * east - cos * north, z - cos];
    mat4.targetTo(this.matrix, this.position, behind, [-east, 1, -north]);
    this.art.renderer.drawMesh(this.#body, this.matrix, this.#extras);
    for (const wheel of WHEELS) this.#drawWheel(wheel);
    if (horse) for (const { side, at } of TRACES) this.#drawTrace(at, side, horse);
  }

  #point([x, y, z]: Vec3): Vec3 {
    const m = this.matrix;
    return [0, 1, 2].map((axis) => m[axis]! * x + m[4 + axis]! * y + m[8 + axis]! * z + m[12 + axis]!) as [
      number,
      number,
      number,
    ];
  }

  #drawWheel({ x, z, radius }: (typeof WHEELS)[number]): void {
    const turn = this.#rolled / radius;
    const [sin, cos] = [Math.sin(turn) * radius, Math.cos(turn) * radius];
    const m = this.matrix;
    const part = this.#part;
    for (const axis of [0, 1, 2] as const) {
      const [up, ahead] = [m[4 + axis]!, m[8 + axis]!];
      part[axis] = m[axis]!;
      part[4 + axis] = up * cos + ahead * sin;
      part[8 + axis] = ahead * cos - up * sin;
    }
    part.set([...this.#point([x, radius, z]), 1], 12);
    this.art.renderer.drawMesh(this.art.gpuMesh(WAGON_MODELS.wheel), part, this.#extras);
  }

  /** Draws a strap from the wagon to the horse's collar. */
  #drawTrace(at: Vec3, side: number, { feet, yaw }: { readonly feet: Vec3; readonly yaw: number }): void {
    const from = this.#point(at);
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    const aside = side * COLLAR.aside;
    const to: Vec3 = [
      feet[0] + sin * COLLAR.ahead + cos * aside,
      feet[1] + COLLAR.up,
      feet[2] + cos * COLLAR.ahead - sin * aside,
    ];
    const [dx, dy, dz] = [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
    const flat = Math.hypot(dx, dz) || 1;
    this.#part.set([dz / flat, 0, -dx / flat, 0, 0, 1, 0, 0, dx, dy, dz, 0, ...from, 1]);
    this.art.renderer.drawMesh(this.art.gpuMesh(WAGON_MODELS.trace), this.#part, null);
  }

  release(): void {
    this.#body.release();
  }
}
