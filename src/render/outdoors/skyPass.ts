/**
 * Draws the sun, both moons, stars, clouds and shooting stars. Call after everything solid: the sky fills what is
 * left.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import type { Vec3 } from '../../core/units';
import { noiseAt } from '../../land/ground/noise';
import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { Program } from '../gl/program';
import type { FrameLight } from '../lights/frameLight';
import type { Look } from '../types';
import type { View } from '../view';
import type { Daylight } from './daylight';
import { meteorTimes } from './enhancedSky';
import {
  MASSER_SIZE,
  METEOR_FRAGMENT,
  METEOR_VERTEX,
  SKY_VERTEX,
  STAR_COUNT,
  STAR_FRAGMENT,
  STAR_VERTEX,
  skyFragment,
} from './skyGlsl';

/** Real seconds that a shooting star is visible. */
const METEOR_SECONDS = 0.9;

/**
 * Both values are built into the shader source, so a change needs new programs.
 */
type SkyLook = Pick<Look, 'clouds' | 'deepSky'>;

/**
 * Owns the programs and one vertex array, which the dome binds and the stars and the streak then
 * reuse. Shooting stars are found and aged while the night is drawn, so drawDome alone leaves them
 * as they are.
 */
export class SkyPass {
  readonly #gpu: Gpu;
  /** By day, and if moons or stars are in view. */
  #skies!: readonly [day: Program, night: Program];
  /**
   * Has a value before the constructor calls restore, which builds the skies from it.
   */
  #look: SkyLook = { clouds: 1, deepSky: false };
  #stars!: Program;
  #meteor!: Program;
  /** A triangle over the whole view. */
  #corners!: WebGLVertexArrayObject;
  /**
   * Game hour up to which shooting stars were looked for. NaN fails the comparison in
   * #watchMeteors, so the first check starts at the present hour.
   */
  #checkedUntil = Number.NaN;
  /**
   * Real seconds since the streak began. Infinity means none is visible, and adding to it changes
   * nothing.
   */
  #meteorAge = Infinity;
  #meteorSeed = 0;
  readonly #head = new Float32Array(3);
  readonly #tail = new Float32Array(3);

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    const { gl } = this.#gpu;
    this.#createSkies();
    this.#stars = new Program(gl, 'stars', STAR_VERTEX, STAR_FRAGMENT);
    this.#meteor = new Program(gl, 'meteor', METEOR_VERTEX, METEOR_FRAGMENT);
    this.#corners = gl.createVertexArray();
    this.#gpu.bindVertexArray(this.#corners);
    // The element buffer binding belongs to the bound vertex array, so this has to come between
    // the two bindVertexArray calls.
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, Uint32Array.of(0, 1, 2), gl.STATIC_DRAW);
    this.#gpu.bindVertexArray(null);
  }

  #createSkies(): void {
    const { clouds, deepSky: highClouds } = this.#look;
    const create = (night: boolean) =>
      new Program(this.#gpu.gl, 'sky', SKY_VERTEX, skyFragment({ clouds, highClouds, night }));
    // Both are built at once, so nightfall does not have to wait for a compiler.
    this.#skies = [create(false), create(true)];
  }

  set look({ clouds, deepSky }: SkyLook) {
    // Setting the same look again costs nothing; otherwise both programs would be compiled anew.
    if (clouds === this.#look.clouds && deepSky === this.#look.deepSky) return;
    this.#look = { clouds, deepSky };
    for (const program of this.#skies) program.release();
    this.#createSkies();
  }

  draw({ daylight: light }: FrameLight, view: View, minutes: number, seconds: number): void {
    // A moon in view needs the night program even by day, when no stars are drawn.
    this.drawDome(light.stars > 0 || sees(view, light.masser) || sees(view, light.secunda));
    if (light.stars > 0.01) this.#drawNight(light, minutes, seconds);
  }

  /** The sky without stars. Under water it is the water in the distance. */
  drawDome(night = false): void {
    this.#gpu.bindVertexArray(this.#corners);
    this.#skies[night ? 1 : 0].use();
    // Indexed, as most draws: another kind of GL call costs more than this draw.
    this.#gpu.drawIndexed32(3, 0);
  }

  #drawNight(light: Daylight, minutes: number, seconds: number): void {
    const { gl } = this.#gpu;
    this.#gpu.setDrawState(DRAW_STATES.stars);
    this.#stars.use();
    // A whole day is one turn: 360 minutes give a quarter, 1.57 radians. The jump back to 0 at
    // midnight is not seen, as a full turn changes nothing.
    gl.uniform1f(
      this.#stars.uniformLocation('turned'),
      ((minutes % MINUTES_PER_DAY) / MINUTES_PER_DAY) * Math.PI * 2,
    );
    gl.drawArrays(gl.POINTS, 0, STAR_COUNT);
    // Counted by hand, because this draw goes straight to gl.
    this.#gpu.drawCalls++;
    this.#watchMeteors(minutes);
    if (this.#meteorAge < METEOR_SECONDS) this.#drawMeteor(light.stars);
    // Added after drawing, so a new streak starts at progress 0.
    this.#meteorAge += seconds;
  }

  #watchMeteors(minutes: number): void {
    const hour = minutes / 60;
    // After a jump in time, stars that fell meanwhile are skipped.
    const since = Math.abs(hour - this.#checkedUntil) < 0.25 ? this.#checkedUntil : hour;
    // Waits until 0.01 hours, or 36 game seconds, have passed: from 22.000 it skips 22.005 and
    // checks at 22.012. Equal hours go on, so that the first check and a jump in time set
    // #checkedUntil.
    if (hour - since < 0.01 && hour !== since) return;
    const [fall] = meteorTimes('heavens', since, hour);
    this.#checkedUntil = hour;
    if (fall === undefined) return;
    this.#meteorAge = 0;
    this.#meteorSeed = fall;
  }

  #drawMeteor(stars: number): void {
    const { gl } = this.#gpu;
    const seed = this.#meteorSeed * 97;
    const bearing = noiseAt(seed, 0.5, 1) * Math.PI * 6;
    const progress = this.#meteorAge / METEOR_SECONDS;
    point(this.#head, bearing + progress * 0.5, 0.9 - progress * 0.35);
    // The tail waits until progress 0.35 and then follows at the head's speed, so the streak grows
    // and then keeps its length. At 0.6 the head has turned by 0.3 radians and the tail by 0.125.
    point(
      this.#tail,
      bearing + Math.max(0, progress - 0.35) * 0.5,
      0.9 - Math.max(0, progress - 0.35) * 0.35,
    );
    this.#meteor.use();
    gl.uniform3fv(this.#meteor.uniformLocation('head'), this.#head);
    gl.uniform3fv(this.#meteor.uniformLocation('tail'), this.#tail);
    gl.uniform1f(this.#meteor.uniformLocation('fade'), stars * Math.sin(progress * Math.PI));
    this.#gpu.drawTriangles(6);
  }
}

/** Whether a moon may be in view. */
function sees({ forward, tanX, tanY }: View, moon: Vec3): boolean {
  const ahead = moon[0] * forward[0]! + moon[1] * forward[1]! + moon[2] * forward[2]!;
  // The angle from the middle of the view to its corner, plus two radii of the larger moon. With
  // tangents 1 and 0.5 that is 0.841 + 0.104 radians, so the dot product must pass 0.586.
  return ahead > Math.cos(Math.atan(Math.hypot(tanX, tanY)) + MASSER_SIZE * 2);
}

function point(out: Float32Array, bearing: number, height: number): void {
  out[0] = Math.sin(bearing) * Math.cos(height);
  out[1] = Math.sin(height);
  out[2] = Math.cos(bearing) * Math.cos(height);
}
