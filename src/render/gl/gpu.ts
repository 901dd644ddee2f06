/** The graphics context, its programs and the counts of what a frame draws. */

import type { DrawList } from './drawList';
import { forgetPrograms, TEXTURE_UNIT } from './program';

/** How what is drawn joins the picture. */
export interface DrawState {
  /** Triangles that face away are left out. */
  readonly cullsBackFaces: boolean;
  /** Over what is there by its opacity, or as light that is added. */
  readonly blends: 'never' | 'over' | 'added';
  /** Hides what is drawn later and lies behind it. */
  readonly depthWrite: boolean;
  /** What stands before it hides it. */
  readonly depthTest: boolean;
}

export const DRAW_STATES = {
  /** Closed things: nobody sees their insides. */
  solid: { cullsBackFaces: true, blends: 'never', depthWrite: true, depthTest: true },
  /** Pictures and land, which have one side that shows both ways. */
  thin: { cullsBackFaces: false, blends: 'never', depthWrite: true, depthTest: true },
  /** Shade, blood and falling rain. */
  film: { cullsBackFaces: false, blends: 'over', depthWrite: false, depthTest: true },
  /** Ghosts and glass. */
  clear: { cullsBackFaces: true, blends: 'over', depthWrite: false, depthTest: true },
  water: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: true },
  /** Lies on the ground, and is not laid there twice. */
  shadow: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: true },
  stars: { cullsBackFaces: false, blends: 'added', depthWrite: false, depthTest: true },
  /** The whole screen, or pictures held before the eye. */
  screen: { cullsBackFaces: false, blends: 'never', depthWrite: true, depthTest: false },
  held: { cullsBackFaces: false, blends: 'over', depthWrite: true, depthTest: false },
} as const satisfies Record<string, DrawState>;

/** As a context begins. */
const FIRST: DrawState = { cullsBackFaces: false, blends: 'never', depthWrite: true, depthTest: false };

/** Draws from which on one call for all of them costs a script less: it is as dear as two or three by themselves. */
const MANY = 4;

/** A texture's own size and all smaller versions of it. */
export const levelsOf = (width: number, height: number): number =>
  Math.floor(Math.log2(Math.max(width, height))) + 1;

export class Gpu {
  readonly gl: WebGL2RenderingContext;
  /** The adapter's name as the browser tells it. */
  readonly name: string;
  readonly maxAnisotropy: number;
  drawCalls = 0;
  /** Of all triangles drawn. */
  corners = 0;
  #anisotropy: EXT_texture_filter_anisotropic | null = null;
  #many: WEBGL_multi_draw | null = null;
  /** Asked of the context only where it changes: each call costs more than the look at a field. */
  #unit = 0;
  #colours: WebGLTexture | null = null;
  #joining = FIRST;
  #corners: WebGLVertexArrayObject | null = null;
  #target: WebGLFramebuffer | null = null;
  #width = 0;
  #height = 0;
  readonly #emptiness = new Float32Array(3);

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

  /** Extensions have to be asked for again after the context was lost. */
  restore(): void {
    this.#unit = 0;
    this.#colours = null;
    this.#joining = FIRST;
    this.#corners = null;
    this.#target = null;
    this.#width = 0;
    this.#emptiness.fill(0);
    const { gl } = this;
    forgetPrograms(gl);
    gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    this.#anisotropy = this.gl.getExtension('EXT_texture_filter_anisotropic');
    this.#many = this.gl.getExtension('WEBGL_multi_draw');
  }

  /** Drawn by the processor: what needs many pixels is dear. */
  get isSoftware(): boolean {
    return /swiftshader|llvmpipe|software|basic render/i.test(this.name);
  }

  /** Whoever draws says how, and need not put back what was before. */
  setDrawState(way: DrawState): void {
    const { gl } = this;
    const before = this.#joining;
    if (way === before) return;
    this.#joining = way;
    if (way.cullsBackFaces !== before.cullsBackFaces) this.#switch(gl.CULL_FACE, way.cullsBackFaces);
    if (way.depthTest !== before.depthTest) this.#switch(gl.DEPTH_TEST, way.depthTest);
    if (way.depthWrite !== before.depthWrite) gl.depthMask(way.depthWrite);
    if (way.blends === before.blends) return;
    if (before.blends === 'never' || way.blends === 'never') this.#switch(gl.BLEND, way.blends !== 'never');
    if (way.blends === 'added') gl.blendFunc(gl.ONE, gl.ONE);
    else if (before.blends === 'added')
      gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  }

  #switch(ability: number, isOn: boolean): void {
    if (isOn) this.gl.enable(ability);
    else this.gl.disable(ability);
  }

  /** What is drawn, or described, from now on; null before a buffer is bound that belongs to nobody. */
  bindVertexArray(corners: WebGLVertexArrayObject | null): void {
    if (corners === this.#corners) return;
    this.gl.bindVertexArray(corners);
    this.#corners = corners;
  }

  /** A picture to draw into, or null for the canvas itself. */
  drawInto(target: WebGLFramebuffer | null, width: number, height: number): void {
    const { gl } = this;
    if (target !== this.#target) gl.bindFramebuffer(gl.FRAMEBUFFER, target);
    this.#target = target;
    if (width === this.#width && height === this.#height) return;
    gl.viewport(0, 0, width, height);
    this.#width = width;
    this.#height = height;
  }

  /** Nothing stands in the picture any more, and it has one colour. */
  clear(red: number, green: number, blue: number): void {
    const { gl } = this;
    const before = this.#emptiness;
    // The colours of the air change with the hour, by less than a screen shows.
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
    if (!this.#joining.depthWrite) this.setDrawState(DRAW_STATES.solid);
    gl.clear(gl.DEPTH_BUFFER_BIT | gl.COLOR_BUFFER_BIT);
  }

  /** Textures are bound and filled at this unit from now on. */
  activate(unit: number): void {
    if (unit !== this.#unit) this.gl.activeTexture(this.gl.TEXTURE0 + unit);
    this.#unit = unit;
  }

  /** The layers that walls, flats or ground take their colours from. */
  bindColours(layers: WebGLTexture | null): void {
    if (layers === this.#colours) return;
    this.activate(TEXTURE_UNIT.colour);
    this.gl.bindTexture(this.gl.TEXTURE_2D_ARRAY, layers);
    this.#colours = layers;
  }

  /** Binds them in order to fill them. */
  fillColours(layers: WebGLTexture | null): void {
    this.bindColours(layers);
    this.activate(TEXTURE_UNIT.colour);
  }

  /** Copies layers with all their levels to the layers that are bound, which have the same size. */
  copyLayers(from: WebGLTexture, width: number, height: number, count: number): void {
    const { gl } = this;
    const reader = gl.createFramebuffer();
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, reader);
    for (let level = 0; level < levelsOf(width, height); level++) {
      const [wide, high] = [Math.max(1, width >> level), Math.max(1, height >> level)];
      for (let layer = 0; layer < count; layer++) {
        gl.framebufferTextureLayer(gl.READ_FRAMEBUFFER, gl.COLOR_ATTACHMENT0, from, level, layer);
        gl.copyTexSubImage3D(gl.TEXTURE_2D_ARRAY, level, 0, 0, layer, 0, 0, wide, high);
      }
    }
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, this.#target);
    gl.deleteFramebuffer(reader);
  }

  /** The same triangles once for each of many things, which tell where they are by attributes of their own. */
  drawMany(count: number, firstIndex: number, things: number): void {
    const { gl } = this;
    gl.drawElementsInstanced(gl.TRIANGLES, count, gl.UNSIGNED_SHORT, firstIndex * 2, things);
    this.drawCalls++;
    this.corners += count * things;
  }

  drawManyWide(count: number, firstIndex: number, things: number): void {
    const { gl } = this;
    gl.drawElementsInstanced(gl.TRIANGLES, count, gl.UNSIGNED_INT, firstIndex * 4, things);
    this.drawCalls++;
    this.corners += count * things;
  }

  drawIndexedWide(count: number, firstIndex: number): void {
    this.gl.drawElements(this.gl.TRIANGLES, count, this.gl.UNSIGNED_INT, firstIndex * 4);
    this.drawCalls++;
    this.corners += count;
  }

  drawList({ counts, offsets, corners, length }: DrawList): void {
    const { gl } = this;
    if (this.#many && length >= MANY) {
      this.#many.multiDrawElementsWEBGL(gl.TRIANGLES, counts, 0, gl.UNSIGNED_INT, offsets, 0, length);
      this.drawCalls++;
    } else {
      for (let at = 0; at < length; at++)
        gl.drawElements(gl.TRIANGLES, counts[at]!, gl.UNSIGNED_INT, offsets[at]!);
      this.drawCalls += length;
    }
    this.corners += corners;
  }

  drawTriangles(vertices: number): void {
    this.gl.drawArrays(this.gl.TRIANGLES, 0, vertices);
    this.drawCalls++;
    this.corners += vertices;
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
