/** A body's mesh on the card, and who shows it. */

import type { SkinMesh } from '../../assets/tarnwick/body';
import type { Gpu } from '../gl/gpu';
import type { BodyMesh } from '../types';

/** Bytes a corner: place, normal, looks, bones and their shares. */
const CORNER = 28;
const [NORMAL, LOOK, BONES, SHARES] = [12, 16, 20, 24];

export class UploadedBody implements BodyMesh {
  readonly triangles: number;
  /** Rows of the frame's table: who shows it, and who throws its shadow. */
  readonly drawn = { first: 0, count: 0 };
  readonly shaded = { first: 0, count: 0 };
  vao: WebGLVertexArrayObject | null = null;
  readonly #corners: ArrayBuffer;
  readonly #indices: Uint16Array;
  #buffers: WebGLBuffer[] = [];

  constructor(mesh: SkinMesh) {
    this.triangles = mesh.triangles.length / 3;
    this.#corners = packCorners(mesh);
    this.#indices = mesh.triangles;
  }

  upload(gpu: Gpu): void {
    const { gl } = gpu;
    this.vao = gl.createVertexArray();
    gpu.bindCorners(this.vao);
    const corners = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, corners);
    gl.bufferData(gl.ARRAY_BUFFER, this.#corners, gl.STATIC_DRAW);
    const indices = gl.createBuffer();
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, indices);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.#indices, gl.STATIC_DRAW);
    gl.vertexAttribPointer(0, 3, gl.FLOAT, false, CORNER, 0);
    gl.vertexAttribPointer(1, 4, gl.BYTE, true, CORNER, NORMAL);
    gl.vertexAttribIPointer(2, 4, gl.UNSIGNED_BYTE, CORNER, LOOK);
    gl.vertexAttribIPointer(3, 4, gl.UNSIGNED_BYTE, CORNER, BONES);
    gl.vertexAttribPointer(4, 4, gl.UNSIGNED_BYTE, true, CORNER, SHARES);
    for (let attribute = 0; attribute < 5; attribute++) gl.enableVertexAttribArray(attribute);
    gpu.bindCorners(null);
    this.#buffers = [corners, indices];
  }

  release({ gl }: Gpu): void {
    gl.deleteVertexArray(this.vao);
    for (const buffer of this.#buffers) gl.deleteBuffer(buffer);
    this.vao = null;
  }
}

function packCorners({ positions, normals, looks, bones, shares }: SkinMesh): ArrayBuffer {
  const count = positions.length / 3;
  const corners = new ArrayBuffer(count * CORNER);
  const floats = new Float32Array(corners);
  const turns = new Int8Array(corners);
  const bytes = new Uint8Array(corners);
  for (let corner = 0; corner < count; corner++) {
    const at = corner * CORNER;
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
