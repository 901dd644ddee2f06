/** Draws triangle meshes: static batches, and moving things such as doors, lifts and ships. */

import type { CpuMesh } from '../../assets/records';
import { runToEnd, type Steps } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import { describeVertices } from '../gl/describeVertices';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { GROUND_SHADOW_FRAGMENT } from '../gl/groundShadowGlsl';
import type { InstancePositions } from '../gl/instancePositions';
import { Program } from '../gl/program';
import type { ShadowLight } from '../lights/sunShadow';
import type { Decals } from '../passes/decals';
import type { Sheets } from '../textures/sheets';
import type { GpuMesh, GroundPlane, MeshExtras, PlacedMesh, Standing } from '../types';
import type { View } from '../view';
import {
  MODEL_GROUND_SHADOW_VERTEX,
  MODEL_SHADOW_VERTEX,
  MODEL_VERTEX,
  modelFragment,
  SHADOW_FRAGMENT,
} from './modelGlsl';
import { type BatchMesh, buildBatch, type IndexRange, MODEL_VERTICES, pairKeyRemap } from './staticBatch';
import { Statics } from './statics';

/**
 * Leaves a lone mesh in its own space when it is merged; the matrix given to `queue` places it
 * later.
 */
const IDENTITY = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] as const;
/**
 * The default place that static draws rely on. Code that changes the default for a moving mesh has
 * to put this back.
 */
const ORIGIN: Vec3 = [0, 0, 0];
const UNTINTED = [1, 1, 1, 1] as const;
const UNTURNED = new Float32Array([1, 0, 0, 0, 1, 0, 0, 0, 1]);

/**
 * A mesh on the GPU together with the batch it came from. The batch stays in memory because
 * `upload` needs it again when the GPU objects have to be recreated.
 */
class UploadedMesh implements GpuMesh {
  readonly name: string;
  readonly batch: BatchMesh;
  readonly triangles: number;
  /** Metres from its origin to its farthest vertex. */
  readonly reach: number;
  /**
   * Null after `release`, which makes `queue` refuse the mesh with a warning.
   */
  vao: WebGLVertexArrayObject | null = null;
  #buffers: WebGLBuffer[] = [];
  readonly #gpu: Gpu;
  readonly #meshes: Set<UploadedMesh>;

  /** Adds itself to `meshes` until it is released. */
  constructor(gpu: Gpu, meshes: Set<UploadedMesh>, name: string, batch: BatchMesh) {
    this.#gpu = gpu;
    this.#meshes = meshes;
    this.name = name;
    this.batch = batch;
    // The far ranges lie behind the full-detail indices, so the start of the first one tells how
    // many indices came before: 36 indices are 12 triangles.
    this.triangles = batch.far.solid.firstIndex / 3;
    const [west, low, south, east, high, north] = batch.box;
    // Takes the larger extent on each axis, which gives the farthest corner of the box. A box from
    // (-1, 0, -12) to (3, 4, 2) gives hypot(3, 4, 12) = 13.
    this.reach = Math.hypot(Math.max(-west!, east!), Math.max(-low!, high!), Math.max(-south!, north!));
    meshes.add(this);
    this.upload();
  }

  /**
   * Makes new GPU objects without deleting old ones, so apart from the constructor it is meant for
   * `restore`, when the old handles are void.
   */
  upload(): void {
    const gpu = this.#gpu;
    const { gl } = gpu;
    this.vao = gl.createVertexArray();
    gpu.bindVertexArray(this.vao);
    const vertices = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, vertices);
    gl.bufferData(gl.ARRAY_BUFFER, this.batch.vertices, gl.STATIC_DRAW);
    const indices = gl.createBuffer();
    // The vertex array records this binding, so it has to be bound already. It records the vertex
    // buffer only when `describeVertices` sets the attributes.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.batch.indices, gl.STATIC_DRAW);
    describeVertices(gl, MODEL_VERTICES);
    // Unbound so that a later index buffer binding does not end up in this mesh's vertex array.
    gpu.bindVertexArray(null);
    this.#buffers = [vertices, indices];
  }

  release(): void {
    // `delete` returns false when the mesh is no longer in the set, so a second release does
    // nothing.
    if (!this.#meshes.delete(this)) return;
    const { gl } = this.#gpu;
    gl.deleteVertexArray(this.vao);
    for (const buffer of this.#buffers) gl.deleteBuffer(buffer);
    this.vao = null;
  }
}

/** A queued draw of this frame. The objects are reused. */
interface QueuedDraw {
  mesh: UploadedMesh;
  /**
   * The upper 3×3 of the model matrix, column by column, including scale.
   */
  readonly turn: Float32Array;
  readonly offset: MutableVec3;
  /**
   * The fourth number is the opacity; its sign is negative for things that glow.
   */
  readonly tint: [number, number, number, number];
  ground: GroundPlane | null;
}

/**
 * Owns the programs and the queue of moving meshes, and passes static batches on to `Statics`. In
 * a frame, `queue` collects draws, the draw methods each walk the same queue, and `endFrame`
 * empties it. `drawOpaque` and `drawTranslucent` split the queue by opacity, so a mesh appears in
 * just one of them.
 */
export class Models {
  readonly #gpu: Gpu;
  readonly #sheets: Sheets;
  readonly #places: InstancePositions;
  readonly #statics: Statics;
  readonly #meshes = new Set<UploadedMesh>();
  readonly #queued: QueuedDraw[] = [];
  readonly #warned = new Set<string>();
  /**
   * Entries of `#queued` from this index on are left over from earlier frames and wait for reuse.
   */
  #queuedCount = 0;
  #translucentCount = 0;
  /** A mesh queued in this frame has textures with holes. */
  #hasHoles = false;
  /** For opaque textures, and for those with holes. */
  #programs!: readonly [solid: Program, holed: Program];
  #shadow!: Program;
  #groundShadow!: Program;
  /** For each program: whether its uniforms are still those of static models, without turn and tint. */
  readonly #isPlain = [false, false];

  constructor(gpu: Gpu, sheets: Sheets, places: InstancePositions) {
    this.#gpu = gpu;
    this.#places = places;
    this.#sheets = sheets;
    this.#statics = new Statics(gpu, sheets, places);
    this.#createPrograms();
  }

  #createPrograms(): void {
    const { gl } = this.#gpu;
    this.#programs = [
      new Program(gl, 'models', MODEL_VERTEX, modelFragment(false)),
      new Program(gl, 'holed models', MODEL_VERTEX, modelFragment(true)),
    ];
    // Uniforms of a newly linked program are zero, so turn and tint have to be set before static
    // models are drawn.
    this.#isPlain.fill(false);
    this.#shadow = new Program(gl, 'model shadows', MODEL_SHADOW_VERTEX, SHADOW_FRAGMENT);
    this.#groundShadow = new Program(
      gl,
      'ground shadows',
      MODEL_GROUND_SHADOW_VERTEX,
      GROUND_SHADOW_FRAGMENT,
    );
  }

  *createBatch(
    meshes: readonly PlacedMesh[],
    origin: () => Vec3,
    grounded: boolean,
    remap: ReadonlyMap<string, string>,
  ): Steps<Standing> {
    const mesh = yield* this.#merge(meshes, remap);
    // `origin` is called after the last merging step, so a shift of the origin during those steps
    // is taken into account. The callback merges the same input again in one go, which keeps
    // `meshes` and `remap` alive; they should not be changed afterwards.
    return this.#statics.add(mesh, () => runToEnd(this.#merge(meshes, remap)), origin(), grounded);
  }

  #merge(meshes: readonly PlacedMesh[], remap: ReadonlyMap<string, string>): Steps<BatchMesh> {
    return buildBatch(meshes, (key) => this.#sheets.place(key), pairKeyRemap(remap));
  }

  createMesh(mesh: CpuMesh, name: string, remap: ReadonlyMap<string, string>): GpuMesh {
    // Runs all merging steps at once, so the caller waits for the whole mesh.
    const batch = runToEnd(this.#merge([{ mesh, matrix: IDENTITY }], remap));
    return new UploadedMesh(this.#gpu, this.#meshes, name, batch);
  }

  offsetOrigin(dx: number, dz: number): void {
    // Queued meshes need no shift, since their place comes from the matrix of each `queue` call.
    this.#statics.offsetOrigin(dx, dz);
  }

  /**
   * Queues a draw. If something is missing, warns once with the model's name, so that a mistake of the caller does
   * not stop the frame.
   */
  queue(mesh: GpuMesh | null, matrix: ArrayLike<number> | null, extras: MeshExtras | null): void {
    const reason = missing(mesh, matrix);
    // `missing` covers these cases already; the further checks narrow the types for the code
    // below.
    if (reason || !(mesh instanceof UploadedMesh) || !matrix) {
      // One warning for each pair of reason and name. Draws without a mesh share the name "?".
      const key = `${reason}:${mesh?.name ?? '?'}`;
      if (this.#warned.has(key)) return;
      this.#warned.add(key);
      console.warn(
        `[renderer] drawMesh skipped a draw with ${reason}; the scene lacks this model`,
        mesh,
        extras,
      );
      return;
    }
    const index = this.#queuedCount++;
    if (index === this.#queued.length) {
      this.#queued.push({
        mesh,
        turn: new Float32Array(9),
        offset: [0, 0, 0],
        tint: [1, 1, 1, 1],
        ground: null,
      });
    }
    const move = this.#queued[index]!;
    move.mesh = mesh;
    move.ground = extras?.ground ?? null;
    if (mesh.batch.far.holed.count > 0) this.#hasHoles = true;
    for (let axis = 0; axis < 3; axis++) {
      // Copies the 4×4 matrix without its fourth row: column 1, axis 2 goes from index 6 to index
      // 5. As the numbers are copied, the caller may reuse its matrix at once.
      for (let column = 0; column < 3; column++) move.turn[column * 3 + axis] = matrix[column * 4 + axis]!;
      move.offset[axis] = matrix[12 + axis]!;
      move.tint[axis] = extras?.tint?.[axis] ?? 1;
    }
    const solid = 1 - (extras?.transparency ?? 0);
    // A glowing mesh with transparency 0.25 gets -0.75: the shader reads the sign as "ignore the
    // light" and the absolute value as opacity.
    move.tint[3] = extras?.glows ? -solid : solid;
    if (solid < 1) this.#translucentCount++;
  }

  /** `height` is the frame's height in pixels. */
  drawOpaque(view: View, height: number): void {
    this.#gpu.setDrawState(DRAW_STATES.solid);
    this.#statics.find(view, height);
    for (const holes of [0, 1] as const) {
      if (holes === 1 && !this.#hasHoles && !this.#statics.hasHoles) continue;
      const program = this.#programs[holes];
      program.use();
      // Queued draws leave their own turn and tint in the program, so these are reset before
      // static models, but only if something changed them.
      if (!this.#isPlain[holes]) {
        program.setUniform('turn', UNTURNED);
        program.setUniform('tint', UNTINTED);
        this.#isPlain[holes] = true;
      }
      this.#statics.draw(holes);
      // Comes after the static models because it overwrites the uniforms they need.
      this.#drawQueued(view, program, false);
    }
  }

  /** Call after everything opaque. */
  drawTranslucent(view: View): void {
    if (this.#translucentCount > 0) {
      this.#gpu.setDrawState(DRAW_STATES.clear);
      for (const program of this.#programs) {
        program.use();
        this.#drawQueued(view, program, true);
      }
    }
  }

  endFrame(): void {
    this.#queuedCount = 0;
    this.#translucentCount = 0;
    this.#hasHoles = false;
  }

  #drawQueued(view: View, program: Program, translucent: boolean): void {
    for (let index = 0; index < this.#queuedCount; index++) {
      const { mesh, turn, offset, tint } = this.#queued[index]!;
      // `<` binds before `!==`: an opacity of -0.75 counts as translucent and is skipped in the
      // opaque pass. An empty range means that the mesh has no triangles for this program.
      if (Math.abs(tint[3]) < 1 !== translucent || this.#farRange(mesh, program).count === 0) continue;
      // A mesh with reach 13 drawn at double size needs 26, or it would vanish while its edge is
      // still in view.
      const reach = mesh.reach * stretchOf(turn);
      if (!view.seesAround(offset, reach, reach, reach)) continue;
      program.setUniform('turn', turn);
      this.#places.setDefault(offset);
      program.setUniform('tint', tint);
      this.#drawRuns(mesh, program);
    }
    // With an empty queue, neither the uniforms nor the default place were touched, so static
    // models can go on using them.
    if (this.#queuedCount === 0) return;
    this.#places.setDefault(ORIGIN);
    this.#isPlain[program === this.#programs[1] ? 1 : 0] = false;
  }

  /** Draws the mesh's runs for this program. */
  #drawRuns(mesh: UploadedMesh, program: Program): void {
    const holed = program === this.#programs[1];
    this.#gpu.bindVertexArray(mesh.vao);
    const { runs } = mesh.batch;
    for (let at = 0; at < runs.length; at++) {
      const run = runs[at]!;
      // Each program draws its own kind of run, and each run binds its sheet first, since a draw
      // call samples a single sheet.
      if (run.holes !== holed) continue;
      this.#sheets.bind(run.sheet);
      this.#gpu.drawIndexed32(run.count, run.firstIndex);
    }
  }

  #farRange({ batch: { far } }: UploadedMesh, program: Program): IndexRange {
    return program === this.#programs[1] ? far.holed : far.solid;
  }

  lightGround(decals: Decals, eye: ArrayLike<number>, lit: number): void {
    this.#statics.lightGround(decals, eye, lit);
  }

  drawShadows({ matrix, middle }: ShadowLight): void {
    const { gl } = this.#gpu;
    const program = this.#shadow;
    program.use();
    gl.uniformMatrix4fv(program.uniformLocation('lightMatrix'), false, matrix);
    // The shader subtracts this centre from each place before it applies the matrix, so the matrix
    // has to be relative to the same point.
    gl.uniform3f(program.uniformLocation('middle'), ...middle);
    // Queued meshes are not drawn here; theirs are the shadows of `drawGroundShadows`.
    this.#statics.drawShadows(middle);
  }

  /** Shadows of queued meshes that stand on the ground. */
  drawGroundShadows(): void {
    if (this.#queuedCount === 0) return;
    const program = this.#groundShadow;
    for (let index = 0; index < this.#queuedCount; index++) {
      const { mesh, turn, offset, ground } = this.#queued[index]!;
      if (!ground) continue;
      this.#gpu.setDrawState(DRAW_STATES.shadow);
      program.use();
      program.setUniform('turn', turn);
      program.setUniform('ground', ground.point);
      program.setUniform('slope', ground.slope);
      this.#places.setDefault(offset);
      this.#gpu.bindVertexArray(mesh.vao);
      // A shadow needs no textures, so the solid far range goes out in one call instead of one for
      // each sheet.
      const { count, firstIndex } = mesh.batch.far.solid;
      this.#gpu.drawIndexed32(count, firstIndex);
    }
    this.#places.setDefault(ORIGIN);
  }

  restore(): void {
    this.#createPrograms();
    this.#statics.restore();
    // Released meshes have left the set, so they are not uploaded again.
    for (const mesh of this.#meshes) mesh.upload();
  }
}

/** The largest scale along any axis: some meshes, such as sails, are drawn larger than they are. */
function stretchOf(turn: Float32Array): number {
  let longest = 0;
  // Each three numbers are a column, the image of one axis. Squared lengths are compared, so one
  // root at the end is enough: columns of length 1, 2 and 1 give 2.
  for (let at = 0; at < 9; at += 3) {
    const x = turn[at]!;
    const y = turn[at + 1]!;
    const z = turn[at + 2]!;
    longest = Math.max(longest, x * x + y * y + z * z);
  }
  return Math.sqrt(longest);
}

function missing(mesh: GpuMesh | null, matrix: ArrayLike<number> | null): string {
  if (!mesh) return 'no mesh';
  // Tested before the batch is read, because other kinds of `GpuMesh` have none that is known
  // here.
  if (!(mesh instanceof UploadedMesh) || !mesh.vao) return 'no vao';
  if (mesh.batch.runs.length === 0) return 'no subMeshes';
  if (!matrix) return 'no matrix';
  return '';
}
