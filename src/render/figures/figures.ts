/** People, creatures and billboards that may change. Their vertices are written again in each frame. */

import { FIGURE_POSES, FIGURE_SIDES, type FigurePose } from '../../core/codes/textures';
import type { MutableVec3, Vec3 } from '../../core/units';
import { describeVertices } from '../gl/describeVertices';
import type { Gpu } from '../gl/gpu';
import type { Atlas, AtlasRecord, AtlasRect } from '../textures/atlas';
import type { BillboardBatch, Figure } from '../types';
import type { View } from '../view';
import { CONTACT_METRES, type SpriteProgram } from './spriteProgram';
import { leanByte, SPRITE, SPRITE_FLAGS, SpriteWriter } from './sprites';

const LEVEL = leanByte(0);
/** Frames between two visibility checks of a figure while the view rests. */
const CHECK_INTERVAL_FRAMES = 4;
/** Seconds that a figure keeps its animation frame: about 20 changes a second. */
const FRAME_SECONDS = 0.045;
const WHITE = [1, 1, 1] as const;
/** Poses that not every figure has, and what is shown instead. */
const FALLBACK_POSES: Partial<Record<FigurePose, FigurePose>> = { cast: 'strike', sit: 'stand' };

class StandingFigure implements Figure {
  readonly archive: number;
  readonly position: MutableVec3 = [0, 0, 0];
  yaw = 0;
  pose: FigurePose = 'stand';
  poseTime: number | null = null;
  scale = 1;
  opacity = 1;
  mirrored = false;
  onlyShade = false;
  readonly tint: MutableVec3 = [1, 1, 1];
  visible = true;
  inSight = true;
  /** The record that it shows, until one for a new side or pose is painted. */
  shown: AtlasRecord | null = null;
  /** The current frame of `shown`; null while there is none. */
  rect: AtlasRect | null = null;
  /** Number of the `FRAME_SECONDS` interval in which `rect` was chosen. */
  chosenAt = 0;
  /** 0 to 1. Shifts the animation, so that a crowd does not move in step. */
  readonly phase: number;
  /** Bounding box around its feet, for `#boxScale`. */
  readonly #box = new Float32Array(6);
  #boxScale = 0;
  readonly #figures: Figures;

  constructor(figures: Figures, archive: number, phase: number) {
    this.#figures = figures;
    this.archive = archive;
    this.phase = phase;
  }

  release(): void {
    this.#figures.removeFigure(this);
  }

  get box(): Float32Array {
    const { scale } = this;
    if (scale === this.#boxScale) return this.#box;
    this.#boxScale = scale;
    this.#box.set([-2 * scale, 0, -2 * scale, 2 * scale, 4 * scale, 2 * scale]);
    return this.#box;
  }
}

class Billboards implements BillboardBatch {
  readonly archive: number;
  readonly record: number;
  readonly size: number | { readonly w: number; readonly h: number };
  readonly positions: readonly MutableVec3[];
  frame = 0;
  visible = true;
  thins = false;
  floats = false;
  /** Null while all have the same size and frame. */
  own: { size: number; frame: number }[] | null = null;

  get each(): readonly { size: number; frame: number }[] {
    this.own ??= this.positions.map(() => ({ size: 1, frame: 0 }));
    return this.own;
  }

  readonly #figures: Figures;

  constructor(
    figures: Figures,
    archive: number,
    record: number,
    size: number | { readonly w: number; readonly h: number },
    positions: readonly Vec3[],
  ) {
    this.#figures = figures;
    this.archive = archive;
    this.record = record;
    this.size = size;
    this.positions = positions.map((position) => [...position]);
  }

  release(): void {
    this.#figures.removeBillboards(this);
  }
}

/** Number of the side, 0 to 7, that the eye sees of a figure. */
export function figureSide(yaw: number, towardsEye: number): number {
  const eighth = Math.round((towardsEye - yaw) / (Math.PI / 4));
  return ((eighth % FIGURE_SIDES) + FIGURE_SIDES) % FIGURE_SIDES;
}

interface Crowd {
  readonly writer: SpriteWriter;
  /** Some of them are so near that their contact shadows are drawn. */
  hasContacts: boolean;
  readonly vao: WebGLVertexArrayObject;
  readonly buffer: WebGLBuffer;
  capacity: number;
}

export class Figures {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #program: SpriteProgram;
  readonly #figures: StandingFigure[] = [];
  readonly #billboards = new Set<Billboards>();
  /** By the index of the atlas page. */
  #crowds: Crowd[] = [];
  #made = 0;
  #look = 0;
  #frame = 0;
  /** 1 for each figure that was outside the view at its last check, by index. */
  #isOutside = new Uint8Array(256);
  /** Width, height and opacity for the writer, reused to avoid garbage. */
  readonly #size = new Float32Array(3);

  constructor(gpu: Gpu, atlas: Atlas, program: SpriteProgram) {
    this.#gpu = gpu;
    this.#atlas = atlas;
    this.#program = program;
  }

  createFigure(archive: number): Figure {
    const figure = new StandingFigure(this, archive, (this.#made++ * 0.618) % 1);
    if (this.#figures.push(figure) > this.#isOutside.length)
      this.#isOutside = new Uint8Array(this.#isOutside.length * 2);
    return figure;
  }

  removeFigure(figure: StandingFigure): void {
    const at = this.#figures.indexOf(figure);
    if (at >= 0) this.#figures.splice(at, 1);
    this.#isOutside.fill(0);
  }

  /** Whether any figure uses this archive. */
  shows(archive: number): boolean {
    return this.#figures.some((figure) => figure.archive === archive);
  }

  createBillboards(
    archive: number,
    record: number,
    size: number | { readonly w: number; readonly h: number },
    positions: readonly Vec3[],
  ): BillboardBatch {
    const batch = new Billboards(this, archive, record, size, positions);
    this.#billboards.add(batch);
    return batch;
  }

  removeBillboards(batch: Billboards): void {
    this.#billboards.delete(batch);
  }

  offsetOrigin(dx: number, dz: number): void {
    const shift = (position: MutableVec3) => {
      position[0] += dx;
      position[2] += dz;
    };
    for (const { position } of this.#figures) shift(position);
    for (const { positions } of this.#billboards) positions.forEach(shift);
  }

  /** Chooses the animation frame of everything in view, and uploads the vertices. */
  prepare(view: View, seconds: number): void {
    this.#atlas.beginFrame();
    for (const crowd of this.#crowds) {
      crowd.writer.count = 0;
      crowd.hasContacts = false;
    }
    const hasTurned = view.version !== this.#look;
    this.#look = view.version;
    this.#frame++;
    for (let at = 0; at < this.#figures.length; at++) {
      // Figures outside the wide view cannot walk into sight within so few frames: skip them.
      const isLookedFor = hasTurned || (this.#frame + at) % CHECK_INTERVAL_FRAMES === 0;
      if (this.#isOutside[at] === 1 && !isLookedFor) continue;
      const figure = this.#figures[at]!;
      if (!figure.visible) continue;
      if (isLookedFor) {
        figure.inSight = view.wide.seesBox(figure.box, figure.position);
        this.#isOutside[at] = Number(!figure.inSight);
      }
      if (figure.inSight) this.#writeFigure(figure, view, seconds);
    }
    for (const batch of this.#billboards) if (batch.visible) this.#writeBillboards(batch, view);
    for (const crowd of this.#crowds) this.#send(crowd);
  }

  #writeFigure(figure: StandingFigure, view: View, seconds: number): void {
    // `phase` spreads a crowd over several frames.
    const moment = Math.floor(seconds / FRAME_SECONDS + figure.phase);
    if (!figure.rect || moment !== figure.chosenAt) this.#choose(figure, view, seconds);
    figure.chosenAt = moment;
    const { rect, shown, scale } = figure;
    if (!rect || !shown) return;
    this.#atlas.markUsed(rect);
    const flags =
      SPRITE_FLAGS.stands |
      (shown.glows ? SPRITE_FLAGS.glows : 0) |
      (figure.mirrored ? SPRITE_FLAGS.mirrored : 0) |
      (figure.onlyShade ? SPRITE_FLAGS.onlyShade : 0);
    const size = this.#size;
    size[0] = shown.worldWidth * scale;
    size[1] = shown.worldHeight * scale;
    size[2] = figure.opacity * view.opacityAt(figure.position, size[0], size[1]);
    const crowd = this.#crowd(rect.page.index);
    crowd.hasContacts = true;
    crowd.writer.add(figure.position, 0, size, rect, null, flags, LEVEL, LEVEL, figure.tint);
  }

  /** Chooses the side that the eye sees, and the frame of its pose. */
  #choose(figure: StandingFigure, view: View, seconds: number): void {
    const { position, poseTime } = figure;
    const towardsEye = Math.atan2(view.eye[0]! - position[0], view.eye[2]! - position[2]);
    const other = FALLBACK_POSES[figure.pose];
    const last = FIGURE_POSES[figure.pose].first + FIGURE_SIDES - 1;
    const lacksPose = other !== undefined && !this.#atlas.hasRecord(figure.archive, last);
    const pose = FIGURE_POSES[lacksPose ? other : figure.pose];
    const turned = figureSide(figure.yaw, towardsEye);
    const side = pose.first + (figure.mirrored ? (FIGURE_SIDES - turned) % FIGURE_SIDES : turned);
    const record = this.#atlas.recordInSteps(figure.archive, side, figure.shown);
    figure.rect = null;
    if (!record) return;
    figure.shown = record;
    const count = record.frames.length;
    const frame = Math.floor((poseTime ?? seconds + figure.phase * 7) * pose.perSecond);
    // A pose that the caller times plays once and stays at its last frame.
    const at = poseTime === null ? frame % count : Math.min(frame, count - 1);
    figure.rect = record.frames[at] ?? record.frames[0]!;
  }

  #writeBillboards(batch: Billboards, view: View): void {
    const record = this.#atlas.record(batch.archive, batch.record);
    const flags =
      (batch.floats ? 0 : SPRITE_FLAGS.stands) |
      (record.glows ? SPRITE_FLAGS.glows : 0) |
      (batch.thins ? SPRITE_FLAGS.thins : 0);
    const { positions, own, size } = batch;
    const { worldWidth, worldHeight } = record;
    const scale = typeof size === 'number' ? size / Math.max(worldWidth, worldHeight) : 1;
    const wide = typeof size === 'number' ? worldWidth * scale : size.w;
    const high = typeof size === 'number' ? worldHeight * scale : size.h;
    const shown = this.#size;
    shown[2] = 1;
    for (let at = 0; at < positions.length; at++) {
      const position = positions[at]!;
      const share = own ? own[at]!.size : 1;
      if (share === 0) continue;
      const w = wide * share;
      const h = high * share;
      shown[0] = w;
      shown[1] = h;
      if (!view.seesAround(position, w, 0, h)) continue;
      const frame = own ? own[at]!.frame : batch.frame;
      const rect = record.frames[frame % record.frames.length]!;
      const crowd = this.#crowd(rect.page.index);
      const [dx, dz] = [position[0] - view.eye[0]!, position[2] - view.eye[2]!];
      crowd.hasContacts ||= dx * dx + dz * dz <= CONTACT_METRES * CONTACT_METRES;
      crowd.writer.add(position, 0, shown, rect, null, flags, LEVEL, LEVEL, WHITE);
    }
  }

  #crowd(page: number): Crowd {
    while (this.#crowds.length <= page) {
      const { gl } = this.#gpu;
      const vao = gl.createVertexArray();
      const buffer = gl.createBuffer();
      this.#gpu.bindVertexArray(vao);
      gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
      gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#program.indicesFor(1));
      describeVertices(gl, SPRITE);
      this.#gpu.bindVertexArray(null);
      this.#crowds.push({ writer: new SpriteWriter(128), hasContacts: false, vao, buffer, capacity: 0 });
    }
    return this.#crowds[page]!;
  }

  #send(crowd: Crowd): void {
    const { writer } = crowd;
    if (writer.count === 0) return;
    const { gl } = this.#gpu;
    gl.bindBuffer(gl.ARRAY_BUFFER, crowd.buffer);
    if (crowd.capacity < writer.capacity) {
      crowd.capacity = writer.capacity;
      gl.bufferData(gl.ARRAY_BUFFER, writer.bytes, gl.DYNAMIC_DRAW);
      this.#gpu.bindVertexArray(crowd.vao);
      this.#program.indicesFor(writer.capacity);
      this.#gpu.bindVertexArray(null);
    } else {
      gl.bufferSubData(gl.ARRAY_BUFFER, 0, writer.bytes, 0, writer.used);
    }
  }

  draw(kind: 'picture' | 'contact'): void {
    for (let page = 0; page < this.#crowds.length; page++) {
      const crowd = this.#crowds[page]!;
      if (crowd.writer.count === 0 || (kind === 'contact' && !crowd.hasContacts)) continue;
      this.#program.use(kind);
      if (kind === 'picture') this.#atlas.bind(this.#atlas.pages[page]!);
      this.#gpu.bindVertexArray(crowd.vao);
      this.#gpu.drawIndexed32(crowd.writer.count * 6, 0);
    }
  }

  restore(): void {
    this.#crowds = [];
  }
}
