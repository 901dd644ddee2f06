/** Faint streaks that show the direction of the wind, animated by the shader: one small draw. */

import { type Air, fallIn } from '../../land/weather/weather';
import { CHANCE_GLSL } from '../gl/chanceGlsl';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';

const WISPS = 30;
/** Segments of a streak, so that it can bend. */
const SEGMENTS = 14;
/** Wind in metres per second at which the first streak appears, and at which all are shown. */
const BREEZE = 0.8;
const GALE = 5;

/** Each streak lives for some seconds in a box around the eye, and then starts at another place in it. */
const VERTEX = `${LIGHT_GLSL}
const float BOX = 26.0;
out vec2 within;
out float seen;

${CHANCE_GLSL}

void main() {
  uint wisp = uint(gl_VertexID / ${SEGMENTS * 6});
  int piece = (gl_VertexID / 6) % ${SEGMENTS};
  int corner = gl_VertexID % 6;
  float side = corner == 1 || corner > 3 ? 1.0 : -1.0;
  float ahead = corner == 2 || corner == 3 || corner == 5 ? 1.0 : 0.0;
  float along = (float(piece) + ahead) / ${SEGMENTS}.0;

  float lasts = 3.5 + 3.0 * chance(wisp + 7919u);
  float lived = eye.w / lasts + chance(wisp);
  uint life = wisp * 4099u + uint(floor(lived));
  float age = fract(lived);
  vec3 dice = vec3(chance(life), chance(life + 7919u), chance(life + 104729u));

  float speed = length(weather.xy);
  vec3 way = vec3(weather.x, 0.0, weather.y) / max(speed, 0.01);
  vec3 at = dice * BOX + way * (speed * lasts * age);
  // Keeps its place in the world when the eye moves sideways; its height counts from the eye.
  at.xz = mod(at.xz - eye.xz, BOX) - BOX * 0.5;
  at.y = mix(-1.1, 2.6, dice.y);
  float far = length(at);
  float reach = 2.2 + speed * 0.3;
  float bend = along * 5.0 + dice.x * 6.28 + eye.w * 1.1;
  at += way * (along - 0.5) * reach;
  at += vec3(-way.z, 0.0, way.x) * sin(bend) * 0.16 + vec3(0.0, cos(bend * 0.8) * 0.12, 0.0);

  vec3 across = normalize(cross(at, way) + 0.0001);
  at += across * side * 0.022 * (1.0 + far * 0.05);
  within = vec2(side, along);
  seen = smoothstep(BOX * 0.5, BOX * 0.3, far) * smoothstep(1.5, 3.5, far) * sin(age * 3.1416);
  gl_Position = matrix * vec4(at, 1.0);
}`;

const FRAGMENT = `${LIGHT_GLSL}
in vec2 within;
in float seen;
out vec4 shownColour;

void main() {
  vec3 light = fromAbove.rgb * 1.4 + sunlight.rgb * 0.4;
  float soft = (1.0 - abs(within.x)) * sin(within.y * 3.1416);
  shownColour = vec4(shown(light), soft * seen * 0.5);
}`;

export class Wisps {
  readonly #gpu: Gpu;
  #program!: Program;
  #empty!: WebGLVertexArrayObject;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    this.#program = new Program(this.#gpu.gl, 'wisps', VERTEX, FRAGMENT);
    this.#empty = this.#gpu.gl.createVertexArray();
  }

  /** Hidden in rain or snow, which show the wind already. */
  draw(air: Air): void {
    const share = Math.min(1, (air.wind - BREEZE) / (GALE - BREEZE)) * (1 - Math.min(1, fallIn(air) * 4));
    const count = Math.ceil(WISPS * share);
    if (count <= 0) return;
    this.#gpu.setDrawState(DRAW_STATES.film);
    this.#gpu.bindVertexArray(this.#empty);
    this.#program.use();
    this.#gpu.drawTriangles(count * SEGMENTS * 6);
  }
}
