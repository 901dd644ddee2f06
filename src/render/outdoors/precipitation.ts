/** Rain and snow around the eye, animated by the shader: one draw for each. */

import { type Air, FALLS, type Fall, fallIn } from '../../land/weather/weather';
import { CHANCE_GLSL } from '../gl/chanceGlsl';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { LIGHT_GLSL } from '../gl/lightGlsl';
import { Program } from '../gl/program';
import type { Falling } from '../types';

const DROPS = 4200;
/** Fine rain has thinner and longer drops, and this many times as many. */
const FINE_RAIN_FACTOR = 2;
const RAIN = {
  plain: { width: 0.006, length: 0.24, gusts: 0 },
  fine: { width: 0.0035, length: 0.34, gusts: 0.6 },
} as const;
/** How far snowflakes drift sideways. */
const DRIFT = { plain: 0.5, fine: 1.4 } as const;

interface Grains {
  /** Number in the heaviest rain or snow. */
  readonly count: number;
  /** Half the width in metres of the smallest and the largest, and half the length of a streak. */
  readonly width: readonly [smallest: number, largest: number];
  readonly length: number;
  /** Strength of gusts; for flakes how far they drift sideways. */
  readonly aside: number;
  readonly isFlake: boolean;
}

const GRAINS: Readonly<Record<Fall, (falling: Falling) => Grains>> = {
  rain({ fineRain }) {
    const { width, length, gusts } = fineRain ? RAIN.fine : RAIN.plain;
    const count = fineRain ? DROPS * FINE_RAIN_FACTOR : DROPS;
    return { count, width: [width, width], length, aside: gusts, isFlake: false };
  },
  snow: ({ flakes, flakeSize, fineSnow }) => ({
    count: flakes,
    width: flakeSize,
    length: 0,
    aside: fineSnow ? DRIFT.fine : DRIFT.plain,
    isFlake: true,
  }),
};

/** Each drop falls through a box around the eye. One that leaves at the bottom comes in at the top. */
const VERTEX = `${LIGHT_GLSL}
uniform float snowing;
uniform vec4 grain; // half the width of the smallest and the largest, half the length, gusts or drift
out vec2 within;
out float bright;

${CHANCE_GLSL}

void main() {
  uint drop = uint(gl_VertexID / 6);
  int corner = gl_VertexID % 6;
  vec2 side = vec2(corner == 1 || corner > 3 ? 1.0 : -1.0, corner == 2 || corner == 3 || corner == 5 ? 1.0 : -1.0);
  vec3 dice = vec3(chance(drop), chance(drop + 7919u), chance(drop + 104729u));
  float box = snowing > 0.0 ? 18.0 : 22.0;
  float fall = mix(11.0 + 3.0 * dice.z, 1.3 + 0.7 * dice.z, snowing);
  float gust = 1.0 + (1.0 - snowing) * grain.w * sin(eye.w * 0.9 + dice.z * 1.5);
  vec3 way = vec3(weather.x * 0.4 * gust, -fall, weather.y * 0.4 * gust);
  vec3 home = dice * box + way * eye.w;
  home.xz += snowing * sin(eye.w * 0.8 + dice.zx * 40.0) * grain.w;
  // Drops keep their place in the world when the eye moves.
  vec3 at = mod(home - eye.xyz, box) - box * 0.5;
  vec3 across = normalize(cross(at, vec3(0.0, 1.0, 0.0)) + 0.0001);
  float wide = mix(grain.x, grain.y, dice.z * dice.x);
  vec3 along = mix(normalize(way) * grain.z, vec3(0.0, wide, 0.0), snowing);
  at += across * side.x * wide * (1.0 + length(at) * 0.05) + along * side.y;
  within = side;
  float far = length(at);
  bright = smoothstep(box * 0.5, box * 0.3, far) * smoothstep(0.5, 1.4, far);
  gl_Position = matrix * vec4(at, 1.0);
}`;

const FRAGMENT = `${LIGHT_GLSL}
uniform float snowing;
uniform float square;
in vec2 within;
in float bright;
out vec4 shownColour;

void main() {
  float soft = snowing > 0.0 ? max(square, 1.0 - smoothstep(0.5, 1.0, length(within))) : 1.0 - abs(within.x);
  vec3 light = fromAbove.rgb * 1.5 + sunlight.rgb * 0.3 + vec3(towards.w);
  shownColour = vec4(shown(light * mix(vec3(0.8, 0.9, 1.0), vec3(1.0), snowing)), soft * bright * mix(0.34, 0.9, snowing));
}`;

export class Precipitation {
  readonly #gpu: Gpu;
  #program!: Program;
  #empty!: WebGLVertexArrayObject;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    this.#program = new Program(this.#gpu.gl, 'precipitation', VERTEX, FRAGMENT);
    this.#empty = this.#gpu.gl.createVertexArray();
  }

  draw(air: Air, falling: Falling): void {
    if (fallIn(air) < 0.02) return;
    const { gl } = this.#gpu;
    this.#gpu.setDrawState(DRAW_STATES.film);
    this.#gpu.bindVertexArray(this.#empty);
    this.#program.use();
    gl.uniform1f(this.#program.uniformLocation('square'), Number(falling.square));
    for (const fall of FALLS) {
      const { count, width, length, aside, isFlake } = GRAINS[fall](falling);
      const drawn = Math.floor(count * air[fall]);
      if (drawn === 0) continue;
      gl.uniform4f(this.#program.uniformLocation('grain'), width[0], width[1], length, aside);
      gl.uniform1f(this.#program.uniformLocation('snowing'), Number(isFlake));
      this.#gpu.drawTriangles(drawn * 6);
    }
  }
}
