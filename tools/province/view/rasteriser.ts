/** A software rasteriser for models and sprites, for contact sheets. */

import type { CpuMesh } from '../../../src/assets/records';
import type { Vec3 } from '../../../src/core/units';

/**
 * Indexed as (row * width + column) * 4. It serves both as the input for textures and as the
 * result of drawScene.
 */
export interface Pixels {
  readonly width: number;
  readonly height: number;
  /** 4 bytes per pixel, top row first. */
  readonly rgba: Uint8Array;
}

export interface Camera {
  readonly eye: Vec3;
  readonly yaw: number;
  /** Radians upwards. */
  readonly pitch: number;
  /** Horizontal field of view in radians or, if `parallel`, the width in metres. */
  readonly field: number;
  readonly parallel?: boolean;
}

export interface SeenModel {
  readonly mesh: CpuMesh;
  readonly position: Vec3;
  readonly yaw: number;
}

/**
 * Stands upright and turns with the camera's yaw; position is the middle of its bottom edge.
 */
export interface SeenFlat {
  readonly picture: Pixels;
  readonly position: Vec3;
  readonly width: number;
  readonly height: number;
}

export interface SeenLight {
  readonly position: Vec3;
  readonly radius: number;
  readonly colour: Vec3;
}

export interface Scene {
  readonly models: readonly SeenModel[];
  readonly flats: readonly SeenFlat[];
  readonly lights: readonly SeenLight[];
  /** Ambient light. */
  readonly ambient: number;
  /** Strength of the sun; 0 indoors. */
  readonly sun: number;
  readonly background: Vec3;
}

export type PictureOf = (archive: number, record: number) => Pixels;

/** x, y, z in camera coordinates (right, up, away), then u, v, and the light's red, green and blue. */
type Vertex = readonly number[];
/**
 * Nearest distance drawn in perspective. It keeps 1 / distance finite, at most 12.5.
 */
const NEAR = 0.08;
/**
 * Points towards the sun and is close to unit length, so its dot product with a unit normal stays
 * at about 1 or below.
 */
const SUN: Vec3 = [0.45, 0.75, 0.48];

/**
 * Models go first, then flats, into one depth buffer, so they hide each other whatever their
 * order. Light is worked out per vertex and interpolated across each triangle.
 */
export function drawScene(
  scene: Scene,
  camera: Camera,
  width: number,
  height: number,
  pictureOf: PictureOf,
): Pixels {
  const rgba = new Uint8Array(width * height * 4);
  const depth = new Float32Array(width * height).fill(Number.POSITIVE_INFINITY);
  for (let i = 0; i < width * height; i++) {
    // Components should lie in 0 to 1, since a Uint8Array keeps values modulo 256. Alpha stays 255
    // because fill writes only the three colours.
    rgba.set([scene.background[0] * 255, scene.background[1] * 255, scene.background[2] * 255, 255], i * 4);
  }
  const canvas = { width, height, rgba, depth };
  const toCamera = viewOf(camera);

  for (const { mesh, position, yaw } of scene.models) {
    const sin = Math.sin(yaw);
    const cos = Math.cos(yaw);
    // Turns about the vertical axis in the same sense as the camera: a positive yaw swings +z
    // towards +x. Normals take this turn too, but not the position.
    const turn = (x: number, y: number, z: number): Vec3 => [x * cos + z * sin, y, z * cos - x * sin];
    const vertex = (index: number): Vertex => {
      const at = index * 3;
      const p = turn(mesh.positions[at]!, mesh.positions[at + 1]!, mesh.positions[at + 2]!);
      const world: Vec3 = [p[0] + position[0], p[1] + position[1], p[2] + position[2]];
      const normal = turn(mesh.normals[at]!, mesh.normals[at + 1]!, mesh.normals[at + 2]!);
      return [
        ...toCamera(world),
        mesh.uvs[index * 2]!,
        mesh.uvs[index * 2 + 1]!,
        ...lightAt(scene, world, normal),
      ];
    };
    for (const part of mesh.subMeshes) {
      const picture = pictureOf(part.textureArchive, part.textureRecord);
      for (let i = 0; i < part.primitiveCount; i++) {
        const corners = [0, 1, 2].map((c) => vertex(mesh.indices[part.startIndex + i * 3 + c]!));
        drawPolygon(canvas, camera, corners, picture, true);
      }
    }
  }
  // The camera's horizontal axis, the same one viewOf projects x onto. Pitch is left out, so flats
  // stay vertical when the camera looks up or down.
  const right: Vec3 = [Math.cos(camera.yaw), 0, -Math.sin(camera.yaw)];
  for (const flat of scene.flats) {
    // One light for the whole flat, taken at its foot with an upward normal, so its brightness
    // doesn't change as it turns to the camera.
    const light = lightAt(scene, flat.position, [0, 1, 0]);
    const corner = (x: number, y: number, u: number, v: number): Vertex => [
      ...toCamera([
        flat.position[0] + right[0] * x * flat.width,
        flat.position[1] + y * flat.height,
        flat.position[2] + right[2] * x * flat.width,
      ]),
      u,
      v,
      ...light,
    ];
    const corners = [
      corner(-0.5, 0, 0, 1),
      corner(0.5, 0, 1, 1),
      corner(0.5, 1, 1, 0),
      corner(-0.5, 1, 0, 0),
    ];
    drawPolygon(canvas, camera, corners, flat.picture, false);
  }
  return { width, height, rgba };
}

/**
 * Yaw is undone before pitch. At yaw 0 the camera looks along +z with +x to its right; at a
 * quarter turn it looks along +x.
 */
function viewOf(camera: Camera): (point: Vec3) => Vec3 {
  const [sinYaw, cosYaw] = [Math.sin(camera.yaw), Math.cos(camera.yaw)];
  const [sinPitch, cosPitch] = [Math.sin(camera.pitch), Math.cos(camera.pitch)];
  return (point) => {
    const x = point[0] - camera.eye[0];
    const y = point[1] - camera.eye[1];
    const z = point[2] - camera.eye[2];
    const away = x * sinYaw + z * cosYaw;
    return [x * cosYaw - z * sinYaw, y * cosPitch - away * sinPitch, away * cosPitch + y * sinPitch];
  };
}

function lightAt(scene: Scene, point: Vec3, normal: Vec3): Vec3 {
  const sun = scene.sun * Math.max(0, normal[0] * SUN[0] + normal[1] * SUN[1] + normal[2] * SUN[2]);
  // Ambient light depends on the slope: the full amount facing up, 0.85 of it on walls and 0.7
  // facing down.
  const base = scene.ambient * (0.85 + 0.15 * normal[1]) + sun;
  const light: [number, number, number] = [base, base, base];
  for (const lamp of scene.lights) {
    const to = [0, 1, 2].map((i) => lamp.position[i]! - point[i]!);
    // A lamp exactly at the point would give 0 and break the division below.
    const distance = Math.hypot(...to) || 0.01;
    if (distance > lamp.radius) continue;
    const facing = to.reduce((sum, value, i) => sum + (value / distance) * normal[i]!, 0);
    // Fades to nothing at the radius, and surfaces facing away keep 0.35 of the light. At half the
    // radius, facing the lamp: 0.5 ** 1.5 * 1 * 1.1, about 0.39.
    const strength = (1 - distance / lamp.radius) ** 1.5 * (0.35 + 0.65 * Math.max(0, facing)) * 1.1;
    for (let i = 0; i < 3; i++) light[i]! += lamp.colour[i]! * strength;
  }
  return light;
}

interface Canvas {
  readonly width: number;
  readonly height: number;
  readonly rgba: Uint8Array;
  readonly depth: Float32Array;
}

function drawPolygon(
  canvas: Canvas,
  camera: Camera,
  corners: Vertex[],
  picture: Pixels,
  solid: boolean,
): void {
  // A parallel view never divides by distance, so it needs no clipping and also shows what lies
  // behind the eye.
  const shown = camera.parallel ? corners : clipNear(corners);
  if (shown.length < 3) return;
  // Pixels per unit at distance 1, or at any distance if parallel. Height uses the same scale, so
  // the vertical field follows from the picture's proportions.
  const scale = canvas.width / (camera.parallel ? camera.field : 2 * Math.tan(camera.field / 2));
  const projected = shown.map((v) => {
    // Values divided by the distance can be interpolated linearly on the screen.
    const w = camera.parallel ? 1 : 1 / v[2]!;
    return [
      canvas.width / 2 + v[0]! * w * scale,
      canvas.height / 2 - v[1]! * w * scale,
      w,
      ...v.slice(2).map((value) => value * w),
    ];
  });
  // A fan around the first corner, which is enough because clipped triangles and flats are convex.
  for (let i = 2; i < projected.length; i++) {
    fill(canvas, projected[0]!, projected[i - 1]!, projected[i]!, picture, solid);
  }
}

/**
 * Walks the edges in order, which preserves the winding that fill tests. A triangle with one
 * corner too near becomes four corners, with two it stays three, and with all three nothing is
 * left.
 */
function clipNear(corners: readonly Vertex[]): Vertex[] {
  const result: Vertex[] = [];
  corners.forEach((a, index) => {
    const b = corners[(index + 1) % corners.length]!;
    const insideA = a[2]! >= NEAR;
    if (insideA) result.push(a);
    if (insideA !== b[2]! >= NEAR) {
      // Corners at distances 0.04 and 0.12 give t = 0.5. Texture coordinates and light are cut at
      // the same share.
      const t = (NEAR - a[2]!) / (b[2]! - a[2]!);
      result.push(a.map((value, i) => value + (b[i]! - value) * t));
    }
  });
  return result;
}

/** Vertices have screen x and y, w, then z, u, v, red, green and blue, each multiplied by w. */
function fill(canvas: Canvas, a: Vertex, b: Vertex, c: Vertex, picture: Pixels, solid: boolean): void {
  // Screen rows run downwards, so front faces have a negative area.
  const area = (b[0]! - a[0]!) * (c[1]! - a[1]!) - (b[1]! - a[1]!) * (c[0]! - a[0]!);
  // Flats skip the facing test; a zero area would divide by zero below.
  if (area === 0 || (solid && area > 0)) return;
  // Limits the loops to pixels whose centres can be inside: x from 2.3 to 5.2 gives columns 2 to
  // 4.
  const left = Math.max(0, Math.ceil(Math.min(a[0]!, b[0]!, c[0]!) - 0.5));
  const right = Math.min(canvas.width - 1, Math.floor(Math.max(a[0]!, b[0]!, c[0]!) - 0.5));
  const top = Math.max(0, Math.ceil(Math.min(a[1]!, b[1]!, c[1]!) - 0.5));
  const bottom = Math.min(canvas.height - 1, Math.floor(Math.max(a[1]!, b[1]!, c[1]!) - 0.5));
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const px = x + 0.5;
      const py = y + 0.5;
      // Dividing by the signed area makes the weights positive inside for either winding.
      const wb = ((px - a[0]!) * (c[1]! - a[1]!) - (py - a[1]!) * (c[0]! - a[0]!)) / area;
      const wc = ((b[0]! - a[0]!) * (py - a[1]!) - (b[1]! - a[1]!) * (px - a[0]!)) / area;
      const wa = 1 - wb - wc;
      if (wa < 0 || wb < 0 || wc < 0) continue;
      const at = (i: number): number => wa * a[i]! + wb * b[i]! + wc * c[i]!;
      const w = at(2);
      // Dividing by the interpolated w restores perspective. Halfway on screen between distances 1
      // and 3, w is 2/3 and z is 1.5, not 2.
      const z = at(3) / w;
      const pixel = y * canvas.width + x;
      // At equal depth the earlier surface stays.
      if (z >= canvas.depth[pixel]!) continue;
      const u = at(4) / w;
      const v = at(5) / w;
      // Textures repeat: u = -0.25 in a picture 64 wide gives column 48. The remainder catches a
      // fraction that rounds up to 1.
      const column = Math.floor((u - Math.floor(u)) * picture.width) % picture.width;
      const row = Math.floor((v - Math.floor(v)) * picture.height) % picture.height;
      const texel = (row * picture.width + column) * 4;
      // Must come before the depth is stored, or transparent texels would hide what is drawn
      // behind them later.
      if (picture.rgba[texel + 3]! < 128) continue;
      canvas.depth[pixel] = z;
      for (let i = 0; i < 3; i++) {
        // Light may exceed 1 near lamps, so the product is capped instead of wrapping round to
        // dark.
        canvas.rgba[pixel * 4 + i] = Math.min(255, picture.rgba[texel + i]! * (at(6 + i) / w));
      }
    }
  }
}
