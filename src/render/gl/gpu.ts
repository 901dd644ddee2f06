/** The graphics context, its programs and the counts of what a frame draws. */

import type { DrawList } from './drawList';
import { TEXTURE_UNIT } from './program';

/** Draws from which on one call for all of them costs a script less: it is as dear as two or three by themselves. */
const MANY = 4;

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

  constructor(canvas: HTMLCanvasElement) {
    const gl = canvas.getContext('webgl2', {
      alpha: false,
      antialias: false,
      depth: false,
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
    this.#anisotropy = this.gl.getExtension('EXT_texture_filter_anisotropic');
    this.#many = this.gl.getExtension('WEBGL_multi_draw');
  }

  /** Drawn by the processor: what needs many pixels is dear. */
  get isSoftware(): boolean {
    return /swiftshader|llvmpipe|software|basic render/i.test(this.name);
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

  /** The same triangles once for each of many things, which tell where they are by attributes of their own. */
  drawMany(count: number, firstIndex: number, things: number): void {
    const { gl } = this;
    gl.drawElementsInstanced(gl.TRIANGLES, count, gl.UNSIGNED_SHORT, firstIndex * 2, things);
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
