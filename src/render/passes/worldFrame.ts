/** The framebuffer that the world is drawn into, and its copy to the canvas. */

import { DRAW_STATES, type Gpu } from '../gl/gpu';
import { Program, TEXTURE_UNIT } from '../gl/program';
import type { Look } from '../types';

/** Rows of the classic look; its columns follow from the window's shape. */
const CLASSIC_ROWS = 240;

const PRESENT_VERTEX = `
out vec2 place;

void main() {
  vec2 point = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  place = point * 0.5 + 0.5;
  gl_Position = vec4(point, 0.0, 1.0);
}`;

/**
 * Bloom comes first, then the classic palette, then brightness. Glow is scaled by what is left up
 * to 1: 0.8 with a glow of 0.5 at full strength becomes 0.9. The dither pattern moves a colour by
 * at most 0.014 either way before the lookup, so that smooth areas break up between neighbouring
 * entries. Brightness is an exponent of `1 / look.z`: at 2, a value of 0.25 becomes 0.5. It must
 * not be 0.
 */
const PRESENT_FRAGMENT = `
uniform mediump sampler2D pictureMap;
uniform mediump sampler3D lookupMap;
uniform mediump sampler2D glowMap;
uniform mediump sampler2D shaftMap;
uniform vec3 look; // classic look, bloom, brightness
in vec2 place;
out vec4 shownColour;

const mat4 DITHER = mat4(0.0, 12.0, 3.0, 15.0, 8.0, 4.0, 11.0, 7.0, 2.0, 14.0, 1.0, 13.0, 10.0, 6.0, 9.0, 5.0);

void main() {
  vec3 colour = texture(pictureMap, place).rgb;
  if (look.y > 0.0) {
    vec3 glow = texture(glowMap, place).rgb * 0.5 + texture(shaftMap, place).rgb;
    colour += glow * look.y * (1.0 - colour);
  }
  if (look.x > 0.0) {
    ivec2 pixel = ivec2(place * vec2(textureSize(pictureMap, 0)));
    float step = (DITHER[pixel.x & 3][pixel.y & 3] - 7.5) / 16.0;
    colour = texture(lookupMap, clamp(colour + step * 0.03, 0.0, 1.0)).rgb;
  }
  shownColour = vec4(pow(colour, vec3(1.0 / look.z)), 1.0);
}`;

export class WorldFrame {
  /**
   * Size that the world is drawn at, which can differ from the canvas. Valid after `fit`.
   */
  width = 1;
  height = 1;
  readonly #gpu: Gpu;
  #program!: Program;
  #framebuffer!: WebGLFramebuffer;
  #colour: WebGLTexture | null = null;
  #depth: WebGLRenderbuffer | null = null;
  #empty!: WebGLVertexArrayObject;
  #classic = false;
  #brightness = 1;
  /** Without any effect, the frame is drawn to the canvas directly. */
  #isDirect = false;
  /** Value of the `look` uniform, reused to avoid garbage. */
  readonly #look = new Float32Array(3);

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
    this.restore();
  }

  /**
   * Drops the old handles and forgets the size. The next `fit` makes a new colour and depth
   * buffer, unless the frame is direct.
   */
  restore(): void {
    const { gl } = this.#gpu;
    this.#program = new Program(gl, 'present', PRESENT_VERTEX, PRESENT_FRAGMENT);
    this.#framebuffer = gl.createFramebuffer();
    this.#empty = gl.createVertexArray();
    this.#colour = null;
    this.#depth = null;
    this.width = 0;
  }

  /**
   * Call it before `begin`: it chooses between canvas and framebuffer, and `present` relies on the
   * same choice.
   */
  fit(canvasWidth: number, canvasHeight: number, look: Look): void {
    this.#brightness = look.brightness;
    this.#isDirect = look.scale === 1 && look.style !== 'classic' && look.brightness === 1 && !look.bloom;
    const classic = look.style === 'classic';
    // The classic look takes its scale from the rows: a canvas of 1920 by 1080 gives 240 / 1080,
    // so 427 by 240 pixels. The `min` keeps a canvas with fewer than 240 rows at its own size.
    const scale = classic ? Math.min(1, CLASSIC_ROWS / canvasHeight) : look.scale;
    const width = Math.max(1, Math.round(canvasWidth * scale));
    const height = Math.max(1, Math.round(canvasHeight * scale));
    // The style counts too, because it can ask for another filter at the same size.
    const isSame = width === this.width && height === this.height && classic === this.#classic;
    this.width = width;
    this.height = height;
    this.#classic = classic;
    // A direct frame needs no target, so its memory is given back as well.
    if (this.#colour && (this.#isDirect || !isSame)) this.#releaseTarget();
    if (!this.#isDirect && !this.#colour) this.#create(width, height, classic || scale === 1);
  }

  /**
   * Keeps the framebuffer itself; `#create` attaches the new buffers to it.
   */
  #releaseTarget(): void {
    const { gl } = this.#gpu;
    gl.deleteTexture(this.#colour);
    gl.deleteRenderbuffer(this.#depth);
    this.#colour = this.#depth = null;
  }

  #create(width: number, height: number, isSharp: boolean): void {
    const { gl } = this.#gpu;
    this.#colour = gl.createTexture();
    this.#gpu.activate(TEXTURE_UNIT.picture);
    gl.bindTexture(gl.TEXTURE_2D, this.#colour);
    gl.texStorage2D(gl.TEXTURE_2D, 1, gl.RGBA8, width, height);
    // Nearest keeps the classic pixels square when they are enlarged, and is exact when frame and
    // canvas are the same size. Other scales are smoothed.
    const filter = isSharp ? gl.NEAREST : gl.LINEAR;
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    this.#depth = gl.createRenderbuffer();
    gl.bindRenderbuffer(gl.RENDERBUFFER, this.#depth);
    gl.renderbufferStorage(gl.RENDERBUFFER, gl.DEPTH_COMPONENT24, width, height);
    // The two attachments below go to the framebuffer that is bound, so the target is set first.
    this.#gpu.setTarget(this.#framebuffer, width, height);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, this.#colour, 0);
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.RENDERBUFFER, this.#depth);
  }

  /** Starts a frame. The colour, as the screen shows it, is the background. */
  begin(red: number, green: number, blue: number): void {
    // `null` is the canvas. A direct frame has a scale of 1, so its size is also the canvas's.
    this.#gpu.setTarget(this.#isDirect ? null : this.#framebuffer, this.width, this.height);
    this.#gpu.clear(red, green, blue);
  }

  /**
   * Null while the frame is drawn directly, so check it before passing it on to a pass that reads
   * the picture.
   */
  get texture(): WebGLTexture | null {
    return this.#colour;
  }

  /** `glow` is the strength of the bound bloom textures, 0 to 1. */
  present(canvasWidth: number, canvasHeight: number, glow: number): void {
    if (this.#isDirect) return;
    const { gl } = this.#gpu;
    // Reached if the frame is merely scaled, or if bloom is allowed but has no strength at the
    // moment.
    if (glow === 0 && !this.#classic && this.#brightness === 1) {
      this.#copy(canvasWidth, canvasHeight);
      return;
    }
    this.#gpu.setTarget(null, canvasWidth, canvasHeight);
    this.#gpu.setDrawState(DRAW_STATES.screen);
    this.#gpu.activate(TEXTURE_UNIT.picture);
    gl.bindTexture(gl.TEXTURE_2D, this.#colour);
    this.#gpu.bindVertexArray(this.#empty);
    this.#program.use();
    this.#look[0] = Number(this.#classic);
    this.#look[1] = glow;
    this.#look[2] = this.#brightness;
    this.#program.setUniform('look', this.#look);
    this.#gpu.drawTriangles(3);
  }

  /** Copies or scales without a program if no effect is on. */
  #copy(canvasWidth: number, canvasHeight: number): void {
    const { gl } = this.#gpu;
    const { width, height } = this;
    const filter = width === canvasWidth && height === canvasHeight ? gl.NEAREST : gl.LINEAR;
    // Moves just the draw side to the canvas. The blit reads from the framebuffer bound for
    // reading, so the world's must still be bound there when this is called.
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, null);
    gl.blitFramebuffer(0, 0, width, height, 0, 0, canvasWidth, canvasHeight, gl.COLOR_BUFFER_BIT, filter);
    // The bind above went past `Gpu`, so the canvas is set through it too, with its size.
    this.#gpu.setTarget(null, canvasWidth, canvasHeight);
  }
}
