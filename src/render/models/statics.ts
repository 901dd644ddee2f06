/**
 * Static models: blocks of a town, rooms and other things that never move. They share buffers by quarter of the town
 * (on open ground, by height), so that all in view are one draw for each sheet of textures.
 */

import type { MutableVec3, Vec3 } from '../../core/units';
import { CullableObject, CullingSet } from '../cullingSet';
import { describeVertices } from '../gl/describeVertices';
import { DrawList } from '../gl/drawList';
import type { Gpu } from '../gl/gpu';
import type { InstancePositions } from '../gl/instancePositions';
import { SharedBuffer } from '../gl/sharedBuffer';
import { SHADOW_REACH_M } from '../lights/sunShadow';
import type { Decals } from '../passes/decals';
import type { Sheet, Sheets } from '../textures/sheets';
import type { Standing } from '../types';
import { BOX_NUMBERS, type Frustum, type View } from '../view';
import { type BatchMesh, type CellRange, MODEL_VERTICES, PANE_NUMBERS } from './staticBatch';

/** Metres that one pixel shows at the distance from which small textures and simplified meshes are used. */
const FAR_PIXEL_M = 0.25;
/** Metres from a quarter's origin: farther away, single-precision vertices no longer meet. */
const QUARTER_RADIUS_M = 3000;
/** Vertices and indices that a new quarter has room for. */
const [FIRST_VERTICES, FIRST_INDICES] = [4096, 16_384];
const FLOATS = MODEL_VERTICES.bytes / 4;
/** Windows light the ground up to this distance from the eye, if they are no higher than this. */
const [SHINE_REACH_M, SHINE_HEIGHT_M] = [55, 3.4];

interface SheetList {
  readonly sheet: Sheet;
  readonly list: DrawList;
}

class Quarter {
  readonly origin: MutableVec3;
  /** On open ground. The foot of its walls is darker. */
  readonly grounded: boolean;
  /** Slot of its origin in `InstancePositions`. */
  readonly slot: number;
  readonly corners: SharedBuffer;
  readonly indices: SharedBuffer;
  /** Draws for what is in view, near and far: opaque textures, then those with holes. */
  readonly near: readonly [solid: SheetList[], holed: SheetList[]] = [[], []];
  readonly far: readonly [solid: DrawList, holed: DrawList] = [new DrawList(), new DrawList()];
  readonly shadows = new DrawList();
  vao: WebGLVertexArrayObject | null = null;

  constructor(gpu: Gpu, origin: Vec3, grounded: boolean, slot: number, { vertices, indices }: BatchMesh) {
    this.origin = [...origin];
    this.grounded = grounded;
    this.slot = slot;
    const corners = vertices.byteLength / MODEL_VERTICES.bytes;
    this.corners = new SharedBuffer(
      gpu,
      'ARRAY_BUFFER',
      MODEL_VERTICES.bytes,
      Math.max(FIRST_VERTICES, corners),
    );
    this.indices = new SharedBuffer(gpu, 'ELEMENT_ARRAY_BUFFER', 4, Math.max(FIRST_INDICES, indices.length));
  }

  holds([x, y, z]: Vec3, grounded: boolean): boolean {
    if (grounded !== this.grounded || (grounded && Math.abs(y - this.origin[1]) > 0.001)) return false;
    return Math.max(Math.abs(x - this.origin[0]), Math.abs(z - this.origin[2])) < QUARTER_RADIUS_M;
  }

  clear(): void {
    for (const lists of this.near) for (let at = 0; at < lists.length; at++) lists[at]!.list.clear();
    for (const list of this.far) list.clear();
  }

  listOf(sheet: Sheet, holes: boolean): DrawList {
    const lists = this.near[holes ? 1 : 0];
    for (let at = 0; at < lists.length; at++) if (lists[at]!.sheet === sheet) return lists[at]!.list;
    const list = new DrawList();
    lists.push({ sheet, list });
    return list;
  }
}

/** A merged mesh without the data that the GPU has. */
type SentMesh = Omit<BatchMesh, 'vertices' | 'indices'>;

class StaticBatch extends CullableObject {
  /** Boxes count from the batch's own origin. */
  mesh: SentMesh;
  readonly vertexCount: number;
  readonly indexCount: number;
  /** Merges the mesh again, after the context was lost. */
  readonly merge: () => BatchMesh;
  readonly quarter: Quarter;
  readonly firstCorner: number;
  readonly firstIndex: number;
  /** The sheet of all its textures, or null if it uses several. */
  onlySheet: Sheet | null = null;
  /** All its textures are also in the texture for far models. */
  hasFarPictures = false;
  hasHoles = false;
  /** Cells in view, one bit each. */
  cellsInSight = 0;
  readonly #statics: Statics;

  constructor(statics: Statics, origin: Vec3, mesh: BatchMesh, merge: () => BatchMesh, quarter: Quarter) {
    super(origin);
    this.#statics = statics;
    this.mesh = mesh;
    this.merge = merge;
    this.vertexCount = mesh.vertices.byteLength / MODEL_VERTICES.bytes;
    this.indexCount = mesh.indices.length;
    this.quarter = quarter;
    this.firstCorner = quarter.corners.allocate(this.vertexCount);
    this.firstIndex = quarter.indices.allocate(this.indexCount);
  }

  release(): void {
    this.#statics.remove(this);
  }
}

export class Statics {
  /** Something in view has textures with holes. Most streets have none. */
  hasHoles = false;
  readonly #gpu: Gpu;
  readonly #sheets: Sheets;
  readonly #places: InstancePositions;
  readonly #batches = new CullingSet<StaticBatch>(false);
  readonly #quarters: Quarter[] = [];

  constructor(gpu: Gpu, sheets: Sheets, places: InstancePositions) {
    this.#gpu = gpu;
    this.#sheets = sheets;
    this.#places = places;
  }

  /** `merge` returns the same mesh again. */
  add(mesh: BatchMesh, merge: () => BatchMesh, at: Vec3, grounded: boolean): Standing {
    let quarter = this.#quarters.find((known) => known.holds(at, grounded));
    if (!quarter) {
      const slot = this.#places.allocate(at, [Number(grounded), 0, 0]);
      quarter = new Quarter(this.#gpu, at, grounded, slot, mesh);
      this.#quarters.push(quarter);
    }
    const batch = new StaticBatch(this, at, mesh, merge, quarter);
    this.#send(batch, mesh);
    this.#setUpVertexArray(quarter);
    this.#batches.add(batch, mesh.box);
    return batch;
  }

  #send(batch: StaticBatch, { vertices, indices, ...mesh }: BatchMesh): void {
    const { quarter, origin, firstCorner, firstIndex } = batch;
    const [x, y, z] = quarter.origin;
    moveMesh(vertices, indices, origin[0] - x, origin[1] - y, origin[2] - z, firstCorner);
    quarter.corners.write(firstCorner, new Uint8Array(vertices));
    quarter.indices.write(firstIndex, indices);
    batch.mesh = mesh;
    const sheets = new Set(mesh.runs.map(({ sheet }) => sheet));
    batch.onlySheet = sheets.size === 1 ? mesh.runs[0]!.sheet : null;
    batch.hasFarPictures = mesh.runs.every(({ sheet }) => this.#sheets.hasFarCopy(sheet));
    batch.hasHoles = mesh.runs.some(({ holes }) => holes);
  }

  /** Points the vertex array to the buffers. Call after each `add`: buffers that have grown are new ones. */
  #setUpVertexArray(quarter: Quarter): void {
    const { gl } = this.#gpu;
    quarter.vao ??= gl.createVertexArray();
    this.#gpu.bindVertexArray(quarter.vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, quarter.corners.buffer);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, quarter.indices.buffer);
    describeVertices(gl, MODEL_VERTICES);
    this.#places.attach(quarter.slot);
    this.#gpu.bindVertexArray(null);
  }

  remove(batch: StaticBatch): void {
    if (!this.#batches.delete(batch)) return;
    const { quarter, firstCorner, vertexCount, firstIndex, indexCount } = batch;
    quarter.corners.release(firstCorner, vertexCount);
    quarter.indices.release(firstIndex, indexCount);
    if (quarter.corners.isEmpty) this.#clear(quarter);
  }

  #clear(quarter: Quarter): void {
    const at = this.#quarters.indexOf(quarter);
    if (at < 0) return;
    this.#quarters.splice(at, 1);
    quarter.corners.delete();
    quarter.indices.delete();
    this.#gpu.gl.deleteVertexArray(quarter.vao);
    this.#places.release(quarter.slot);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#batches.offsetOrigin(dx, dz);
    for (const { origin, slot } of this.#quarters) {
      origin[0] += dx;
      origin[2] += dz;
      this.#places.move(slot, origin);
    }
  }

  /**
   * Lists what is in view, nearest first, so that the depth test skips what is hidden. `height` is the frame's height
   * in pixels.
   */
  find(view: View, height: number): void {
    if (!this.#batches.find(view)) return;
    const { inSight } = this.#batches;
    for (const quarter of this.#quarters) quarter.clear();
    this.hasHoles = false;
    const farFrom = (FAR_PIXEL_M * height) / (2 * view.tanY);
    for (let place = 0; place < inSight.count; place++) {
      const batch = inSight.at(place);
      batch.cellsInSight = cellsSeen(batch, view.wide);
      if (batch.hasHoles) this.hasHoles = true;
      if (inSight.distanceAt(place) > farFrom && batch.hasFarPictures) addFar(batch);
      else addNear(batch);
    }
  }

  /** Draws what `find` has listed: opaque textures (0), or those with holes (1). */
  draw(holes: 0 | 1): void {
    let isFar = false;
    for (let at = 0; at < this.#quarters.length; at++) {
      const { vao, near, far } = this.#quarters[at]!;
      const lists = near[holes];
      for (let index = 0; index < lists.length; index++) {
        const { sheet, list } = lists[index]!;
        if (list.length === 0) continue;
        this.#gpu.bindVertexArray(vao);
        this.#sheets.bind(sheet);
        this.#gpu.drawList(list);
      }
      if (far[holes].length > 0) isFar = true;
    }
    if (!isFar) return;
    // Far models: one draw for all sheets, without small details.
    this.#sheets.bindFar();
    for (let at = 0; at < this.#quarters.length; at++) {
      const { vao, far } = this.#quarters[at]!;
      if (far[holes].length === 0) continue;
      this.#gpu.bindVertexArray(vao);
      this.#gpu.drawList(far[holes]);
    }
  }

  /** Adds the light of windows on the ground before them. `lit` is the fraction of windows that are lit. */
  lightGround(decals: Decals, eye: ArrayLike<number>, lit: number): void {
    const { inSight } = this.#batches;
    for (let place = 0; place < inSight.count; place++) {
      const { mesh, origin, quarter } = inSight.at(place);
      if (!quarter.grounded || inSight.distanceAt(place) > SHINE_REACH_M) continue;
      const { panes } = mesh;
      for (let at = 0; at < panes.length; at += PANE_NUMBERS) {
        if (panes[at + 5]! >= lit || panes[at + 1]! > SHINE_HEIGHT_M) continue;
        const x = origin[0] + panes[at]!;
        const z = origin[2] + panes[at + 2]!;
        const away = Math.max(Math.abs(x - eye[0]!), Math.abs(z - eye[2]!));
        if (away < SHINE_REACH_M) decals.addLight(x, origin[1], z, panes[at + 3]!, panes[at + 4]!);
      }
    }
  }

  /** Draws everything that may throw a shadow near a point. */
  drawShadows(middle: Vec3): void {
    for (const { origin, mesh, visible, quarter, firstIndex } of this.#batches) {
      const [x, , z] = origin;
      const b = mesh.box;
      if (!visible || x + b[0]! > middle[0] + SHADOW_REACH_M || x + b[3]! < middle[0] - SHADOW_REACH_M)
        continue;
      if (z + b[2]! > middle[2] + SHADOW_REACH_M || z + b[5]! < middle[2] - SHADOW_REACH_M) continue;
      quarter.shadows.add(firstIndex, mesh.far.solid.firstIndex);
    }
    for (const { vao, shadows } of this.#quarters) {
      if (shadows.length === 0) continue;
      this.#gpu.bindVertexArray(vao);
      this.#gpu.drawList(shadows);
      shadows.clear();
    }
  }

  restore(): void {
    for (const quarter of this.#quarters) {
      quarter.corners.restore();
      quarter.indices.restore();
      quarter.vao = null;
      this.#setUpVertexArray(quarter);
    }
    for (const batch of this.#batches) this.#send(batch, batch.merge());
  }
}

function cellsSeen({ mesh: { cells }, origin }: StaticBatch, view: Frustum): number {
  let seen = 0;
  const end = cells.length / BOX_NUMBERS;
  for (
    let cell = view.nextInSight(cells, 0, end, origin);
    cell < end;
    cell = view.nextInSight(cells, cell + 1, end, origin)
  ) {
    seen |= 1 << cell;
  }
  return seen;
}

function addFar(batch: StaticBatch): void {
  const { quarter, onlySheet } = batch;
  const { solid, holed } = batch.mesh.far;
  // With a single sheet, near and far models are one draw.
  addCells(onlySheet ? quarter.listOf(onlySheet, false) : quarter.far[0], batch, solid);
  addCells(onlySheet ? quarter.listOf(onlySheet, true) : quarter.far[1], batch, holed);
}

function addNear(batch: StaticBatch): void {
  const { runs } = batch.mesh;
  for (let at = 0; at < runs.length; at++) {
    const run = runs[at]!;
    addCells(batch.quarter.listOf(run.sheet, run.holes), batch, run);
  }
}

function addCells(list: DrawList, { firstIndex, cellsInSight }: StaticBatch, range: CellRange): void {
  const { cells } = range;
  const first = firstIndex + range.firstIndex;
  for (let cell = 0; cell < cells.length - 1; cell++) {
    if (cellsInSight & (1 << cell)) list.add(first + cells[cell]!, cells[cell + 1]! - cells[cell]!);
  }
}

/** Moves the vertices to the quarter's origin, and the indices to their place in its buffer. */
function moveMesh(
  vertices: ArrayBuffer,
  indices: Uint32Array,
  dx: number,
  dy: number,
  dz: number,
  firstCorner: number,
): void {
  const floats = new Float32Array(vertices);
  for (let at = 0; at < floats.length; at += FLOATS) {
    floats[at]! += dx;
    floats[at + 1]! += dy;
    floats[at + 2]! += dz;
  }
  for (let at = 0; at < indices.length; at++) indices[at]! += firstCorner;
}
