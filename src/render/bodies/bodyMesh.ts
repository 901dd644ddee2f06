/** A body's mesh on the GPU, and the rows of the bodies that use it in this frame. */

import type { SkinMesh } from '../../assets/tarnwick/body';
import { vertexLayout } from '../../core/vertexLayout';
import { describeVertices } from '../gl/describeVertices';
import type { Gpu } from '../gl/gpu';
import type { BodyMesh } from '../types';

export const BODY_VERTICES = vertexLayout({
  rest: 'float32x3',
  normal: 'snorm8x4',
  look: 'uint8x4', // ramp + 16 * grain, shade * 16, how much light counts, how much it shines
  carriers: 'uint8x4', // bones
  shares: 'unorm8x4', // weight of each bone
});
const { normal: NORMAL, look: LOOK, carriers: BONES, shares: SHARES } = BODY_VERTICES.at;

export class UploadedBody implements BodyMesh {
  readonly triangles: number;
  /** Rows in this frame's bones texture: bodies near the eye, far bodies, and bodies that throw a shadow. */
  readonly near = { first: 0, count: 0 };
  readonly far = { first: 0, count: 0 };
  readonly shaded = { first: 0, count: 0 };
  /** Index ranges of the full mesh, and of the coarse one for far bodies and shadows. */
  readonly whole: { readonly first: number; readonly count: number };
  readonly coarse: { readonly first: number; readonly count: number };
  vao: WebGLVertexArrayObject | null = null;
  readonly #corners: ArrayBuffer;
  readonly #indices: Uint16Array;
  #buffers: WebGLBuffer[] = [];
  readonly #gpu: Gpu;
  readonly #meshes: Set<UploadedBody>;

  /** Adds itself to `meshes` until it is released. */
  constructor(gpu: Gpu, meshes: Set<UploadedBody>, mesh: SkinMesh) {
    this.#gpu = gpu;
    this.#meshes = meshes;
    this.triangles = mesh.triangles.length / 3;
    this.#corners = packVertices(mesh);
    const coarse = coarsen(mesh);
    this.#indices = new Uint16Array(mesh.triangles.length + coarse.length);
    this.#indices.set(mesh.triangles);
    this.#indices.set(coarse, mesh.triangles.length);
    this.whole = { first: 0, count: mesh.triangles.length };
    this.coarse = { first: mesh.triangles.length, count: coarse.length };
    meshes.add(this);
    this.upload();
  }

  upload(): void {
    const gpu = this.#gpu;
    const { gl } = gpu;
    this.vao = gl.createVertexArray();
    gpu.bindVertexArray(this.vao);
    const corners = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, corners);
    gl.bufferData(gl.ARRAY_BUFFER, this.#corners, gl.STATIC_DRAW);
    const indices = gl.createBuffer();
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.#indices, gl.STATIC_DRAW);
    describeVertices(gl, BODY_VERTICES);
    gpu.bindVertexArray(null);
    this.#buffers = [corners, indices];
  }

  release(): void {
    if (!this.#meshes.delete(this)) return;
    const { gl } = this.#gpu;
    gl.deleteVertexArray(this.vao);
    for (const buffer of this.#buffers) gl.deleteBuffer(buffer);
    this.vao = null;
  }
}

function packVertices({ positions, normals, looks, bones, shares }: SkinMesh): ArrayBuffer {
  const count = positions.length / 3;
  const corners = new ArrayBuffer(count * BODY_VERTICES.bytes);
  const floats = new Float32Array(corners);
  const turns = new Int8Array(corners);
  const bytes = new Uint8Array(corners);
  for (let corner = 0; corner < count; corner++) {
    const at = corner * BODY_VERTICES.bytes;
    for (let axis = 0; axis < 3; axis++) {
      floats[at / 4 + axis] = positions[corner * 3 + axis]!;
      turns[at + NORMAL + axis] = Math.round(normals[corner * 3 + axis]! * 127);
    }
    for (let place = 0; place < 4; place++) {
      bytes[at + LOOK + place] = looks[corner * 4 + place]!;
      bytes[at + BONES + place] = bones[corner * 4 + place]!;
      bytes[at + SHARES + place] = shares[corner * 4 + place]!;
    }
  }
  return corners;
}

/** Grid size in metres: vertices of one colour and bone in the same cell are merged in the coarse mesh. */
const MERGE_GRID_M = 0.07;

/** The same triangles with merged vertices. Triangles that shrink to nothing are left out. */
function coarsen({ positions, normals, looks, bones, triangles }: SkinMesh): Uint16Array {
  const corners = new Map<number, number>();
  const meant = Uint16Array.from({ length: positions.length / 3 }, (_, corner) => {
    let place = (looks[corner * 4]! & 15) * 32 + (bones[corner * 4]! & 31);
    for (let at = corner * 3; at < corner * 3 + 3; at++) {
      // An inside lies close behind its outside: the direction of the normal keeps them apart.
      const faces = normals[at]! > 0 ? 1 : 0;
      place = place * 256 + (Math.floor(positions[at]! / MERGE_GRID_M) & 127) * 2 + faces;
    }
    const first = corners.get(place);
    if (first === undefined) corners.set(place, corner);
    return first ?? corner;
  });
  const kept = new Uint16Array(triangles.length);
  let count = 0;
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [meant[triangles[at]!]!, meant[triangles[at + 1]!]!, meant[triangles[at + 2]!]!];
    if (a === b || b === c || a === c) continue;
    kept[count++] = a;
    kept[count++] = b;
    kept[count++] = c;
  }
  return kept.slice(0, count);
}
