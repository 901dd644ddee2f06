/** Flats that stand for good: trees, chests, people at their counters. A batch is one draw. */

import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { Gpu } from '../gl/gpu';
import { SHADOW_REACH, type ShadowLight } from '../lights/sunShadow';
import type { Atlas, AtlasPage } from '../textures/atlas';
import type { FlatPlacement, Standing } from '../types';
import type { View } from '../view';
import type { SpriteProgram } from './spriteProgram';
import { describeSprites, leanByte, SPRITE_FLAGS, SpriteWriter } from './sprites';

const WHITE = [1, 1, 1] as const;
/** Contact shadows are drawn up to here. */
const CONTACT_METRES = 75;
/** Metres from the eye beyond which only tall things are drawn, and then only some of them. */
const TALL_ONLY = 330;
const THINNED = 850;
const THIN_SHARE = 0.6;
const TALL_METRES = 3;

interface FlatRun {
  readonly page: AtlasPage;
  readonly bytes: Uint8Array;
  readonly count: number;
  /** How many of the first are tall enough to be seen from afar. */
  readonly tall: number;
  vao: WebGLVertexArrayObject | null;
  buffer: WebGLBuffer | null;
}

class FlatBatch implements Standing {
  readonly origin: MutableVec3;
  readonly runs: readonly FlatRun[];
  readonly box: Float32Array;
  visible = true;
  distance = 0;

  constructor(origin: Vec3, runs: readonly FlatRun[], box: Float32Array) {
    this.origin = [...origin];
    this.runs = runs;
    this.box = box;
  }
}

export class Flats {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #program: SpriteProgram;
  readonly #batches = new Set<FlatBatch>();
  readonly #inSight: FlatBatch[] = [];

  constructor(gpu: Gpu, atlas: Atlas, program: SpriteProgram) {
    this.#gpu = gpu;
    this.#atlas = atlas;
    this.#program = program;
  }

  /** The wild plants of a map pixel, as the ground brings them; thinned out with the distance. */
  createPlants(plants: Float32Array, archive: number, origin: Vec3): Standing {
    const flats: FlatPlacement[] = [];
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS) {
      flats.push({
        archive,
        record: plants[at + 3]!,
        position: [plants[at]!, plants[at + 1]!, plants[at + 2]!],
        scale: plants[at + 4]!,
        sways: true,
        lean: [plants[at + 5]!, plants[at + 6]!],
      });
    }
    return this.create(flats, origin);
  }

  create(flats: readonly FlatPlacement[], origin: Vec3): Standing {
    const writers = new Map<AtlasPage, SpriteWriter>();
    const tall = new Map<AtlasPage, number>();
    const box = new Float32Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]);
    // Tall things first: the rest is left out from afar.
    const heightOf = (flat: FlatPlacement) =>
      this.#atlas.record(flat.archive, flat.record).worldHeight * (flat.scale ?? 1);
    const isTall = (flat: FlatPlacement) => heightOf(flat) > TALL_METRES;
    for (const flat of [...flats.filter(isTall), ...flats.filter((flat) => !isTall(flat))]) {
      const record = this.#atlas.record(flat.archive, flat.record);
      const rect = record.frames[0]!;
      let writer = writers.get(rect.page);
      if (!writer) {
        writer = new SpriteWriter(Math.min(flats.length, 4096));
        writers.set(rect.page, writer);
      }
      const scale = flat.scale ?? 1;
      const width = record.worldWidth * scale;
      const height = record.worldHeight * scale;
      const flags =
        (record.glows ? SPRITE_FLAGS.glows : 0) |
        (flat.sways ? SPRITE_FLAGS.sways : 0) |
        (flat.floats ? 0 : SPRITE_FLAGS.stands);
      if (height > TALL_METRES) tall.set(rect.page, (tall.get(rect.page) ?? 0) + 1);
      const [x, y, z] = flat.position;
      const [east, north] = flat.lean ?? [0, 0];
      writer.add(x, y, z, width, height, rect, record, flags, leanByte(east), leanByte(north), WHITE, 1);
      stretch(box, x, y, z, width, height);
    }
    const runs = [...writers].map(([page, { bytes, count, used }]): FlatRun => {
      return { page, bytes: bytes.slice(0, used), count, tall: tall.get(page) ?? 0, vao: null, buffer: null };
    });
    for (const run of runs) this.#upload(run);
    const batch = new FlatBatch(origin, runs, box);
    this.#batches.add(batch);
    return batch;
  }

  release(standing: Standing): boolean {
    if (!(standing instanceof FlatBatch) || !this.#batches.delete(standing)) return false;
    for (const { vao, buffer } of standing.runs) {
      this.#gpu.gl.deleteVertexArray(vao);
      this.#gpu.gl.deleteBuffer(buffer);
    }
    return true;
  }

  #upload(run: FlatRun): void {
    const { gl } = this.#gpu;
    run.vao = gl.createVertexArray();
    run.buffer = gl.createBuffer();
    gl.bindVertexArray(run.vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, run.buffer);
    gl.bufferData(gl.ARRAY_BUFFER, run.bytes, gl.STATIC_DRAW);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#program.indicesFor(run.count));
    describeSprites(gl);
    gl.bindVertexArray(null);
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    for (const { origin } of this.#batches) {
      origin[0] += dx;
      origin[1] += dy;
      origin[2] += dz;
    }
  }

  draw(view: View): void {
    this.#findInSight(view);
    if (this.#inSight.length === 0) return;
    const program = this.#program.use('picture');
    for (const batch of this.#inSight) {
      this.#place(program.place('offset'), batch, view);
      for (const run of batch.runs) {
        this.#atlas.bind(run.page);
        this.#gpu.gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(seenFrom(batch.distance, run) * 6, 0);
      }
    }
  }

  /** Before the flats themselves, over everything that they may stand on. */
  drawContacts(view: View): void {
    const program = this.#program.use('contact');
    for (const batch of this.#inSight) {
      if (batch.distance > CONTACT_METRES) break;
      this.#place(program.place('offset'), batch, view);
      for (const run of batch.runs) {
        this.#gpu.gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(run.count * 6, 0);
      }
    }
  }

  drawShadows({ matrix, middle, source }: ShadowLight): void {
    const { gl } = this.#gpu;
    const program = this.#program.use('shadow');
    gl.uniformMatrix4fv(program.place('lightMatrix'), false, matrix);
    gl.uniform3f(program.place('lightSource'), ...source);
    for (const batch of this.#batches) {
      const [x, , z] = batch.origin;
      const b = batch.box;
      if (!batch.visible || x + b[0]! > middle[0] + SHADOW_REACH || x + b[3]! < middle[0] - SHADOW_REACH)
        continue;
      if (z + b[2]! > middle[2] + SHADOW_REACH || z + b[5]! < middle[2] - SHADOW_REACH) continue;
      gl.uniform3f(program.place('offset'), x - middle[0], batch.origin[1] - middle[1], z - middle[2]);
      for (const run of batch.runs) {
        this.#atlas.bind(run.page);
        gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(run.count * 6, 0);
      }
    }
  }

  #place(offset: WebGLUniformLocation | null, { origin }: FlatBatch, { eye }: View): void {
    this.#gpu.gl.uniform3f(offset, origin[0] - eye[0]!, origin[1] - eye[1]!, origin[2] - eye[2]!);
  }

  #findInSight(view: View): void {
    this.#inSight.length = 0;
    for (const batch of this.#batches) {
      const [x, y, z] = batch.origin;
      const b = batch.box;
      if (!batch.visible) continue;
      if (!view.seesBox(x + b[0]!, y + b[1]!, z + b[2]!, x + b[3]!, y + b[4]!, z + b[5]!)) continue;
      batch.distance = view.distanceToBox(x + b[0]!, y + b[1]!, z + b[2]!, x + b[3]!, y + b[4]!, z + b[5]!);
      this.#inSight.push(batch);
    }
    this.#inSight.sort(byDistance);
  }

  restore(): void {
    for (const batch of this.#batches) for (const run of batch.runs) this.#upload(run);
  }
}

function seenFrom(distance: number, { count, tall }: FlatRun): number {
  if (distance < TALL_ONLY) return count;
  return distance < THINNED ? tall : Math.ceil(tall * THIN_SHARE);
}

function stretch(box: Float32Array, x: number, y: number, z: number, width: number, height: number): void {
  const half = width / 2;
  box[0] = Math.min(box[0]!, x - half);
  box[1] = Math.min(box[1]!, y);
  box[2] = Math.min(box[2]!, z - half);
  box[3] = Math.max(box[3]!, x + half);
  box[4] = Math.max(box[4]!, y + height);
  box[5] = Math.max(box[5]!, z + half);
}

function byDistance(a: FlatBatch, b: FlatBatch): number {
  return a.distance - b.distance;
}
