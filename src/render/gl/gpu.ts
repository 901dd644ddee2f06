/** The WebGL context with its cached state, and the draw counts of the frame. */

import type { DrawList, InstancedDrawList } from './drawList';
import { forgetPrograms, TEXTURE_UNIT } from './program';

/** Culling, blending and depth state of a draw call. */
export interface DrawState {
  readonly cullsBackFaces: boolean;
  /** No blending, alpha blending, additive, or light that brightens what is there. */
  readonly blends: 'never' | 'over' | 'added' | 'lights';
  readonly depthWrite: boolean;
  readonly depthTest: boolean;
}

export const DRAW_STATES = {
  /** Closed meshes: their back faces are never seen. */
  solid: { cullsBackFaces: true, blends: 'never', depthWrite: true, depthTest: true },
  /** Sprites and land: one layer, seen from both sides. */
  thin: { cullsBackFaces: false, blends: 'never', depthWrite: true, depthTest: true },
  /** Shade, blood and falling rain. */
  film: { cullsBackFaces: false, blends: 'over', depthWrite: false, depthTest: true },
  /** Ghosts and glass. */
  clear: { cullsBackFaces: true, blends: 'over', depthWrite: false, depthTest: true },
  /** Light on the ground. */
  shine: { cullsBackFaces: false, blends: 'lights', depthWrite: false, depthTest: true },
  water: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: true },
  /** Shadows on the ground. Writes depth, so that overlapping triangles darken a pixel only once. */
  shadow: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: true },
  stars: { cullsBackFaces: false, blends: 'added', depthWrite: false, depthTest: true },
  /** The whole screen, or sprites in front of the eye. */
  screen: { cullsBackFaces: false, blends: 'never', depthWrite: true, depthTest: false },
  held: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: false },
} as const satisfies Record<string, DrawState>;

/** State of a new context. */
const INITIAL_STATE: DrawState = {
  cullsBackFaces: false,
  blends: 'never',
  depthWrite: true,
  depthTest: false,
};

/**
 * From this many draws on, one multi-draw call is cheaper for the script: it costs as much as two or three single
 * ones.
 */
const MULTI_DRAW_FROM = 4;

/** Number of mipmap levels, the full size included. */
export const levelsOf = (width: number, height: number): number =>
  Math.floor(Math.log2(Math.max(width, height))) + 1;

export class Gpu {
  readonly gl: WebGL2RenderingContext;
  /** The adapter's name as the browser reports it. */
  readonly name: string;
  readonly maxAnisotropy: number;
  drawCalls = 0;
  /** Indices of all triangles drawn. */
  indexCount = 0;
  #anisotropy: EXT_texture_filter_anisotropic | null = null;
  #many: WEBGL_multi_draw | null = null;
  /** Cached GL state: a GL call costs more than a comparison. */
  #unit = 0;
  /** The array texture of each unit. */
  readonly #layers: (WebGLTexture | null)[] = [];
  #drawState = INITIAL_STATE;
  #vertexArray: WebGLVertexArrayObject | null = null;
  #target: WebGLFramebuffer | null = null;
  #width = 0;
  #height = 0;
  readonly #clearColour = new Float32Array(3);

  constructor(canvas: HTMLCanvasElement) {
    const gl = canvas.getContext('webgl2', {
      alpha: false,
      antialias: false,
      depth: true,
      stencil: false,
      powerPreference: 'high-performance',
      desynchronized: false,
    });
    if (!gl) throw new Error('[renderer] this browser or graphics card offers no WebGL 2');
    this.gl = gl;
    const details = gl.getExtension('WEBGL_debug_renderer_info');
    this.name = String(gl.getParameter(details ? details.UNMASKED_RENDERER_WEBGL : gl.RENDERER));
    this.restore();
    this.maxAnisotropy = this.#anisotropy
      ? Number(gl.getParameter(this.#anisotropy.MAX_TEXTURE_MAX_ANISOTROPY_EXT))
      : 1;
  }

  /** Extensions must be requested again after the context was lost. */
  restore(): void {
    this.#unit = 0;
    this.#layers.length = 0;
    this.#drawState = INITIAL_STATE;
    this.#vertexArray = null;
    this.#target = null;
    this.#width = 0;
    this.#clearColour.fill(0);
    const { gl } = this;
    forgetPrograms(gl);
    gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    this.#anisotropy = this.gl.getExtension('EXT_texture_filter_anisotropic');
    this.#many = this.gl.getExtension('WEBGL_multi_draw');
  }

  /** Rendered by the CPU: large numbers of pixels are expensive. */
  get isSoftware(): boolean {
    return /swiftshader|llvmpipe|software|basic render/i.test(this.name);
  }

  /** Sets the state for the next draws. Every draw sets its own, so the old state is not restored. */
  setDrawState(way: DrawState): void {
    const { gl } = this;
    const before = this.#drawState;
    if (way === before) return;
    this.#drawState = way;
    if (way.cullsBackFaces !== before.cullsBackFaces) this.#switch(gl.CULL_FACE, way.cullsBackFaces);
    if (way.depthTest !== before.depthTest) this.#switch(gl.DEPTH_TEST, way.depthTest);
    if (way.depthWrite !== before.depthWrite) gl.depthMask(way.depthWrite);
    if (way.blends === before.blends) return;
    if (before.blends === 'never' || way.blends === 'never') this.#switch(gl.BLEND, way.blends !== 'never');
    if (way.blends === 'added') gl.blendFunc(gl.ONE, gl.ONE);
    else if (way.blends === 'lights') gl.blendFunc(gl.DST_COLOR, gl.ONE);
    else if (before.blends === 'added' || before.blends === 'lights')
      gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  }

  #switch(ability: number, isOn: boolean): void {
    if (isOn) this.gl.enable(ability);
    else this.gl.disable(ability);
  }

  /** Binds a vertex array for drawing or setup. Pass null before binding a buffer that belongs to none. */
  bindVertexArray(corners: WebGLVertexArrayObject | null): void {
    if (corners === this.#vertexArray) return;
    this.gl.bindVertexArray(corners);
    this.#vertexArray = corners;
  }

  /** Sets the framebuffer to draw into (null: the canvas) and the viewport. */
  setTarget(target: WebGLFramebuffer | null, width: number, height: number): void {
    const { gl } = this;
    if (target !== this.#target) gl.bindFramebuffer(gl.FRAMEBUFFER, target);
    this.#target = target;
    if (width === this.#width && height === this.#height) return;
    gl.viewport(0, 0, width, height);
    this.#width = width;
    this.#height = height;
  }

  /** Clears colour and depth. */
  clear(red: number, green: number, blue: number): void {
    const { gl } = this;
    const before = this.#clearColour;
    // The air's colour changes with the time of day. Differences too small to see need no GL call.
    const change = Math.max(
      Math.abs(red - before[0]!),
      Math.abs(green - before[1]!),
      Math.abs(blue - before[2]!),
    );
    if (change > 0.002) {
      gl.clearColor(red, green, blue, 1);
      before[0] = red;
      before[1] = green;
      before[2] = blue;
    }
    if (!this.#drawState.depthWrite) this.setDrawState(DRAW_STATES.solid);
    gl.clear(gl.DEPTH_BUFFER_BIT | gl.COLOR_BUFFER_BIT);
  }

  /** Selects the texture unit for the next binds and uploads. */
  activate(unit: number): void {
    if (unit !== this.#unit) this.gl.activeTexture(this.gl.TEXTURE0 + unit);
    this.#unit = unit;
  }

  /** Binds the array texture that walls, sprites or ground take their colours from. */
  bindColours(layers: WebGLTexture | null, unit: number = TEXTURE_UNIT.colour): void {
    if (layers === this.#layers[unit]) return;
    this.activate(unit);
    this.gl.bindTexture(this.gl.TEXTURE_2D_ARRAY, layers);
    this.#layers[unit] = layers;
  }

  /** Binds an array texture to upload into it. */
  bindForUpload(layers: WebGLTexture | null): void {
    this.bindColours(layers);
    this.activate(TEXTURE_UNIT.colour);
  }

  /** Copies the first `count` layers into the texture bound to the active unit, which must have the same size. */
  copyLayers(from: WebGLTexture, width: number, height: number, levels: number, count: number): void {
    const { gl } = this;
    const reader = gl.createFramebuffer();
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, reader);
    for (let level = 0; level < levels; level++) {
      const [wide, high] = [Math.max(1, width >> level), Math.max(1, height >> level)];
      for (let layer = 0; layer < count; layer++) {
        gl.framebufferTextureLayer(gl.READ_FRAMEBUFFER, gl.COLOR_ATTACHMENT0, from, level, layer);
        gl.copyTexSubImage3D(gl.TEXTURE_2D_ARRAY, level, 0, 0, layer, 0, 0, wide, high);
      }
    }
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, this.#target);
    gl.deleteFramebuffer(reader);
  }

  /** Draws the same triangles for each of `things` instances. */
  drawInstanced16(count: number, firstIndex: number, things: number): void {
    const { gl } = this;
    gl.drawElementsInstanced(gl.TRIANGLES, count, gl.UNSIGNED_SHORT, firstIndex * 2, things);
    this.drawCalls++;
    this.indexCount += count * things;
  }

  drawInstancedList({ counts, offsets, instances, indexCount, length }: InstancedDrawList): void {
    const { gl } = this;
    const { TRIANGLES: mode, UNSIGNED_INT: type } = gl;
    if (this.#many && length > 1) {
      this.#many.multiDrawElementsInstancedWEBGL(mode, counts, 0, type, offsets, 0, instances, 0, length);
      this.drawCalls++;
    } else {
      for (let at = 0; at < length; at++)
        gl.drawElementsInstanced(mode, counts[at]!, type, offsets[at]!, instances[at]!);
      this.drawCalls += length;
    }
    this.indexCount += indexCount;
  }

  drawIndexed32(count: number, firstIndex: number): void {
    this.gl.drawElements(this.gl.TRIANGLES, count, this.gl.UNSIGNED_INT, firstIndex * 4);
    this.drawCalls++;
    this.indexCount += count;
  }

  drawList({ counts, offsets, indexCount, length }: DrawList): void {
    const { gl } = this;
    if (this.#many && length >= MULTI_DRAW_FROM) {
      this.#many.multiDrawElementsWEBGL(gl.TRIANGLES, counts, 0, gl.UNSIGNED_INT, offsets, 0, length);
      this.drawCalls++;
    } else {
      for (let at = 0; at < length; at++)
        gl.drawElements(gl.TRIANGLES, counts[at]!, gl.UNSIGNED_INT, offsets[at]!);
      this.drawCalls += length;
    }
    this.indexCount += indexCount;
  }

  drawTriangles(vertices: number): void {
    this.gl.drawArrays(this.gl.TRIANGLES, 0, vertices);
    this.drawCalls++;
    this.indexCount += vertices;
  }

  setAnisotropy(target: number, samples: number): void {
    if (!this.#anisotropy) return;
    this.gl.texParameterf(
      target,
      this.#anisotropy.TEXTURE_MAX_ANISOTROPY_EXT,
      Math.min(samples, this.maxAnisotropy),
    );
  }
}
