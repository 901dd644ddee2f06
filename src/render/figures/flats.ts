/** Flats that stand for good: trees, chests, people at their counters. A batch is one draw. */

import type { Steps } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { Gpu } from '../gl/gpu';
import type { Places } from '../gl/places';
import { SHADOW_REACH, type ShadowLight } from '../lights/sunShadow';
import { Nearest } from '../nearest';
import type { Atlas, AtlasPage, AtlasRecord } from '../textures/atlas';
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
/** What is tall is written first: the rest is left out from afar. */
const TALL_FIRST = [true, false] as const;
const ORIGIN: Vec3 = [0, 0, 0];
const PLANT_FLAGS = SPRITE_FLAGS.sways | SPRITE_FLAGS.stands;
/** Plants that are looked at between two rests. */
const IN_A_STEP = 256;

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
  /** On the card. */
  readonly slot: number;
  visible = true;

  constructor(origin: Vec3, slot: number, runs: readonly FlatRun[], box: Float32Array) {
    this.origin = [...origin];
    this.slot = slot;
    this.runs = runs;
    this.box = box;
  }
}

/** Collects flats into a run for each page that they are drawn from. */
class FlatMerger {
  readonly box = new Float32Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]);
  readonly #pages = new Map<AtlasPage, { room: number; writer: SpriteWriter | null; tall: number }>();

  /** Makes room for one flat of this picture: all are expected before the first is added. */
  expect({ frames }: AtlasRecord): void {
    const { page } = frames[0]!;
    const known = this.#pages.get(page);
    if (known) known.room++;
    else this.#pages.set(page, { room: 1, writer: null, tall: 0 });
  }

  add(
    record: AtlasRecord,
    scale: number,
    places: ArrayLike<number>,
    from: number,
    flags: number,
    leanEast: number,
    leanNorth: number,
  ): void {
    const rect = record.frames[0]!;
    const page = this.#pages.get(rect.page)!;
    page.writer ??= new SpriteWriter(page.room);
    const width = record.worldWidth * scale;
    const height = record.worldHeight * scale;
    if (height > TALL_METRES) page.tall++;
    const [east, north] = [leanByte(leanEast), leanByte(leanNorth)];
    const all = flags | (record.glows ? SPRITE_FLAGS.glows : 0);
    page.writer.add(places, from, width, height, rect, record, all, east, north, WHITE, 1);
    stretch(this.box, places, from, width, height);
  }

  runs(): FlatRun[] {
    return [...this.#pages].flatMap(([page, { writer, tall }]) =>
      writer ? [{ page, bytes: writer.bytes, count: writer.count, tall, vao: null, buffer: null }] : [],
    );
  }
}

export class Flats {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #program: SpriteProgram;
  readonly #places: Places;
  readonly #batches = new Set<FlatBatch>();
  readonly #inSight = new Nearest<FlatBatch>();

  constructor(gpu: Gpu, atlas: Atlas, program: SpriteProgram, places: Places) {
    this.#gpu = gpu;
    this.#places = places;
    this.#atlas = atlas;
    this.#program = program;
  }

  /** The wild plants of a map pixel, as the ground brings them; thinned out with the distance. */
  *createPlants(plants: Float32Array, archive: number, origin: () => Vec3): Steps<Standing> {
    const records: AtlasRecord[] = [];
    const merger = new FlatMerger();
    for (let at = 3; at < plants.length; at += PLANT_NUMBERS) {
      const number = plants[at]!;
      // The first look at a picture paints it.
      if (!records[number]) yield;
      records[number] ??= this.#atlas.record(archive, number);
      merger.expect(records[number]);
    }
    for (const tall of TALL_FIRST) {
      for (let at = 0, index = 0; at < plants.length; at += PLANT_NUMBERS, index++) {
        if (index % IN_A_STEP === 0) yield;
        const record = records[plants[at + 3]!]!;
        const scale = plants[at + 4]!;
        if (isTall(record, scale) !== tall) continue;
        merger.add(record, scale, plants, at, PLANT_FLAGS, plants[at + 5]!, plants[at + 6]!);
      }
    }
    return yield* this.#stand(merger, origin);
  }

  *create(flats: readonly FlatPlacement[], origin: () => Vec3): Steps<Standing> {
    const records: AtlasRecord[] = [];
    for (const { archive, record } of flats) {
      records.push(this.#atlas.record(archive, record));
      // The first look at a picture paints it.
      yield;
    }
    const merger = new FlatMerger();
    for (const record of records) merger.expect(record);
    for (const tall of TALL_FIRST) {
      for (const [index, { position, scale = 1, sways, floats, lean }] of flats.entries()) {
        const record = records[index]!;
        if (isTall(record, scale) !== tall) continue;
        const flags = (sways ? SPRITE_FLAGS.sways : 0) | (floats ? 0 : SPRITE_FLAGS.stands);
        merger.add(record, scale, position, 0, flags, lean?.[0] ?? 0, lean?.[1] ?? 0);
      }
    }
    return yield* this.#stand(merger, origin);
  }

  *#stand(merger: FlatMerger, origin: () => Vec3): Steps<Standing> {
    const runs = merger.runs();
    const slot = this.#places.take(ORIGIN);
    for (const run of runs) {
      yield;
      this.#upload(run, slot);
    }
    const batch = new FlatBatch(origin(), slot, runs, merger.box);
    this.#places.move(slot, batch.origin);
    this.#batches.add(batch);
    return batch;
  }

  release(standing: Standing): boolean {
    if (!(standing instanceof FlatBatch) || !this.#batches.delete(standing)) return false;
    this.#places.release(standing.slot);
    for (const { vao, buffer } of standing.runs) {
      this.#gpu.gl.deleteVertexArray(vao);
      this.#gpu.gl.deleteBuffer(buffer);
    }
    return true;
  }

  #upload(run: FlatRun, slot: number): void {
    const { gl } = this.#gpu;
    run.vao = gl.createVertexArray();
    run.buffer = gl.createBuffer();
    gl.bindVertexArray(run.vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, run.buffer);
    gl.bufferData(gl.ARRAY_BUFFER, run.bytes, gl.STATIC_DRAW);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#program.indicesFor(run.count));
    describeSprites(gl);
    this.#places.describe(slot);
    gl.bindVertexArray(null);
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    for (const { origin, slot } of this.#batches) {
      origin[0] += dx;
      origin[1] += dy;
      origin[2] += dz;
      this.#places.move(slot, origin);
    }
  }

  draw(view: View): void {
    const { gl } = this.#gpu;
    this.#findInSight(view);
    const inSight = this.#inSight;
    if (inSight.count === 0) return;
    this.#program.use('picture');
    for (let place = 0; place < inSight.count; place++) {
      const batch = inSight.at(place);
      for (const run of batch.runs) {
        this.#atlas.bind(run.page);
        gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(seenFrom(inSight.distanceAt(place), run) * 6, 0);
      }
    }
  }

  /** Before the flats themselves, over everything that they may stand on. */
  drawContacts(): void {
    const { gl } = this.#gpu;
    this.#program.use('contact');
    const inSight = this.#inSight;
    for (let place = 0; place < inSight.count; place++) {
      if (inSight.distanceAt(place) > CONTACT_METRES) break;
      const batch = inSight.at(place);
      for (const run of batch.runs) {
        gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(run.count * 6, 0);
      }
    }
  }

  drawShadows({ matrix, middle, source }: ShadowLight): void {
    const { gl } = this.#gpu;
    const program = this.#program.use('shadow');
    gl.uniformMatrix4fv(program.place('lightMatrix'), false, matrix);
    gl.uniform3f(program.place('lightSource'), ...source);
    gl.uniform3f(program.place('middle'), ...middle);
    for (const batch of this.#batches) {
      const [x, , z] = batch.origin;
      const b = batch.box;
      if (!batch.visible || x + b[0]! > middle[0] + SHADOW_REACH || x + b[3]! < middle[0] - SHADOW_REACH)
        continue;
      if (z + b[2]! > middle[2] + SHADOW_REACH || z + b[5]! < middle[2] - SHADOW_REACH) continue;
      for (const run of batch.runs) {
        this.#atlas.bind(run.page);
        gl.bindVertexArray(run.vao);
        this.#gpu.drawIndexedWide(run.count * 6, 0);
      }
    }
  }

  #findInSight(view: View): void {
    this.#inSight.clear();
    for (const batch of this.#batches) {
      if (batch.visible && view.seesBox(batch.box, batch.origin))
        this.#inSight.add(batch, view.distanceToBox(batch.box, batch.origin));
    }
  }

  restore(): void {
    for (const { runs, slot } of this.#batches) for (const run of runs) this.#upload(run, slot);
  }
}

function isTall({ worldHeight }: AtlasRecord, scale: number): boolean {
  return worldHeight * scale > TALL_METRES;
}

function seenFrom(distance: number, { count, tall }: FlatRun): number {
  if (distance < TALL_ONLY) return count;
  return distance < THINNED ? tall : Math.ceil(tall * THIN_SHARE);
}

function stretch(
  box: Float32Array,
  places: ArrayLike<number>,
  from: number,
  width: number,
  height: number,
): void {
  const half = width / 2;
  const [x, y, z] = [places[from]!, places[from + 1]!, places[from + 2]!];
  box[0] = Math.min(box[0]!, x - half);
  box[1] = Math.min(box[1]!, y);
  box[2] = Math.min(box[2]!, z - half);
  box[3] = Math.max(box[3]!, x + half);
  box[4] = Math.max(box[4]!, y + height);
  box[5] = Math.max(box[5]!, z + half);
}
