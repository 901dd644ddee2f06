/** Flats that never move: trees, chests, people at counters. All in view take a draw or two. */

import type { Steps } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import { MOSTLY_WHITE_M } from '../../land/ground/snowLine';
import { CullableObject, CullingSet } from '../cullingSet';
import { describeVertices } from '../gl/describeVertices';
import { DrawList } from '../gl/drawList';
import type { Gpu } from '../gl/gpu';
import type { InstancePositions } from '../gl/instancePositions';
import { SharedBuffer } from '../gl/sharedBuffer';
import { SHADOW_REACH_M, type ShadowLight } from '../lights/sunShadow';
import type { Atlas, AtlasPage, AtlasRecord } from '../textures/atlas';
import type { FlatPlacement, Standing } from '../types';
import type { View } from '../view';
import { CONTACT_METRES, type SpriteProgram } from './spriteProgram';
import {
  firstVertices,
  fourTimes,
  leanByte,
  moveSprites,
  SPRITE,
  SPRITE_FLAGS,
  SpriteWriter,
} from './sprites';

const WHITE = [1, 1, 1] as const;
/** Metres from the eye beyond which only tall flats are drawn, and beyond which only some of these. */
const TALL_ONLY_FROM_M = 330;
const THINNED_FROM_M = 850;
const THINNED_FRACTION = 0.6;
const TALL_METRES = 3;
/** Tall flats are written first, so that a draw can leave out the rest from afar. */
const TALL_FIRST = [true, false] as const;
const PLANT_FLAGS = SPRITE_FLAGS.sways | SPRITE_FLAGS.stands;
/** Plants per step. */
const PLANTS_PER_STEP = 256;

/** Flats that a field's buffer has room for at first, and at most. */
const [FIRST_CAPACITY, MAX_CAPACITY] = [2048, 65_536];
/** Metres from a field's origin: farther away, single-precision positions are too coarse. */
const FIELD_RADIUS_M = 8000;

/** Flats of one atlas page, from many batches. All that are in view are one draw. */
class FlatField {
  readonly page: AtlasPage;
  readonly origin: MutableVec3;
  /** Slot of its origin in `InstancePositions`. */
  readonly slot: number;
  readonly sprites: SharedBuffer;
  readonly inSight = new DrawList();
  /** Those near enough for contact shadows. */
  readonly contacts = new DrawList();
  readonly shadows = new DrawList();
  vao: WebGLVertexArrayObject | null = null;
  /** The buffer that the vertex array reads. */
  described: WebGLBuffer | null = null;

  constructor(page: AtlasPage, origin: Vec3, slot: number, sprites: SharedBuffer) {
    this.page = page;
    this.origin = [...origin];
    this.slot = slot;
    this.sprites = sprites;
  }

  reaches([x, , z]: Vec3): boolean {
    return Math.max(Math.abs(x - this.origin[0]), Math.abs(z - this.origin[2])) < FIELD_RADIUS_M;
  }
}

/** A batch's flats in one field. */
interface FlatRun {
  readonly field: FlatField;
  /** One vertex of each, to write them again after the context was lost. Positions count from the field's origin. */
  readonly vertices: Uint8Array;
  readonly first: number;
  readonly count: number;
  /** How many of the first are tall. */
  readonly tall: number;
}

class FlatBatch extends CullableObject {
  readonly runs: readonly FlatRun[];
  readonly box: Float32Array;
  readonly #flats: Flats;

  constructor(flats: Flats, origin: Vec3, runs: readonly FlatRun[], box: Float32Array) {
    super(origin);
    this.#flats = flats;
    this.runs = runs;
    this.box = box;
  }

  release(): void {
    this.#flats.remove(this);
  }
}

/** Collects flats into one run for each atlas page. */
class FlatMerger {
  readonly box = new Float32Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity]);
  /** Width, height and opacity for the writer, reused to avoid garbage. */
  readonly #size = Float32Array.of(0, 0, 1);
  readonly #pages = new Map<AtlasPage, { room: number; writer: SpriteWriter | null; tall: number }>();

  /** Reserves room for one flat. Call it for all flats before the first `add`. */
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
    this.#size[0] = width;
    this.#size[1] = height;
    page.writer.add(places, from, this.#size, rect, record, all, east, north, WHITE);
    stretch(this.box, places, from, width, height);
  }

  runs(): { page: AtlasPage; writer: SpriteWriter; tall: number }[] {
    return [...this.#pages].flatMap(([page, { writer, tall }]) => (writer ? [{ page, writer, tall }] : []));
  }
}

export class Flats {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #program: SpriteProgram;
  readonly #places: InstancePositions;
  readonly #batches = new CullingSet<FlatBatch>(false);
  readonly #fields: FlatField[] = [];

  constructor(gpu: Gpu, atlas: Atlas, program: SpriteProgram, places: InstancePositions) {
    this.#gpu = gpu;
    this.#places = places;
    this.#atlas = atlas;
    this.#program = program;
  }

  /**
   * The wild plants of a map pixel, from `Ground`. Thinned out with distance. Plants in eternal snow are those of
   * `snowyArchive`.
   */
  *createPlants(
    plants: Float32Array,
    archive: number,
    origin: () => Vec3,
    snowyArchive = archive,
  ): Steps<Standing> {
    const green: AtlasRecord[] = [];
    const white: AtlasRecord[] = [];
    const merger = new FlatMerger();
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS) {
      const isWhite = plants[at + 1]! > MOSTLY_WHITE_M;
      const records = isWhite ? white : green;
      const number = plants[at + 3]!;
      // The first use of a record paints it.
      if (!records[number]) yield;
      records[number] ??= this.#atlas.record(isWhite ? snowyArchive : archive, number);
      merger.expect(records[number]);
    }
    for (const tall of TALL_FIRST) {
      for (let at = 0, index = 0; at < plants.length; at += PLANT_NUMBERS, index++) {
        if (index % PLANTS_PER_STEP === 0) yield;
        const record = (plants[at + 1]! > MOSTLY_WHITE_M ? white : green)[plants[at + 3]!]!;
        const scale = plants[at + 4]!;
        if (isTall(record, scale) !== tall) continue;
        merger.add(record, scale, plants, at, PLANT_FLAGS, plants[at + 5]!, plants[at + 6]!);
      }
    }
    return yield* this.#createBatch(merger, origin);
  }

  *create(flats: readonly FlatPlacement[], origin: () => Vec3): Steps<Standing> {
    const records: AtlasRecord[] = [];
    for (const { archive, record } of flats) {
      records.push(this.#atlas.record(archive, record));
      // The first use of a record paints it.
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
    return yield* this.#createBatch(merger, origin);
  }

  *#createBatch(merger: FlatMerger, origin: () => Vec3): Steps<Standing> {
    const runs: FlatRun[] = [];
    for (const { page, writer, tall } of merger.runs()) {
      yield;
      runs.push(this.#createRun(page, writer, tall, origin()));
    }
    const batch = new FlatBatch(this, origin(), runs, merger.box);
    this.#batches.add(batch, batch.box);
    return batch;
  }

  #createRun(page: AtlasPage, writer: SpriteWriter, tall: number, at: Vec3): FlatRun {
    const { count } = writer;
    const bytes = writer.bytes.subarray(0, writer.used);
    let first = -1;
    let field = this.#fields.find((known) => {
      if (known.page !== page || !known.reaches(at)) return false;
      first = known.sprites.allocate(count);
      return first >= 0;
    });
    if (!field) {
      const room = Math.max(FIRST_CAPACITY, count);
      const sprites = new SharedBuffer(this.#gpu, 'ARRAY_BUFFER', SPRITE.bytes * 4, room, MAX_CAPACITY);
      field = new FlatField(page, at, this.#places.allocate(at), sprites);
      this.#fields.push(field);
      first = sprites.allocate(count);
    }
    const [x, y, z] = field.origin;
    moveSprites(bytes, at[0] - x, at[1] - y, at[2] - z);
    field.sprites.write(first, bytes);
    this.#setUpVertexArray(field);
    return { field, vertices: firstVertices(bytes), first, count, tall };
  }

  /** Points the vertex array to the buffer, which is a new one after it has grown. */
  #setUpVertexArray(field: FlatField): void {
    const { gl } = this.#gpu;
    const { buffer, capacity } = field.sprites;
    if (buffer === field.described) return;
    field.described = buffer;
    field.vao ??= gl.createVertexArray();
    this.#gpu.bindVertexArray(field.vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#program.indicesFor(capacity));
    describeVertices(gl, SPRITE);
    this.#places.attach(field.slot);
    this.#gpu.bindVertexArray(null);
  }

  remove(batch: FlatBatch): void {
    if (!this.#batches.delete(batch)) return;
    for (const { field, first, count } of batch.runs) {
      field.sprites.release(first, count);
      if (field.sprites.isEmpty) this.#clear(field);
    }
  }

  #clear(field: FlatField): void {
    field.sprites.delete();
    this.#gpu.gl.deleteVertexArray(field.vao);
    this.#places.release(field.slot);
    this.#fields.splice(this.#fields.indexOf(field), 1);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#batches.offsetOrigin(dx, dz);
    for (const { origin, slot } of this.#fields) {
      origin[0] += dx;
      origin[2] += dz;
      this.#places.move(slot, origin);
    }
  }

  /** Call after `drawContacts`, which finds the flats in view. */
  draw(): void {
    if (this.#batches.inSight.count === 0) return;
    this.#program.use('picture');
    this.#drawFields('inSight');
  }

  /** Draws contact shadows. Call before the flats, and after everything that they may stand on. */
  drawContacts(view: View): void {
    if (this.#batches.find(view)) this.#listInSight();
    const { inSight } = this.#batches;
    if (inSight.count === 0 || inSight.distanceAt(0) > CONTACT_METRES) return;
    this.#program.use('contact');
    this.#drawFields('contacts');
  }

  #listInSight(): void {
    const { inSight } = this.#batches;
    for (const field of this.#fields) {
      field.inSight.clear();
      field.contacts.clear();
    }
    for (let place = 0; place < inSight.count; place++) {
      const { runs } = inSight.at(place);
      const distance = inSight.distanceAt(place);
      for (let at = 0; at < runs.length; at++) {
        const run = runs[at]!;
        run.field.inSight.add(run.first * 6, seenFrom(distance, run) * 6);
        if (distance <= CONTACT_METRES) run.field.contacts.add(run.first * 6, run.count * 6);
      }
    }
  }

  #drawFields(name: 'inSight' | 'contacts' | 'shadows'): void {
    for (let at = 0; at < this.#fields.length; at++) {
      const field = this.#fields[at]!;
      const list = field[name];
      if (list.length === 0) continue;
      if (name !== 'contacts') this.#atlas.bind(field.page);
      this.#gpu.bindVertexArray(field.vao);
      this.#gpu.drawList(list);
    }
  }

  drawShadows({ matrix, middle, source }: ShadowLight): void {
    const { gl } = this.#gpu;
    const program = this.#program.use('shadow');
    gl.uniformMatrix4fv(program.uniformLocation('lightMatrix'), false, matrix);
    gl.uniform3f(program.uniformLocation('lightSource'), ...source);
    gl.uniform3f(program.uniformLocation('middle'), ...middle);
    for (const { shadows } of this.#fields) shadows.clear();
    for (const batch of this.#batches) {
      const [x, , z] = batch.origin;
      const b = batch.box;
      if (!batch.visible || x + b[0]! > middle[0] + SHADOW_REACH_M || x + b[3]! < middle[0] - SHADOW_REACH_M)
        continue;
      if (z + b[2]! > middle[2] + SHADOW_REACH_M || z + b[5]! < middle[2] - SHADOW_REACH_M) continue;
      for (const { field, first, count } of batch.runs) field.shadows.add(first * 6, count * 6);
    }
    this.#drawFields('shadows');
  }

  restore(): void {
    for (const field of this.#fields) {
      field.sprites.restore();
      field.vao = null;
      this.#setUpVertexArray(field);
    }
    for (const { runs } of this.#batches) {
      for (const { field, first, vertices } of runs) field.sprites.write(first, fourTimes(vertices));
    }
  }
}

function isTall({ worldHeight }: AtlasRecord, scale: number): boolean {
  return worldHeight * scale > TALL_METRES;
}

function seenFrom(distance: number, { count, tall }: FlatRun): number {
  if (distance < TALL_ONLY_FROM_M) return count;
  return distance < THINNED_FROM_M ? tall : Math.ceil(tall * THINNED_FRACTION);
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
