/** A boat where one can see it: its parts on the picture, its solid body, and what one reads when looking at it. */

import { mat4 } from 'gl-matrix';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { GpuMesh, Light } from '../../render/types';
import { placeMatrix } from '../../scenes/placing';
import type { Stage } from '../../scenes/stage';
import type { Thing } from '../../scenes/things';
import type { Boat, Manners } from './fleet';

/** From how far one gets aboard. */
export const BOARDING_REACH = 7;
const LANTERN: Vec3 = [1, 0.72, 0.42];
const LANTERN_REACH = 14;
/** How far an oar swings to either side of its middle, which lies ahead of the rower, and how deep it dips. */
const [SWEEP, AHEAD, DIP] = [0.5, 0.55, 0.16];
/** An oar that rests lies along the rail, its blade over the water. */
const RESTING = { turn: 1.1, rise: 0.06 } as const;

/** Metres a second below which a boat leaves no foam. */
const SLOW = 0.8;

type Parts = Readonly<Record<'model' | 'sail' | 'furled' | 'oar', GpuMesh | null>>;

export class Afloat {
  readonly key: string;
  readonly matrix = new Float32Array(16);
  readonly #part = new Float32Array(16);
  readonly #stern: MutableVec3 = [0, 0, 0];
  readonly #thing: Thing;
  #solid = false;
  #light: Light | null = null;

  private constructor(
    readonly stage: Stage,
    readonly boat: Boat,
    private readonly parts: Parts,
    at: Vec3,
    manners: Manners,
  ) {
    this.key = `boat:${boat.uid}`;
    this.#thing = {
      kind: 'thing',
      position: [...at],
      radius: boat.hull.beam,
      height: 2,
      solid: this.key,
      reach: BOARDING_REACH,
      ...manners,
    };
    stage.things.add(this.#thing);
  }

  /** Null when the data folder has no such boat. */
  static async putUp(stage: Stage, boat: Boat, at: () => Vec3, manners: Manners): Promise<Afloat | null> {
    const { art } = stage;
    const { model, sail, furled, oar } = boat.hull;
    const numbers = [model, sail, furled, oar].filter((id) => id !== null);
    const archives = numbers.flatMap((id) =>
      art.data.mesh(id).subMeshes.map(({ textureArchive }) => textureArchive),
    );
    if (art.data.mesh(model).indices.length === 0) return null;
    await art.showArchives(new Set(archives));
    const mesh = (id: number | null) => (id === null ? null : art.gpuMesh(id));
    const parts = {
      model: mesh(model),
      sail: mesh(sail),
      furled: mesh(furled),
      oar: mesh(oar),
    };
    return new Afloat(stage, boat, parts, at(), manners);
  }

  /** Where things think that it lies; the floating origin moves it with them. */
  get position(): MutableVec3 {
    return this.#thing.position;
  }

  /** While it lies still one can walk on it; `at` is where it lies. */
  solidify(solid: boolean, at: Vec3): void {
    const { collider, art } = this.stage;
    const { position } = this;
    const moved = Math.hypot(at[0] - position[0], at[2] - position[2]) > 0.02;
    if (this.#solid && solid && !moved) {
      const risen = at[1] - position[1];
      if (this.stage.body.groundKey === this.key) this.stage.body.carry(0, risen, 0);
      collider.liftBucket(this.key, risen);
    } else if (this.#solid || solid) {
      collider.removeBucket(this.key);
      const { positions, indices } = art.data.mesh(this.boat.hull.model);
      const matrix = placeMatrix({ position: at, yaw: this.boat.motion.yaw });
      if (solid) collider.addMesh(this.key, positions, indices, matrix);
    }
    this.#solid = solid;
    position[0] = at[0];
    position[1] = at[1];
    position[2] = at[2];
  }

  /** Within the renderer's frame. */
  draw(at: Vec3, pitch: number, roll: number): void {
    const { matrix, parts, boat } = this;
    const { renderer } = this.stage.art;
    const { hull, motion } = boat;
    mat4.fromTranslation(matrix, at);
    mat4.rotateY(matrix, matrix, motion.yaw);
    mat4.rotateX(matrix, matrix, -pitch);
    mat4.rotateZ(matrix, matrix, -roll);
    renderer.drawMesh(parts.model, matrix, null);
    const sail = motion.set > 0.02 ? parts.sail : parts.furled;
    for (const mast of sail ? hull.masts : []) {
      mat4.translate(this.#part, matrix, [0, 0, mast]);
      mat4.rotateY(this.#part, this.#part, motion.trim);
      renderer.drawMesh(sail, this.#part, null);
    }
    this.#drawWake(at);
    if (parts.oar && hull.rowlock) {
      this.#drawOar(hull.rowlock, 1, parts.oar);
      this.#drawOar(hull.rowlock, -1, parts.oar);
    }
    this.#shine();
  }

  #drawWake([x, y, z]: Vec3): void {
    const { hull, motion } = this.boat;
    if (motion.speed < SLOW) return;
    const astern = hull.length * 0.46;
    this.#stern[0] = x - Math.sin(motion.yaw) * astern;
    this.#stern[1] = y;
    this.#stern[2] = z - Math.cos(motion.yaw) * astern;
    this.stage.art.renderer.drawWake(this.#stern, motion.yaw, hull.beam, motion.speed);
  }

  #drawOar([x, y, z]: Vec3, side: 1 | -1, oar: GpuMesh): void {
    const { stroke } = this.boat.motion;
    const pulls = stroke !== 0;
    mat4.translate(this.#part, this.matrix, [x * side, y, z]);
    if (side < 0) mat4.rotateY(this.#part, this.#part, Math.PI);
    mat4.rotateY(this.#part, this.#part, -side * (pulls ? AHEAD - Math.cos(stroke) * SWEEP : RESTING.turn));
    mat4.rotateZ(this.#part, this.#part, pulls ? -0.2 - Math.sin(stroke) * DIP : RESTING.rise);
    this.stage.art.renderer.drawMesh(oar, this.#part, null);
  }

  #shine(): void {
    const { renderer } = this.stage.art;
    if (!this.boat.lit) {
      if (this.#light) renderer.releaseLight(this.#light);
      this.#light = null;
      return;
    }
    this.#light ??= renderer.createLight([0, 0, 0], LANTERN, LANTERN_REACH, true);
    const { helm } = this.boat.hull;
    const { position } = this.#light;
    for (const axis of [0, 1, 2] as const)
      position[axis] =
        this.matrix[axis]! * helm[0] +
        this.matrix[4 + axis]! * (helm[1] + 2.1) +
        this.matrix[8 + axis]! * (helm[2] - 0.6) +
        this.matrix[12 + axis]!;
  }

  takeDown(): void {
    const { stage, key } = this;
    stage.collider.removeBucket(key);
    stage.things.remove(this.#thing);
    if (this.#light) stage.art.renderer.releaseLight(this.#light);
    this.#light = null;
    this.#solid = false;
  }
}
