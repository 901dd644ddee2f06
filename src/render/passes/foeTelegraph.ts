/** Marks on the ground where a foe's attack will land, and how soon. */

import type { Vec3 } from '../../core/units';
import type { Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import type { View } from '../view';

export interface FoeTelegraph {
  /** The foe's feet. */
  readonly position: Vec3;
  readonly yaw: number;
  /** Reach of the attack in metres. */
  readonly reach: number;
  /** Angle of the attack in radians; 2π for a ring. */
  readonly sweep: number;
  /** Metres to the next wall in each of `SECTORS` sectors, counted from the yaw: walls stop the attack. */
  readonly reaches?: readonly number[];
  /** Metres that the ground rises for each metre to the east and to the north. */
  readonly slope: readonly [east: number, north: number];
  /** 0 when the foe begins, 1 when the attack lands. */
  readonly progress: number;
  /** It cannot be interrupted: drawn red and hatched. */
  readonly iron?: boolean;
}

const SECTORS = 8;

const VERTEX = `${LIGHT_GLSL}
uniform vec3 offset;
uniform float reach;
uniform vec2 slope;
out vec3 at;
out vec2 within;

void main() {
  within = vec2(gl_VertexID & 1, (gl_VertexID >> 1) & 1) * 2.0 - 1.0;
  vec2 aside = within * reach;
  at = offset + vec3(aside.x, 0.07 + dot(aside, slope), aside.y);
  gl_Position = matrix * vec4(at * 0.995, 1.0);
}`;

const FRAGMENT = `${LIGHT_GLSL}
uniform float reach;
uniform float reaches[${SECTORS}];
uniform vec4 blow; // yaw, half the sweep, progress, 1 if it cannot be interrupted
in vec3 at;
in vec2 within;
out vec4 shownColour;

void main() {
  float far = length(within);
  float turn = atan(within.x, within.y) - blow.x;
  int sector = int(mod(round(turn / 6.2831853 * ${SECTORS}.0), ${SECTORS}.0));
  if (far * reach > reaches[sector]) discard;
  turn = abs(mod(turn + 3.14159265, 6.2831853) - 3.14159265);
  if (far > 1.0 || turn > blow.y) discard;
  // Fills outwards from the foe behind a bright front. The rim is visible from the start.
  float front = smoothstep(0.05, 0.0, abs(far - blow.z));
  float filled = smoothstep(blow.z + 0.03, blow.z - 0.03, far);
  float rim = max(smoothstep(0.93, 0.97, far), blow.y < 3.1 ? smoothstep(blow.y - 0.05, blow.y - 0.02, turn) : 0.0);
  vec3 colour = mix(vec3(0.75, 0.2, 0.05), vec3(1.0, 0.45, 0.12), blow.z);
  if (blow.w > 0.5) {
    colour = mix(vec3(0.5, 0.01, 0.01), vec3(1.0, 0.05, 0.03), blow.z);
    filled *= 0.35 + step(0.5, fract((within.x + within.y) * 6.0));
  }
  shownColour = vec4(shown(throughAir(colour, at)), max(max(0.08 + 0.18 * filled, 0.5 * front), 0.75 * rim));
}`;

export class FoeTelegraphPass {
  readonly #gpu: Gpu;
  readonly #program: Program;
  readonly #empty: WebGLVertexArrayObject;
  readonly #reaches = new Float32Array(SECTORS);

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.#program = new Program(gpu.gl, 'telegraphs', VERTEX, FRAGMENT);
    this.#empty = gpu.gl.createVertexArray();
  }

  /** Call with blending on and depth writes off. */
  draw(telegraphs: readonly FoeTelegraph[], view: View): void {
    const { gl } = this.#gpu;
    const program = this.#program;
    program.use();
    this.#gpu.bindVertexArray(this.#empty);
    for (const { position, yaw, reach, reaches, slope, sweep, progress, iron } of telegraphs) {
      const [x, y, z] = position;
      gl.uniform3f(program.uniformLocation('offset'), x - view.eye[0]!, y - view.eye[1]!, z - view.eye[2]!);
      gl.uniform1f(program.uniformLocation('reach'), reach);
      gl.uniform2f(program.uniformLocation('slope'), slope[0], slope[1]);
      for (let sector = 0; sector < SECTORS; sector++) this.#reaches[sector] = reaches?.[sector] ?? reach;
      gl.uniform1fv(program.uniformLocation('reaches'), this.#reaches);
      gl.uniform4f(program.uniformLocation('blow'), yaw, sweep / 2, progress, Number(iron === true));
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
      this.#gpu.drawCalls++;
    }
  }
}
