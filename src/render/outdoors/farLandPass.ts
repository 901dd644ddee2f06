/** Draws the land up to the horizon, with one colour for each climate: haze hides the rest. */

import { CLIMATE, CLIMATE_COUNT, type Climate, FIRST_CLIMATE } from '../../core/codes/places';
import type { Season } from '../../core/codes/textures';
import { MAP_PIXEL_METRES, type MutableVec3, type Vec3 } from '../../core/units';
import { FAR_LAND_SECTORS, FAR_LAND_VERTICES, type FarLand } from '../../land/ground/farLand';
import { SNOW_LINE } from '../../land/ground/snowLine';
import { describeVertices } from '../gl/describeVertices';
import { DrawList } from '../gl/drawList';
import type { Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import type { View } from '../view';

type Tint = readonly [red: number, green: number, blue: number];

/** Linear light, as all colours of the air. */
const SUMMER: Readonly<Record<Climate, Tint>> = {
  [CLIMATE.Sea]: [0.1, 0.14, 0.05],
  [CLIMATE.Desert]: [0.5, 0.36, 0.18],
  [CLIMATE.Badlands]: [0.34, 0.2, 0.11],
  [CLIMATE.Mountains]: [0.12, 0.13, 0.07],
  [CLIMATE.Jungle]: [0.03, 0.08, 0.022],
  [CLIMATE.Marsh]: [0.07, 0.085, 0.03],
  [CLIMATE.Steppe]: [0.26, 0.22, 0.09],
  [CLIMATE.Highlands]: [0.08, 0.11, 0.035],
  [CLIMATE.Woodlands]: [0.045, 0.09, 0.025],
  [CLIMATE.Moor]: [0.09, 0.08, 0.045],
};
const SNOW: Tint = [0.6, 0.64, 0.72];
/** The fraction of the land that is white in winter. */
const WHITE: Readonly<Partial<Record<Climate, number>>> = {
  [CLIMATE.Sea]: 0.3,
  [CLIMATE.Mountains]: 0.85,
  [CLIMATE.Marsh]: 0.3,
  [CLIMATE.Steppe]: 0.5,
  [CLIMATE.Highlands]: 0.75,
  [CLIMATE.Woodlands]: 0.65,
  [CLIMATE.Moor]: 0.65,
};

/**
 * `point` holds the elevation in x, the position on the ground in y and z, and another height in
 * w. That height is used in the square around the middle map pixel where the detailed land is
 * drawn. Elsewhere heights below 0 are raised to 0, so the sea is flat, while `elevation` keeps
 * the unchanged value for the fragment shader.
 */
const VERTEX = `${LIGHT_GLSL}${FAR_LAND_VERTICES.glsl}
uniform vec3 offset;
uniform vec3 tints[${CLIMATE_COUNT}];
// corner of the middle map pixel, in map pixels; distance in metres up to which the detailed land is drawn
uniform vec3 place;
out vec3 at;
out vec3 facing;
out vec3 tint;
out float elevation;
out vec4 air;
out vec2 region;

void main() {
  region = (place.xy + point.yz / ${MAP_PIXEL_METRES.toFixed(1)}) / 8.0;
  vec2 away = abs(point.yz - ${(MAP_PIXEL_METRES / 2).toFixed(1)});
  float height = max(away.x, away.y) < place.z ? point.w : max(point.x, 0.0);
  elevation = point.x;
  at = offset + vec3(point.y, height, point.z);
  facing = vec3(slope.x, sqrt(max(0.0, 1.0 - dot(slope, slope))), slope.y);
  tint = tints[clamp(int(climate) - ${FIRST_CLIMATE}, 0, ${CLIMATE_COUNT - 1})];
  air = airBefore(at);
  gl_Position = matrix * vec4(at, 1.0);
}`;

/**
 * Noise shifts the snow line, so its edge is ragged; snow is full 70 m above it. Ground at or
 * below 0 is water and takes 80% of its colour from the mirrored sky. The `.0` after the snow
 * line's values makes them floats in GLSL, so they must be whole numbers.
 */
const FRAGMENT = `${LIGHT_GLSL}
uniform mediump sampler2D noiseMap;
in vec3 at;
in vec3 facing;
in vec3 tint;
in float elevation;
in vec4 air;
in vec2 region;
out vec4 shownColour;

void main() {
  vec3 normal = normalize(facing);
  float patches = texture(noiseMap, region * 3.0).r;
  // Woods and clearings, then bare rock, then snow.
  vec3 albedo = tint * (0.6 + 0.9 * patches);
  albedo = mix(albedo, vec3(0.17, 0.16, 0.15), smoothstep(0.93, 0.8, normal.y) * 0.8);
  albedo = mix(albedo, vec3(0.74, 0.79, 0.88), smoothstep(0.0, 70.0, elevation - ${SNOW_LINE.from}.0 - ${SNOW_LINE.patches}.0 * patches));
  vec3 light = skylightOn(normal) + sunlight.rgb * max(dot(normal, source.xyz), 0.0);
  vec3 colour = albedo * light;
  if (elevation <= 0.0) {
    vec3 bounced = normalize(at * vec3(1.0, -1.0, 1.0));
    vec3 above = mix(skyColour(bounced), fromAbove.rgb * 0.9, fromAbove.w * 0.4);
    colour = mix(vec3(0.02, 0.08, 0.12) * light, above, 0.8);
  }
  shownColour = vec4(shown(mix(colour, air.rgb, air.a)), 1.0);
}`;

/**
 * Radians beyond the edge of the view in which a sector still counts as visible: the eye is not exactly in the
 * middle, and turns a little before the next check.
 */
const MARGIN = Math.PI / FAR_LAND_SECTORS + 0.35;

/**
 * Keeps the land itself and not only its buffers, so that `restore` can upload it again. `show`
 * must come before `draw`, which does nothing without land.
 */
export class FarLandPass {
  readonly #gpu: Gpu;
  #program!: Program;
  #land: FarLand | null = null;
  readonly #origin: MutableVec3 = [0, 0, 0];
  #vao: WebGLVertexArrayObject | null = null;
  #buffers: readonly WebGLBuffer[] = [];
  /** Value of the `place` uniform, reused to avoid garbage. */
  readonly #place = new Float32Array(3);
  /** The season of the `tints` uniform. */
  #season: Season | null = null;
  readonly #inSight = new DrawList();
  /** `version` of the view that `#inSight` was found for. */
  #look = 0;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  /**
   * Builds everything on the GPU anew, as is needed after a lost context. The old handles are
   * dropped first, so that `#upload` does not try to delete them. Clearing the season makes the
   * next draw fill the new program's `tints`.
   */
  restore(): void {
    this.#program = new Program(this.#gpu.gl, 'far land', VERTEX, FRAGMENT);
    this.#season = null;
    this.#vao = null;
    this.#buffers = [];
    if (this.#land) this.#upload(this.#land);
  }

  get hasLand(): boolean {
    return this.#land !== null;
  }

  /** Shows this land. `origin` is the south-west corner of the middle map pixel. */
  show(land: FarLand, origin: Vec3): void {
    this.#land = land;
    // Another land has other sectors, so the list must be found again even if the view has not
    // changed.
    this.#look = 0;
    for (const axis of [0, 1, 2] as const) this.#origin[axis] = origin[axis];
    this.#upload(land);
  }

  #upload({ vertices, indices }: FarLand): void {
    const { gl } = this.#gpu;
    gl.deleteVertexArray(this.#vao);
    for (const buffer of this.#buffers) gl.deleteBuffer(buffer);
    this.#vao = gl.createVertexArray();
    this.#gpu.bindVertexArray(this.#vao);
    const points = gl.createBuffer();
    gl.bindBuffer(gl.ARRAY_BUFFER, points);
    gl.bufferData(gl.ARRAY_BUFFER, vertices, gl.STATIC_DRAW);
    const corners = gl.createBuffer();
    // The vertex array stores this binding, so it must be bound by now, and unbound before other
    // code binds its own indices.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, corners);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, indices, gl.STATIC_DRAW);
    describeVertices(gl, FAR_LAND_VERTICES);
    this.#gpu.bindVertexArray(null);
    this.#buffers = [points, corners];
  }

  offsetOrigin(dx: number, dz: number): void {
    // The vertices are relative to the origin, so nothing is uploaded again.
    this.#origin[0] += dx;
    this.#origin[2] += dz;
  }

  /** `near`: map pixels around the eye's own that have detailed land. */
  draw(view: View, season: Season, near: number): void {
    const land = this.#land;
    if (!land) return;
    const program = this.#program;
    program.use();
    program.setUniform('offset', view.fromEye(this.#origin));
    const place = this.#place;
    // Whole steps of 8 map pixels would only shift the noise by full repeats, so the remainder is
    // enough. The second index runs against z and is flipped: 18 gives 7 - 2 = 5.
    place[0] = land.px % 8;
    place[1] = 7 - (land.py % 8);
    // Measured from the middle of the middle map pixel. With `near` 1 the detailed land ends at
    // 1.5 map pixels and the other height at 1.4, so the two lands overlap a little.
    place[2] = (near + 0.4) * MAP_PIXEL_METRES;
    program.setUniform('place', place);
    // Needs the program in use, since `uniform3fv` writes to the current one.
    this.#setTints(season);
    this.#gpu.bindVertexArray(this.#vao);
    if (view.version !== this.#look) this.#findSectors(land, view);
    this.#gpu.drawList(this.#inSight);
  }

  #findSectors(land: FarLand, view: View): void {
    this.#look = view.version;
    const ahead = Math.atan2(view.forward[0]!, view.forward[2]!);
    // Looking steeply up or down, the view has all directions.
    const wide = Math.abs(view.forward[1]!) > 0.6 ? Math.PI : Math.atan(view.tanX) * 1.15 + MARGIN;
    const inSight = this.#inSight;
    inSight.clear();
    for (let sector = 0; sector < FAR_LAND_SECTORS; sector++) {
      const middle = ((sector + 0.5) / FAR_LAND_SECTORS) * Math.PI * 2;
      // Comparing cosines avoids the jump at a full turn: 350 and 5 degrees are 15 apart. The cap
      // at pi is needed because a cosine rises again beyond it; at pi no sector is skipped.
      if (Math.cos(middle - ahead) < Math.cos(Math.min(wide, Math.PI))) continue;
      // `sectors` holds the first index of each sector and one more entry for the end. Starts of
      // 0, 300 and 450 give sector 1 the 150 indices from 300.
      const first = land.sectors[sector]!;
      inSight.add(first, land.sectors[sector + 1]! - first);
    }
  }

  #setTints(season: Season): void {
    // A uniform keeps its value in the program, so it is sent again only for another season or a
    // new program.
    if (season === this.#season) return;
    this.#season = season;
    const tints = new Float32Array(CLIMATE_COUNT * 3);
    for (let index = 0; index < CLIMATE_COUNT; index++) {
      // The order must match the shader, which subtracts `FIRST_CLIMATE` from the climate's code
      // to find its tint.
      const climate = (index + FIRST_CLIMATE) as Climate;
      const white = season === 'winter' ? (WHITE[climate] ?? 0) : 0;
      for (const channel of [0, 1, 2] as const) {
        // For mountains in winter, red is 0.12 * 0.15 + 0.6 * 0.85 = 0.528.
        tints[index * 3 + channel] = SUMMER[climate][channel] * (1 - white) + SNOW[channel] * white;
      }
    }
    this.#gpu.gl.uniform3fv(this.#program.uniformLocation('tints'), tints);
  }
}
