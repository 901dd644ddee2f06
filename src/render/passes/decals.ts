/** Decals on floors and walls: blood, soot, footprints, and the light of windows. */

import type { MutableVec3, Vec3 } from '../../core/units';
import { vertexLayout } from '../../core/vertexLayout';
import { describeVertices } from '../gl/describeVertices';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import { ATLAS_SIDE, type Atlas, type AtlasPage } from '../textures/atlas';
import type { View } from '../view';

export interface DecalMark {
  readonly position: Vec3;
  /** Normal of the surface, of length 1. */
  readonly normal: Vec3;
  readonly size: number;
  /** Radians about the normal. */
  readonly turn: number;
  readonly opacity: number;
  /** Keeps the aspect ratio of the texture: `size` is its longer side. */
  readonly keepsShape?: boolean;
}

const VERTICES = vertexLayout({
  point: 'float32x4', // w: opacity
  normal: 'float32x3',
  uv: 'float32x3', // z: layer
});
/**
 * Ten floats to a vertex: 4 for the point and opacity, 3 for the normal, 3 for the texture.
 * Offsets are counted in floats too, as they index a `Float32Array`.
 */
const FLOATS = VERTICES.bytes / 4;
const [NORMAL, UV] = [VERTICES.at.normal / 4, VERTICES.at.uv / 4];

const VERTEX = `${LIGHT_GLSL}${VERTICES.glsl}
uniform vec3 offset;
out vec3 at;
out vec3 facing;
out vec3 texel;
out float solid;

void main() {
  at = point.xyz + offset;
  facing = normal;
  texel = uv;
  solid = point.w;
  gl_Position = matrix * vec4(at, 1.0);
}`;

/**
 * A negative layer marks window light, which is computed from the texture coordinates and never
 * samples the atlas. Other decals square their texture colour before they are lit.
 */
const FRAGMENT = `${LIGHT_GLSL}
uniform mediump sampler2DArray colourMap;
in vec3 at;
in vec3 facing;
in vec3 texel;
in float solid;
out vec4 shownColour;

/** Light that falls through a window onto the ground: wider and weaker away from the wall, at y = 1. */
vec3 throughWindow(vec2 place) {
  float wide = mix(0.95, 0.42, place.y);
  float aside = abs(place.x * 2.0 - 1.0);
  float bars = 1.0 - 0.4 * smoothstep(0.1, 0.03, aside);
  float soft = smoothstep(wide, wide * 0.5, aside) * smoothstep(0.0, 0.75, place.y) * smoothstep(1.0, 0.86, place.y);
  return vec3(1.0, 0.74, 0.34) * (soft * bars);
}

void main() {
  if (texel.z < 0.0) {
    shownColour = vec4(throughWindow(texel.xy) * (1.0 - airBefore(at).a), 1.0);
    return;
  }
  vec4 colour = texture(colourMap, texel);
  if (colour.a < 0.3) discard;
  vec3 light = skylightOn(facing) + sunlight.rgb * (max(dot(facing, source.xyz), 0.0) * reached(at, facing))
    + lampsOn(at, facing, 0.15);
  shownColour = vec4(shown(throughAir(colour.rgb * colour.rgb * light, at)), colour.a * solid);
}`;

const MAX_DECALS = 1024;
/** The light of a window. Reused to avoid garbage. */
const WINDOW_LIGHT = {
  position: [0, 0, 0] as MutableVec3,
  normal: [0, 1, 0] as Vec3,
  size: 3.6,
  turn: 0,
  opacity: 1,
};
/** Texture coordinates from 0 to 1; the layer marks light. */
const WHOLE = { x: 0, y: 0, width: ATLAS_SIDE, height: ATLAS_SIDE, layer: -1 } as const;

/**
 * Neighbouring decals in the buffer that one draw call can cover, because they share a page.
 */
interface Run {
  /** Null for the light of windows, which has no texture. */
  page: AtlasPage | null;
  /**
   * Counted in decals, not in vertices or indices.
   */
  first: number;
  count: number;
}

export class Decals {
  readonly #gpu: Gpu;
  readonly #atlas: Atlas;
  readonly #data = new Float32Array(MAX_DECALS * 4 * FLOATS);
  readonly #runs: Run[] = [];
  /**
   * Decals written since the last `endFrame`; also the slot that the next one takes.
   */
  #count = 0;
  #program!: Program;
  #vao!: WebGLVertexArrayObject;
  #buffer!: WebGLBuffer;

  constructor(
    gpu: Gpu,
    atlas: Atlas,
    private readonly indicesFor: (count: number) => WebGLBuffer,
  ) {
    this.#gpu = gpu;
    this.#atlas = atlas;
    this.restore();
  }

  /**
   * Makes all GL objects anew. The decals themselves live in `#data`, which `draw` uploads each
   * time, so nothing has to be copied back here.
   */
  restore(): void {
    const { gl } = this.#gpu;
    this.#program = new Program(gl, 'decals', VERTEX, FRAGMENT);
    this.#vao = gl.createVertexArray();
    this.#buffer = gl.createBuffer();
    // The vertex array records the index buffer and the attributes, so it must be bound before
    // they are set.
    this.#gpu.bindVertexArray(this.#vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferData(gl.ARRAY_BUFFER, this.#data.byteLength, gl.DYNAMIC_DRAW);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.indicesFor(MAX_DECALS));
    describeVertices(gl, VERTICES);
    this.#gpu.bindVertexArray(null);
  }

  /** Adds decals to this frame. Those beyond the buffer's size are left out. */
  add(marks: readonly DecalMark[], archive: number, record: number): void {
    const rect = this.#atlas.record(archive, record).frames[0]!;
    const first = this.#count;
    for (const mark of marks) {
      if (this.#count === MAX_DECALS) break;
      this.#write(mark, rect);
    }
    // A full buffer adds nothing, and then no empty run is left behind.
    if (this.#count > first) this.#runs.push({ page: rect.page, first, count: this.#count - first });
  }

  /** Adds the light of a window on the ground. `nx` and `nz` point away from the wall. */
  addLight(x: number, y: number, z: number, nx: number, nz: number): void {
    if (this.#count === MAX_DECALS) return;
    const { position, size } = WINDOW_LIGHT;
    // Moves the centre half the size, 1.8, away from the wall, so that the near edge of the square
    // touches it. This needs `nx` and `nz` to form a vector of length 1.
    position[0] = x + (nx * size) / 2;
    position[1] = y;
    position[2] = z + (nz * size) / 2;
    // Turns the top of the square, where `v` is 0, away from the wall; `v` = 1 lies at the wall,
    // as `throughWindow` expects.
    WINDOW_LIGHT.turn = Math.atan2(-nx, -nz);
    this.#write(WINDOW_LIGHT, WHOLE);
    // Only the last run can grow, because a run must stay contiguous in the buffer.
    const last = this.#runs.at(-1);
    if (last?.page === null) last.count++;
    else this.#runs.push({ page: null, first: this.#count - 1, count: 1 });
  }

  /**
   * Writes four corners into the next slot. Callers check for a free slot first.
   */
  #write(
    mark: DecalMark,
    rect: { x: number; y: number; width: number; height: number; layer: number },
  ): void {
    const [nx, ny, nz] = mark.normal;
    // Any direction within the surface, which is then turned.
    const flat = Math.abs(ny) > 0.9;
    // On floors this is the x axis with its part along the normal removed. On walls it is
    // horizontal, which would shrink to nothing for a vertical normal.
    const [ux, uy, uz] = normalised(flat ? [1 - nx * nx, -nx * ny, -nx * nz] : [nz, 0, -nx]);
    // The cross product of the normal and `u`; both have length 1 and are perpendicular, so it
    // needs no normalising.
    const vx = ny * uz - nz * uy;
    const vy = nz * ux - nx * uz;
    const vz = nx * uy - ny * ux;
    const cos = (Math.cos(mark.turn) * mark.size) / 2;
    const sin = (Math.sin(mark.turn) * mark.size) / 2;
    // A frame of 64 by 32 gives 1 and 0.5, so a size of 2 covers 2 by 1. Without `keepsShape` the
    // picture is stretched to a square.
    const longest = mark.keepsShape ? Math.max(rect.width, rect.height) : 0;
    const [wide, high] = longest > 0 ? [rect.width / longest, rect.height / longest] : [1, 1];
    // Bit 0 of the corner chooses the side along `u`, bit 1 the side along `v`. The shared index
    // buffer relies on this order.
    for (let corner = 0; corner < 4; corner++) {
      const right = corner & 1 ? wide : -wide;
      const up = corner & 2 ? high : -high;
      const a = right * cos - up * sin;
      const b = right * sin + up * cos;
      const at = (this.#count * 4 + corner) * FLOATS;
      // Lifted slightly along the normal, so that the decal does not lie in the same plane as its
      // surface.
      this.#data[at] = mark.position[0] + ux * a + vx * b + nx * 0.012;
      this.#data[at + 1] = mark.position[1] + uy * a + vy * b + ny * 0.012;
      this.#data[at + 2] = mark.position[2] + uz * a + vz * b + nz * 0.012;
      this.#data[at + 3] = mark.opacity;
      this.#data[at + NORMAL] = nx;
      this.#data[at + NORMAL + 1] = ny;
      this.#data[at + NORMAL + 2] = nz;
      // Seen from the front, `u` points to the left.
      this.#data[at + UV] = (rect.x + (corner & 1 ? 0 : rect.width)) / ATLAS_SIDE;
      // `v` falls towards the top, so the first row of the frame is uppermost.
      this.#data[at + UV + 1] = (rect.y + (corner & 2 ? 0 : rect.height)) / ATLAS_SIDE;
      this.#data[at + UV + 2] = rect.layer;
    }
    this.#count++;
  }

  /** Blended over the frame, without writing depth. */
  draw(view: View): void {
    if (this.#count === 0) return;
    const { gl } = this.#gpu;
    this.#gpu.setDrawState(DRAW_STATES.film);
    // The vertex array does not hold this binding, so the upload has to set it itself.
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferSubData(gl.ARRAY_BUFFER, 0, this.#data, 0, this.#count * 4 * FLOATS);
    this.#program.use();
    // Positions are stored in world space and become relative to the eye only in the shader.
    gl.uniform3f(this.#program.uniformLocation('offset'), -view.eye[0]!, -view.eye[1]!, -view.eye[2]!);
    this.#gpu.bindVertexArray(this.#vao);
    gl.enable(gl.POLYGON_OFFSET_FILL);
    // Negative values pull the decals towards the viewer in depth, more so on steeply slanted
    // surfaces.
    gl.polygonOffset(-1, -2);
    for (const { page, first, count } of this.#runs) {
      if (page) this.#atlas.bind(page);
      this.#gpu.setDrawState(page ? DRAW_STATES.film : DRAW_STATES.shine);
      // Six indices to a decal: a run with `first` 3 and `count` 2 draws 12 indices from index 18.
      this.#gpu.drawIndexed32(count * 6, first * 6);
    }
    // Polygon offset is GL state that outlasts this pass and would shift the depth of whatever is
    // drawn next.
    gl.disable(gl.POLYGON_OFFSET_FILL);
    this.#gpu.setDrawState(DRAW_STATES.film);
  }

  /**
   * Must follow each frame's `draw`; otherwise old decals are drawn again and fill the buffer.
   */
  endFrame(): void {
    this.#runs.length = 0;
    this.#count = 0;
  }
}

function normalised([x, y, z]: readonly [number, number, number]): readonly [number, number, number] {
  // A vector of length 0 is divided by 1 and stays zero instead of becoming NaN.
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}
