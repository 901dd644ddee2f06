/**
 * Textures that repeat over walls, roofs and floors. Those of one size share an array texture, a layer each, so
 * that a whole street is drawn with a call for every size instead of one for every texture, and a distant one with
 * a single call.
 */

import type { TextureRecord } from '../../assets/records';
import type { Steps } from '../../core/steps';
import { type Gpu, levelsOf } from '../gl/gpu';
import type { Archives } from './archives';
import { colourPixels, fitted, halved, hasHoles, type Pixels } from './pixels';

export const SHEET_LAYERS = 128;
/** Layers of a new sheet, and how many times as many it gets when they are full: few sizes have many pictures. */
const FIRST_LAYERS = 8;
const GROWS = 4;
/** Sheets of larger pictures have fewer layers, so that none takes more of the card than this. */
const SHEET_PIXELS = 128 * 256 * 256;
/** Pixels along the side of a picture from afar, and sheets whose pictures are kept in that size. */
const FAR_SIDE = 32;
const FAR_SHEETS = 8;

export interface Sheet {
  readonly index: number;
  readonly width: number;
  readonly height: number;
  texture: WebGLTexture;
  /** How many layers there are, and how many there can be. */
  room: number;
  readonly most: number;
  /** What fills them, for a context that comes back. */
  readonly layers: SheetLayer[];
}

interface SheetLayer {
  readonly key: string;
  readonly frame: number;
  pixels: Pixels;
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
  /** The layers of the first sheets once more, one sheet's after the other's: far away, one size does for all. */
  #far: WebGLTexture | null = null;
  readonly #farSheets: number;

  constructor(gpu: Gpu, archives: Archives) {
    this.#gpu = gpu;
    this.#archives = archives;
    const most = Number(gpu.gl.getParameter(gpu.gl.MAX_ARRAY_TEXTURE_LAYERS));
    this.#farSheets = Math.min(FAR_SHEETS, Math.floor(most / SHEET_LAYERS));
  }

  /** By the texture's key: archive, underscore, record. */
  place(key: string): SheetPlace {
    let place = this.#places.get(key);
    if (!place) {
      const { texture, frames } = this.#read(key);
      const sheet = this.#sheetFor(frames[0]!.width, frames[0]!.height, frames.length);
      place = placeOf(sheet, sheet.layers.length, texture, frames);
      for (const [frame, pixels] of frames.entries()) {
        sheet.layers.push({ key, frame, pixels });
        this.#upload(sheet, sheet.layers.length - 1, pixels);
      }
      this.#places.set(key, place);
    }
    return place;
  }

  #read(key: string): { readonly texture: TextureRecord; readonly frames: readonly Pixels[] } {
    const [archive, record] = key.split('_').map(Number);
    const texture = this.#archives.record(archive!, record!);
    return { texture, frames: texture.frames.map((frame) => colourPixels(frame)) };
  }

  /** Shows what the archives hold now: on what stands in the size that it has there, on what comes in its own. */
  *repaint(): Steps<void> {
    for (const sheet of this.#sheets) {
      for (const [at, layer] of sheet.layers.entries()) {
        // A picture that moves fills several layers at once.
        if (layer.frame > 0) continue;
        const { key } = layer;
        const { texture, frames } = this.#read(key);
        for (const [frame, pixels] of frames.entries()) {
          const shown = fitted(pixels, sheet.width, sheet.height);
          sheet.layers[at + frame]!.pixels = shown;
          this.#upload(sheet, at + frame, shown);
        }
        const [{ width, height }] = frames as [Pixels];
        if (width === sheet.width && height === sheet.height) {
          this.#places.set(key, placeOf(sheet, at, texture, frames));
        } else if (this.#places.get(key)?.sheet === sheet) this.#places.delete(key);
        yield;
      }
    }
  }

  bind(sheet: Sheet): void {
    this.#gpu.bindColours(sheet.texture);
  }

  /** Whether a sheet's pictures are also there in the size for afar. */
  isKeptFar({ index }: Sheet): boolean {
    return index < this.#farSheets;
  }

  /** A sheet's first layer is there at its index times `SHEET_LAYERS`. */
  bindFar(): void {
    this.#gpu.bindColours(this.#far);
  }

  restore(): void {
    this.#far = null;
    for (const sheet of this.#sheets) {
      sheet.texture = createLayers(this.#gpu, sheet.width, sheet.height, sheet.room);
      for (const [layer, { pixels }] of sheet.layers.entries()) this.#upload(sheet, layer, pixels);
    }
  }

  #sheetFor(width: number, height: number, frames: number): Sheet {
    let sheet = this.#sheets.find(
      (known) =>
        known.width === width && known.height === height && known.layers.length + frames <= known.most,
    );
    if (!sheet) {
      const most = Math.max(frames, Math.min(SHEET_LAYERS, Math.floor(SHEET_PIXELS / (width * height))));
      const room = Math.min(most, Math.max(frames, FIRST_LAYERS));
      const texture = createLayers(this.#gpu, width, height, room);
      sheet = { index: this.#sheets.length, width, height, texture, room, most, layers: [] };
      this.#sheets.push(sheet);
    }
    while (sheet.layers.length + frames > sheet.room) this.#grow(sheet);
    return sheet;
  }

  #grow(sheet: Sheet): void {
    const { width, height, texture: before, layers } = sheet;
    sheet.room = Math.min(sheet.most, sheet.room * GROWS);
    sheet.texture = createLayers(this.#gpu, width, height, sheet.room);
    this.#gpu.copyLayers(before, width, height, layers.length);
    this.#gpu.gl.deleteTexture(before);
  }

  #upload(sheet: Sheet, layer: number, pixels: Pixels): void {
    this.#gpu.fillColours(sheet.texture);
    uploadLayer(this.#gpu, layer, pixels);
    if (!this.isKeptFar(sheet)) return;
    if (this.#far) this.#gpu.fillColours(this.#far);
    else this.#far = createLayers(this.#gpu, FAR_SIDE, FAR_SIDE, this.#farSheets * SHEET_LAYERS);
    uploadLayer(this.#gpu, sheet.index * SHEET_LAYERS + layer, fitted(pixels, FAR_SIDE, FAR_SIDE));
  }
}

const placeOf = (
  sheet: Sheet,
  layer: number,
  { framesPerSecond, glows }: TextureRecord,
  frames: readonly Pixels[],
): SheetPlace => ({
  sheet,
  layer,
  frames: frames.length,
  framesPerSecond,
  glows,
  holes: frames.some(hasHoles),
});

/** An array texture of colours, bound to the colour unit: hard pixels near, smooth ones far. */
export function createLayers(gpu: Gpu, width: number, height: number, layers: number): WebGLTexture {
  const { gl } = gpu;
  const texture = gl.createTexture();
  gpu.fillColours(texture);
  gl.texStorage3D(gl.TEXTURE_2D_ARRAY, levelsOf(width, height), gl.RGBA8, width, height, layers);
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
