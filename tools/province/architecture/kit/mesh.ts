/** Builds models from faces, in metres. Derives texture coordinates and normals from the shape. */

import type { CpuMesh, SubMesh } from '../../../../src/assets/records';
import type { MutableVec3, Vec3 } from '../../../../src/core/units';
import { REPEAT_METRES } from '../../art/surfaces/surface';
import { type Surface, surfaceTexture } from '../../catalogue';
import { VertexTable } from './vertexTable';

/** Size in metres of one repetition of a texture. */
export const SURFACE_METRES = REPEAT_METRES;

export type Uv = readonly [u: number, v: number];

interface Geometry {
  readonly positions: number[];
  readonly normals: number[];
  readonly uvs: number[];
  readonly indices: number[];
  readonly corners: VertexTable;
}

interface Frame {
  readonly position: Vec3;
  readonly yaw: number;
}

export interface FaceOptions {
  readonly uvs?: readonly Uv[] | undefined;
  /** One per vertex. Without them the face is flat. */
  readonly normals?: readonly Vec3[] | undefined;
}

export function turned(point: Vec3, yaw: number): MutableVec3 {
  const sin = Math.sin(yaw);
  const cos = Math.cos(yaw);
  return [point[0] * cos + point[2] * sin, point[1], point[2] * cos - point[0] * sin];
}

/** Transforms a point from a frame at `position`, rotated by `yaw`. */
export function placed(point: Vec3, position: Vec3, yaw: number): MutableVec3 {
  const [x, y, z] = turned(point, yaw);
  return [x + position[0], y + position[1], z + position[2]];
}

/** Normal of a flat face with counter-clockwise vertices. */
export function faceNormal(corners: readonly Vec3[]): MutableVec3 {
  // Summed over all vertices, so that collinear ones do no harm.
  const normal: MutableVec3 = [0, 0, 0];
  for (let i = 0; i < corners.length; i++) {
    const a = corners[i]!;
    const b = corners[(i + 1) % corners.length]!;
    normal[0] -= (a[1] - b[1]) * (a[2] + b[2]);
    normal[1] -= (a[2] - b[2]) * (a[0] + b[0]);
    normal[2] -= (a[0] - b[0]) * (a[1] + b[1]);
  }
  const length = Math.hypot(...normal) || 1;
  return [normal[0] / length, normal[1] / length, normal[2] / length];
}

/** Texture coordinates for a face: upright on walls, up the slope on roofs, northwards on floors. */
export function surfaceUv(point: Vec3, normal: Vec3): Uv {
  if (Math.abs(normal[1]) > 0.98) return [point[0] / SURFACE_METRES, -point[2] / SURFACE_METRES];
  const flat = Math.hypot(normal[0], normal[2]);
  const right: Vec3 = [-normal[2] / flat, 0, normal[0] / flat];
  const up: Vec3 = [(-normal[0] * normal[1]) / flat, flat, (-normal[2] * normal[1]) / flat];
  const along = point[0] * right[0] + point[2] * right[2];
  const height = point[0] * up[0] + point[1] * up[1] + point[2] * up[2];
  return [along / SURFACE_METRES, -height / SURFACE_METRES];
}

function cornerOf(geometry: Geometry, point: Vec3, normal: Vec3, uv: Uv): number {
  const { corners, positions, normals, uvs } = geometry;
  const known = corners.count;
  const place = corners.numberOf(point, normal, uv);
  if (place === known) {
    positions.push(...point);
    normals.push(...normal);
    uvs.push(...uv);
  }
  return place;
}

export class MeshBuilder {
  readonly #geometry = new Map<Surface, Geometry>();
  #frames: Frame[] = [];

  /** Everything drawn inside is placed at `position` and rotated by `yaw`. */
  within(position: Vec3, yaw: number, draw: () => void): void {
    this.#frames.unshift({ position, yaw });
    draw();
    this.#frames.shift();
  }

  /** A convex face with counter-clockwise vertices. */
  face(surface: Surface, corners: readonly Vec3[], options: FaceOptions = {}): void {
    const normal = faceNormal(corners);
    const geometry = this.#of(surface);
    const places = corners.map((corner, index) => {
      let point = corner;
      let direction = options.normals?.[index] ?? normal;
      for (const frame of this.#frames) {
        point = placed(point, frame.position, frame.yaw);
        direction = turned(direction, frame.yaw);
      }
      return cornerOf(geometry, point, direction, options.uvs?.[index] ?? surfaceUv(corner, normal));
    });
    for (let i = 2; i < places.length; i++) geometry.indices.push(places[0]!, places[i - 1]!, places[i]!);
  }

  /** A quad whose vertices start at the lower left. Repeats its texture `across` by `down` times. */
  picture(surface: Surface, corners: readonly [Vec3, Vec3, Vec3, Vec3], across = 1, down = 1): void {
    this.face(surface, corners, {
      uvs: [
        [0, down],
        [across, down],
        [across, 0],
        [0, 0],
      ],
    });
  }

  get triangles(): number {
    let count = 0;
    for (const { indices } of this.#geometry.values()) count += indices.length / 3;
    return count;
  }

  build(): CpuMesh {
    const positions: number[] = [];
    const normals: number[] = [];
    const uvs: number[] = [];
    const indices: number[] = [];
    const subMeshes: SubMesh[] = [];
    for (const [surface, geometry] of this.#geometry) {
      const first = positions.length / 3;
      subMeshes.push({
        ...surfaceTexture(surface),
        startIndex: indices.length,
        primitiveCount: geometry.indices.length / 3,
      });
      for (const value of geometry.positions) positions.push(value);
      for (const value of geometry.normals) normals.push(value);
      for (const value of geometry.uvs) uvs.push(value);
      for (const index of geometry.indices) indices.push(first + index);
    }
    return {
      positions: new Float32Array(positions),
      normals: new Float32Array(normals),
      uvs: new Float32Array(uvs),
      indices: new Uint32Array(indices),
      subMeshes,
    };
  }

  #of(surface: Surface): Geometry {
    let geometry = this.#geometry.get(surface);
    if (!geometry) {
      geometry = { positions: [], normals: [], uvs: [], indices: [], corners: new VertexTable() };
      this.#geometry.set(surface, geometry);
    }
    return geometry;
  }
}
