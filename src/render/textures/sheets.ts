/**
 * Textures that repeat over walls, roofs and floors. Those of one size share an array texture ("sheet"), so that a
 * street is one draw for each size instead of one for each texture. Small textures are enlarged to the most common size.
 */

import type { TextureRecord } from '../../assets/records';
import { runToEnd, type Steps } from '../../core/steps';
import { type Gpu, levelsOf } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';
import type { Archives } from './archives';
import { colourPixels, fitted, halved, hasHoles, type Pixels } from './pixels';

export const SHEET_LAYERS = 128;
/** Layers of a new sheet. A full one gets twice as many: most sizes have few textures. */
const FIRST_LAYERS = 8;
/** Side of the sheet that most textures share. */
const COMMON_SIDE = 128;
/** Pixels of a sheet: those of larger textures have fewer layers, to limit the memory. */
const SHEET_PIXELS = 128 * 256 * 256;
/** Side of a texture in the far version, and the number of sheets that have one. */
const FAR_SIDE = 32;
const FAR_SHEETS = 8;

export interface Sheet {
  readonly index: number;
  readonly width: number;
  readonly height: number;
  texture: WebGLTexture;
  /** Existing layers, and the most that there can be. */
  room: number;
  readonly most: number;
  /** What is on the layers, to read it again from the archives. */
  readonly layers: SheetLayer[];
}

interface SheetLayer {
  readonly key: string;
  readonly frame: number;
}

export interface SheetPlace {
  readonly sheet: Sheet;
  readonly layer: number;
  readonly frames: number;
  readonly framesPerSecond: number;
  readonly glows: boolean;
  /** Some pixels are transparent: a portcullis, a web. */
  readonly holes: boolean;
}

export class Sheets {
  readonly #gpu: Gpu;
  readonly #archives: Archives;
  readonly #sheets: Sheet[] = [];
  readonly #places = new Map<string, SheetPlace>();
  /** Small copies of the first sheets' layers, one sheet after the other: all sizes in one texture for far models. */
  #far: WebGLTexture | null = null;
  readonly #farSheets: number;

  constructor(gpu: Gpu, archives: Archives) {
    this.#gpu = gpu;
    this.#archives = archives;
    const most = Number(gpu.gl.getParameter(gpu.gl.MAX_ARRAY_TEXTURE_LAYERS));
    this.#farSheets = Math.min(FAR_SHEETS, Math.floor(most / SHEET_LAYERS));
  }

  /** `key` is the archive, an underscore and the record. */
  place(key: string): SheetPlace {
    let place = this.#places.get(key);
    if (!place) {
      const { texture, frames } = this.#read(key);
      const sheet = this.#sheetFor(frames[0]!.width, frames[0]!.height, frames.length);
      place = placeOf(sheet, sheet.layers.length, texture, frames);
      for (const [frame, pixels] of frames.entries()) {
        sheet.layers.push({ key, frame });
        this.#upload(sheet, sheet.layers.length - 1, pixels);
      }
      this.#places.set(key, place);
    }
    return place;
  }

  #read(key: string): { readonly texture: TextureRecord; readonly frames: readonly Pixels[] } {
    const [archive, record] = key.split('_').map(Number);
    const texture = this.#archives.record(archive!, record!);
    return { texture, frames: texture.frames.map((frame) => enlarged(colourPixels(frame))) };
  }

  /** Reloads all textures from the archives. Existing models keep the old size; new ones get the new size. */
  *repaint(): Steps<void> {
    for (const sheet of this.#sheets) {
      for (const [at, layer] of sheet.layers.entries()) {
        // An animated texture fills several layers at once.
        if (layer.frame > 0) continue;
        const { key } = layer;
        const { texture, frames } = this.#read(key);
        for (const [frame, pixels] of frames.entries()) {
          this.#upload(sheet, at + frame, fitted(pixels, sheet.width, sheet.height));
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
    this.#gpu.bindColours(sheet.texture, TEXTURE_UNIT.walls);
  }

  /** Whether the sheet's textures have a small copy for far models. */
  hasFarCopy({ index }: Sheet): boolean {
    return index < this.#farSheets;
  }

  /** In this texture a sheet's first layer is at its index times `SHEET_LAYERS`. */
  bindFar(): void {
    this.#gpu.bindColours(this.#far, TEXTURE_UNIT.walls);
  }

  restore(): void {
    this.#far = null;
    for (const sheet of this.#sheets)
      sheet.texture = createLayers(this.#gpu, sheet.width, sheet.height, sheet.room);
    runToEnd(this.repaint());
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
    sheet.room = Math.min(sheet.most, sheet.room * 2);
    sheet.texture = createLayers(this.#gpu, width, height, sheet.room);
    this.#gpu.copyLayers(before, width, height, levelsOf(width, height), layers.length);
    this.#gpu.gl.deleteTexture(before);
  }

  #upload(sheet: Sheet, layer: number, pixels: Pixels): void {
    this.#gpu.bindForUpload(sheet.texture);
    uploadLayer(this.#gpu, layer, pixels);
    if (!this.hasFarCopy(sheet)) return;
    if (this.#far) this.#gpu.bindForUpload(this.#far);
    else this.#far = createLayers(this.#gpu, FAR_SIDE, FAR_SIDE, this.#farSheets * SHEET_LAYERS);
    uploadLayer(this.#gpu, sheet.index * SHEET_LAYERS + layer, fitted(pixels, FAR_SIDE, FAR_SIDE));
  }
}

/** Repeats whole pixels, which looks the same. Other sizes stay. */
function enlarged(pixels: Pixels): Pixels {
  const isWhole = COMMON_SIDE % pixels.width === 0 && COMMON_SIDE % pixels.height === 0;
  return isWhole ? fitted(pixels, COMMON_SIDE, COMMON_SIDE) : pixels;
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

/** Creates an array texture and binds it to the colour unit. Sharp pixels near, smooth far away. */
export function createLayers(gpu: Gpu, width: number, height: number, layers: number): WebGLTexture {
  const { gl } = gpu;
  const texture = gl.createTexture();
  gpu.bindForUpload(texture);
  gl.texStorage3D(gl.TEXTURE_2D_ARRAY, levelsOf(width, height), gl.RGBA8, width, height, layers);
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
  // Blending two mipmap levels costs a software renderer 5 % of a frame, and the difference is hardly visible.
  const far = gpu.isSoftware ? gl.LINEAR_MIPMAP_NEAREST : gl.LINEAR_MIPMAP_LINEAR;
  gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, far);
  return texture;
}

/** Fills a layer of the bound array texture, with all mipmap levels. */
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
