/** Bloom around bright pixels, and sun shafts through leaves and gates, both at a quarter of the frame's size. */

import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { Program, TEXTURE_UNIT } from '../gl/program';

/**
 * One triangle that covers the whole screen: its corners are (-1,-1), (3,-1) and (-1,3), and what
 * sticks out is clipped. On the visible part `place` runs from 0 to 1.
 */
const VERTEX = `
out vec2 place;

void main() {
  vec2 point = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  place = point * 0.5 + 0.5;
  gl_Position = vec4(point, 0.0, 1.0);
}`;

/** Keeps only bright pixels, averaged over those that become one. */
const BRIGHT = `
uniform mediump sampler2D pictureMap;
uniform vec2 texel;
in vec2 place;
out vec4 shownColour;

void main() {
  vec3 sum = vec3(0.0);
  for (int i = 0; i < 4; i++) {
    vec2 aside = vec2(float(i & 1), float(i >> 1)) * 2.0 - 1.0;
    vec3 colour = texture(pictureMap, place + aside * texel).rgb;
    float light = max(colour.r, max(colour.g, colour.b));
    sum += colour * smoothstep(0.8, 1.0, light);
  }
  shownColour = vec4(sum * 0.25, 1.0);
}`;

/**
 * Blurs along one axis, the one where `texel` is not 0. The weights add up to 1 (0.22 + 2 * 0.2 +
 * 2 * 0.12 + 2 * 0.07), so an even area keeps its brightness. The offsets lie between pixels,
 * where linear filtering mixes two of them in one lookup.
 */
const BOX = `
uniform mediump sampler2D pictureMap;
uniform vec2 texel;
in vec2 place;
out vec4 shownColour;

void main() {
  vec3 sum = texture(pictureMap, place).rgb * 0.22;
  sum += (texture(pictureMap, place + texel * 1.4).rgb + texture(pictureMap, place - texel * 1.4).rgb) * 0.2;
  sum += (texture(pictureMap, place + texel * 3.3).rgb + texture(pictureMap, place - texel * 3.3).rgb) * 0.12;
  sum += (texture(pictureMap, place + texel * 5.3).rgb + texture(pictureMap, place - texel * 5.3).rgb) * 0.07;
  shownColour = vec4(sum, 1.0);
}`;

/** Smears the bright sky away from the sun. Things in front of it leave dark rays. */
const SHAFT = `
uniform mediump sampler2D pictureMap;
uniform vec3 sunPlace; // on the screen, 0 to 1; z: strength
in vec2 place;
out vec4 shownColour;

void main() {
  vec2 step = (sunPlace.xy - place) / 20.0;
  vec3 sum = vec3(0.0);
  float weight = 1.0;
  for (int i = 0; i < 16; i++) {
    sum += texture(pictureMap, place + step * float(i)).rgb * weight;
    weight *= 0.9;
  }
  shownColour = vec4(sum * 0.085 * sunPlace.z, 1.0);
}`;

interface Target {
  readonly texture: WebGLTexture;
  readonly framebuffer: WebGLFramebuffer;
}

/**
 * `emitDraws` rises by one with each pass: 4 for a `draw` with shafts, 3 without. `draw` does not
 * set it back, `blank` does.
 */
export interface PostFxStatistics {
  emitDraws: number;
  glares: number;
  shafts: boolean;
}

export class PostFxPipeline {
  readonly statistics: PostFxStatistics = { emitDraws: 0, glares: 0, shafts: false };
  readonly #gpu: Gpu;
  #programs!: { readonly bright: Program; readonly box: Program; readonly shaft: Program };
  #bloom: Target | null = null;
  /**
   * Holds the picture between the two blur passes, because a pass cannot read the texture that it
   * draws into.
   */
  #spare: Target | null = null;
  #shaft: Target | null = null;
  #empty!: WebGLVertexArrayObject;
  #width = 0;
  #height = 0;
  /** The targets are black. */
  #blank = false;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  restore(): void {
    const { gl } = this.#gpu;
    this.#programs = {
      bright: new Program(gl, 'bright', VERTEX, BRIGHT),
      box: new Program(gl, 'box', VERTEX, BOX),
      shaft: new Program(gl, 'shaft', VERTEX, SHAFT),
    };
    this.#empty = gl.createVertexArray();
    // A fitted size is at least 1, so 0 never matches and the next `#fit` makes new targets.
    this.#width = 0;
    this.#bloom = null;
  }

  /**
   * Makes the targets again if the quarter size has changed. The shift rounds down, so 1923
   * becomes 480, and a side below 4 would become 0 without the `max`. Storage from `texStorage2D`
   * cannot be resized, so the old textures are deleted and replaced.
   */
  #fit(width: number, height: number): void {
    const w = Math.max(1, width >> 2);
    const h = Math.max(1, height >> 2);
    if (w === this.#width && h === this.#height) return;
    for (const target of [this.#bloom, this.#spare, this.#shaft]) {
      if (!target) continue;
      this.#gpu.gl.deleteTexture(target.texture);
      this.#gpu.gl.deleteFramebuffer(target.framebuffer);
    }
    this.#width = w;
    this.#height = h;
    this.#bloom = this.#createTarget();
    this.#spare = this.#createTarget();
    this.#shaft = this.#createTarget();
  }

  /**
   * Reads `#width` and `#height`, so `#fit` sets them first. It changes the bound texture and the
   * target.
   */
  #createTarget(): Target {
    const { gl } = this.#gpu;
    const texture = gl.createTexture();
    this.#gpu.activate(TEXTURE_UNIT.picture);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, this.#width, this.#height);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    // Without clamping, the blur would bring in light from the opposite edge of the screen.
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    const framebuffer = gl.createFramebuffer();
    this.#gpu.setTarget(framebuffer, this.#width, this.#height);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
    return { texture, framebuffer };
  }

  /** `sun` is its position on the screen, 0 to 1, and its strength: 0 if it is not in view. */
  draw(picture: WebGLTexture, width: number, height: number, sun: readonly [number, number, number]): void {
    const { gl } = this.#gpu;
    // Comes before any other state is set, since new targets change the bindings.
    this.#fit(width, height);
    this.#blank = false;
    const [bloom, spare, shaft] = [this.#bloom!, this.#spare!, this.#shaft!];
    this.#gpu.setDrawState(DRAW_STATES.screen);
    this.#gpu.bindVertexArray(this.#empty);
    // The step is one pixel of the full frame, not of the target: the four lookups fall at 1 and 3
    // within the four pixels that become one.
    this.#pass(this.#programs.bright, picture, bloom, 1 / width, 1 / height);
    this.statistics.shafts = sun[2] > 0;
    // The rays are made while `bloom` still holds the sharp bright pixels; the box passes below
    // overwrite it. With no sun the target is cleared instead, because `bind` hands it out in
    // either case and old rays would stay.
    if (sun[2] > 0) {
      this.#programs.shaft.use();
      // A uniform goes to the program in use, hence the `use` before it, although `#pass` calls it
      // as well.
      gl.uniform3f(this.#programs.shaft.uniformLocation('sunPlace'), ...sun);
      this.#pass(this.#programs.shaft, bloom.texture, shaft, 0, 0);
    } else this.#clear(shaft);
    // Across into `spare`, then down and back into `bloom`, where `bind` expects the result.
    this.#pass(this.#programs.box, bloom.texture, spare, 1 / this.#width, 0);
    this.#pass(this.#programs.box, spare.texture, bloom, 0, 1 / this.#height);
  }

  /**
   * Relies on the draw state and the empty vertex array that `draw` has set. `texelX` and `texelY`
   * are ignored by the shaft program, which has no such uniform.
   */
  #pass(program: Program, from: WebGLTexture, to: Target, texelX: number, texelY: number): void {
    const { gl } = this.#gpu;
    program.use();
    gl.uniform2f(program.uniformLocation('texel'), texelX, texelY);
    this.#gpu.setTarget(to.framebuffer, this.#width, this.#height);
    this.#gpu.activate(TEXTURE_UNIT.picture);
    gl.bindTexture(gl.TEXTURE_2D, from);
    this.#gpu.drawTriangles(3);
    this.statistics.emitDraws++;
  }

  #clear({ framebuffer }: Target): void {
    this.#gpu.setTarget(framebuffer, this.#width, this.#height);
    this.#gpu.clear(0, 0, 0);
  }

  /** Clears the targets, so that nothing is left for the next frame. */
  blank(width: number, height: number): void {
    this.#fit(width, height);
    // Right even if `#fit` has just made new targets: WebGL fills new storage with zeros, so they
    // are black already.
    if (this.#blank) return;
    this.#blank = true;
    Object.assign(this.statistics, { emitDraws: 0, glares: 0, shafts: false });
    for (const target of [this.#bloom, this.#spare, this.#shaft]) if (target) this.#clear(target);
  }

  /** Binds the results for `WorldFrame.present`. */
  bind(): void {
    const { gl } = this.#gpu;
    this.#gpu.activate(TEXTURE_UNIT.glow);
    gl.bindTexture(gl.TEXTURE_2D, this.#bloom?.texture ?? null);
    this.#gpu.activate(TEXTURE_UNIT.shaft);
    gl.bindTexture(gl.TEXTURE_2D, this.#shaft?.texture ?? null);
  }
}
