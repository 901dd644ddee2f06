/** The scene of the body viewer: one body that can be turned, or the heads of several. */

import type { BodyStock, Clip, SkinMesh } from '../../assets/tarnwick/body';
import { MATRIX, poseAt, restPose, standBones } from '../../assets/tarnwick/tarnSkin';
import { clamp } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import { airOf } from '../../land/weather/weather';
import type { Renderer } from '../../render/renderer';
import type { Body, Camera, Environment } from '../../render/types';
import { plainRoom } from './plainRoom';

/**
 * Passed to plainRoom one at a time. changeBackground steps through them in this order, and the
 * first is the one at start.
 */
const BACKGROUNDS: readonly Vec3[] = [
  [0.09, 0.12, 0.15],
  [0.6, 0.56, 0.48],
  [0.01, 0.01, 0.015],
  [0.1, 0.2, 0.06],
];
/**
 * Radians per second: a full turn takes about nine seconds.
 */
const SPIN = 0.7;
const [MIN_DISTANCE, MAX_DISTANCE, START_DISTANCE] = [0.5, 9, 3.4];
export const FACES = 10;
const COLUMNS = 5;
/** Distance between heads in the grid, in metres. */
const HEAD_SPACING = 0.42;
/** Line width of the wireframe, in metres. */
const WIRE_WIDTH = 0.0016;

export class TarnStage {
  clip: Clip | null = null;
  /** Position in the animation clip, in seconds. */
  seconds = 0;
  speed = 1;
  isPlaying = true;
  spins = false;
  isWire = false;
  isTwoSided = false;
  /**
   * zoom keeps this within its limits, but a direct assignment is not clamped until the next zoom.
   */
  away = START_DISTANCE;
  yaw = 0;
  /** Camera height in metres. */
  height = 1;
  #background = 0;
  #shown: readonly Body[] = [];
  /**
   * Number of the latest show call. A call that finds another number here after its wait has been
   * overtaken.
   */
  #asked = 0;
  readonly camera: Camera = {
    position: [0, 1, -START_DISTANCE],
    yaw: 0,
    pitch: 0,
    roll: 0,
    fieldOfView: 0.62,
  };
  readonly #environment: Environment = {
    minutes: 720,
    seconds: 0,
    season: 'summer',
    air: airOf('sunny'),
    surroundings: plainRoom(BACKGROUNDS[0]!),
    submerged: false,
  };

  constructor(
    private readonly renderer: Renderer,
    private readonly stock: BodyStock,
  ) {}

  /**
   * Shows one whole body, or the heads of several. Returns the number of triangles. If called again before the meshes
   * are loaded, only the last call shows its own.
   */
  async show(loading: Promise<readonly SkinMesh[]>): Promise<number> {
    const asked = ++this.#asked;
    const { renderer, stock } = this;
    const meshes = await loading;
    // Counted before back sides or wireframe are made, so neither of them changes the number.
    const triangles = meshes.reduce((all, mesh) => all + mesh.triangles.length / 3, 0);
    if (asked !== this.#asked) return triangles;
    // The old bodies go only once the new meshes are there, so the picture stays during loading
    // and after a failed load.
    for (const body of this.#shown) {
      body.release();
      body.mesh.release();
    }
    this.#shown = meshes.map((mesh, place) => {
      // Back sides come first, so that the wireframe gets frames for them too.
      const sided = this.isTwoSided ? withBackSides(mesh) : mesh;
      const uploaded = renderer.createBodyMesh(this.isWire ? wireOf(sided) : sided);
      const body = renderer.createBody(uploaded, stock.skeleton.bones.length);
      if (meshes.length === 1) return body;
      // Centres five columns on x = 0: places 0 to 4 give -0.84, -0.42, 0, 0.42 and 0.84.
      body.position[0] = ((place % COLUMNS) - (COLUMNS - 1) / 2) * HEAD_SPACING;
      body.position[1] = (place < COLUMNS ? 0.5 : -0.5) * HEAD_SPACING - 0.64;
      return body;
    });
    return triangles;
  }

  changeBackground(): void {
    this.#background = (this.#background + 1) % BACKGROUNDS.length;
    this.#environment.surroundings = plainRoom(BACKGROUNDS[this.#background]!);
  }

  reset(): void {
    this.away = START_DISTANCE;
    this.height = 1;
    this.yaw = 0;
  }

  zoom(by: number): void {
    // Each whole step doubles or halves the distance: by = 1 turns 3.4 into 6.8, by = -1 into 1.7.
    this.away = clamp(this.away * 2 ** by, MIN_DISTANCE, MAX_DISTANCE);
  }

  draw(seconds: number): void {
    const { camera, clip, stock } = this;
    if (this.spins) this.yaw += SPIN * seconds;
    if (this.isPlaying) this.seconds += seconds * this.speed;
    // Starts from the rest pose in each frame, and the clip then writes over it. Without a clip
    // the body stays at rest.
    const pose = restPose(stock.skeleton);
    if (clip) poseAt(stock.skeleton, clip, this.seconds, pose);
    for (const body of this.#shown) {
      body.yaw = this.yaw + Math.PI;
      standBones(stock.skeleton, pose, body.matrices);
      // Must follow standBones, which would otherwise write the hidden bones back.
      if (this.#shown.length > 1) this.#hideBody(body.matrices);
    }
    camera.position[1] = this.height;
    camera.position[2] = -this.away;
    this.#environment.seconds += seconds;
    this.renderer.beginFrame(camera, this.#environment, seconds);
    this.renderer.endFrame();
  }

  /** Collapses everything except the head into a point inside the neck. */
  #hideBody(matrices: Float32Array): void {
    const { bones } = this.stock.skeleton;
    const neck = bones.findIndex(({ name }) => name === 'neck');
    const at = neck * MATRIX;
    // The height to which the neck matrix carries the model point (0, 1.5, 0): the shift in entry
    // 7 plus 1.5 times entry 5.
    const height = matrices[at + 7]! + 1.5 * matrices[at + 5]!;
    for (let bone = 0; bone < bones.length; bone++) {
      if (bone === neck || bones[bone]!.name === 'head') continue;
      // A matrix of zeros moves all vertices of the bone to one point, so its triangles have no
      // area. Entry 7 then lifts that point into the neck.
      matrices.fill(0, bone * MATRIX, bone * MATRIX + MATRIX);
      matrices[bone * MATRIX + 7] = height;
    }
  }
}

/** Open surfaces are visible from both sides. */
function withBackSides(mesh: SkinMesh): SkinMesh {
  const triangles = new Uint16Array(mesh.triangles.length * 2);
  triangles.set(mesh.triangles);
  // Reversing the whole list also reverses the winding of each triangle: 0 1 2 3 4 5 is followed
  // by 5 4 3 2 1 0. The vertices are shared, not copied.
  triangles.set(mesh.triangles.toReversed(), mesh.triangles.length);
  return { ...mesh, triangles };
}

/** Turns each triangle into a thin frame along its edges. */
export function wireOf(mesh: SkinMesh): SkinMesh {
  const { positions, triangles } = mesh;
  const corners: number[] = [];
  const places: number[] = [];
  const faces: number[] = [];
  const point = (corner: number) => positions.subarray(corner * 3, corner * 3 + 3);
  // Each triangle adds six vertices, and their numbers must fit into 16 bits. The loop ends at
  // 65,520 vertices, so triangles after the first 10,920 are left out.
  for (let at = 0; at < triangles.length && corners.length < 0xfff0; at += 3) {
    const three = triangles.subarray(at, at + 3);
    const first = corners.length;
    const middle = [0, 1, 2].map((axis) => three.reduce((sum, corner) => sum + point(corner)[axis]! / 3, 0));
    for (const corner of three) {
      const outer = point(corner);
      const far = Math.hypot(...middle.map((part, axis) => part - outer[axis]!));
      // The part of the way from corner to middle at which the inner corner lies: 0.1 if the
      // middle is 0.032 m away. The limit of 0.9 leaves a hole in tiny triangles, and 1e-6
      // prevents a division by zero.
      const share = Math.min(0.9, (WIRE_WIDTH * 2) / Math.max(far, 1e-6));
      // Listed twice, for the outer and the inner vertex: both take their normal, look and bones
      // from the same old corner.
      corners.push(corner, corner);
      places.push(...outer, ...middle.map((part, axis) => outer[axis]! + (part - outer[axis]!) * share));
    }
    for (let side = 0; side < 3; side++) {
      // Outer vertices have even offsets, each followed by its inner one. The third side wraps
      // round, from offset 4 to 0.
      const [a, b] = [first + side * 2, first + ((side + 1) % 3) * 2];
      // Two triangles fill the strip between the outer and the inner edge, wound like the original
      // triangle.
      faces.push(a, b, a + 1, a + 1, b, b + 1);
    }
  }
  const pick = <Values extends Float32Array | Uint8Array>(values: Values, size: number): number[] =>
    corners.flatMap((corner) => [...values.subarray(corner * size, corner * size + size)]);
  return {
    positions: Float32Array.from(places),
    normals: Float32Array.from(pick(mesh.normals, 3)),
    looks: Uint8Array.from(pick(mesh.looks, 4)),
    bones: Uint8Array.from(pick(mesh.bones, 4)),
    shares: Uint8Array.from(pick(mesh.shares, 4)),
    triangles: Uint16Array.from(faces),
  };
}
