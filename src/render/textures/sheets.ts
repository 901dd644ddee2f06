/**
 * Textures that repeat over walls, roofs and floors. Those of one size share an array texture, a layer each, so
 * that a whole street is drawn with a call for every size instead of one for every texture.
 */

import type { Gpu } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';
import type { Archives } from './archives';
import { colourPixels, halved, hasHoles, type Pixels } from './pixels';

const LAYERS = 128;

export interface Sheet {
  readonly index: number;
  readonly width: number;
  readonly height: number;
  texture: WebGLTexture;
  /** Archive and record of what fills the layers, for a context that comes back. */
  readonly layers: Pixels[];
}

export interface SheetPlace {
  readonly sheet: Sheet;
  readonly layer: number;
  readonly frames: number;
  readonly framesPerSecond: number;
  readonly glows: boolean;
  /** Something can be seen through it: a portcullis, a web. */
  readonly holes: boolean;
}

export class Sheets {
  readonly #gpu: Gpu;
  readonly #archives: Archives;
  readonly #sheets: Sheet[] = [];
  readonly #places = new Map<string, SheetPlace>();
  #bound = -1;

  constructor(gpu: Gpu, archives: Archives) {
    this.#gpu = gpu;
    this.#archives = archives;
  }

  /** By the texture's key: archive, underscore, record. */
  place(key: string): SheetPlace {
    let place = this.#places.get(key);
    if (!place) {
      const [archive, record] = key.split('_').map(Number);
      const texture = this.#archives.record(archive!, record!);
      const frames = texture.frames.map((frame) => colourPixels(frame));
      const sheet = this.#sheetFor(frames[0]!.width, frames[0]!.height, frames.length);
      const layer = sheet.layers.length;
      for (const frame of frames) this.#fill(sheet, frame);
      place = {
        sheet,
        layer,
        frames: frames.length,
        framesPerSecond: texture.framesPerSecond,
        glows: texture.glows,
        holes: frames.some(hasHoles),
      };
      this.#places.set(key, place);
    }
    return place;
  }

  /** Once a frame, before the first `bind`: others may have used the texture unit. */
  forgetBinding(): void {
    this.#bound = -1;
  }

  bind(sheet: Sheet): void {
    if (this.#bound === sheet.index) return;
    const { gl } = this.#gpu;
    gl.activeTexture(gl.TEXTURE0 + TEXTURE_UNIT.colour);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, sheet.texture);
    this.#bound = sheet.index;
  }

  restore(): void {
    for (const sheet of this.#sheets) {
      sheet.texture = createLayers(this.#gpu, sheet.width, sheet.height, LAYERS);
      for (const [layer, pixels] of sheet.layers.entries()) uploadLayer(this.#gpu, layer, pixels);
    }
    this.#bound = -1;
  }

  #sheetFor(width: number, height: number, frames: number): Sheet {
    let sheet = this.#sheets.find(
      (known) => known.width === width && known.height === height && known.layers.length + frames <= LAYERS,
    );
    if (!sheet) {
      const texture = createLayers(this.#gpu, width, height, LAYERS);
      sheet = { index: this.#sheets.length, width, height, texture, layers: [] };
      this.#sheets.push(sheet);
    }
    return sheet;
  }

  #fill(sheet: Sheet, pixels: Pixels): void {
    const { gl } = this.#gpu;
    gl.activeTexture(gl.TEXTURE0 + TEXTURE_UNIT.colour);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, sheet.texture);
    uploadLayer(this.#gpu, sheet.layers.length, pixels);
    sheet.layers.push(pixels);
    this.#bound = -1;
  }
}

/** An array texture of colours, bound to the colour unit: hard pixels near, smooth ones far. */
export function createLayers(gpu: Gpu, width: number, height: number, layers: number): WebGLTexture {
  const { gl } = gpu;
  const texture = gl.createTexture();
  const levels = Math.floor(Math.log2(Math.max(width, height))) + 1;
  gl.activeTexture(gl.TEXTURE0 + TEXTURE_UNIT.colour);
  gl.bindTexture(gl.TEXTURE_2D_ARRAY, texture);
  gl.texStorage3D(gl.TEXTURE_2D_ARRAY, levels, gl.RGBA8, width, height, layers);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
  return texture;
}

/** Fills a layer of the bound array texture, with every smaller version. */
export function uploadLayer(gpu: Gpu, layer: number, picture: Pixels): void {
  const { gl } = gpu;
  let pixels = picture;
  for (let level = 0; ; level++) {
    const { width, height, data } = pixels;
    gl.texSubImage3D(
      gl.TEXTURE_2D_ARRAY,
      level,
      0,
      0,
      layer,
      width,
      height,
      1,
      gl.RGBA,
      gl.UNSIGNED_BYTE,
      data,
    );
    if (width === 1 && height === 1) return;
    pixels = halved(pixels);
  }
}
