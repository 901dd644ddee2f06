/**
 * Sprites of upright things: plants, people, creatures, things on the ground. All sizes are packed on a few large
 * layers, so that a crowd is one draw.
 */

import type { TextureRecord } from '../../assets/records';
import { runToEnd, type Steps } from '../../core/steps';
import { DYES } from '../../rules/items/dyes';
import type { Gpu } from '../gl/gpu';
import type { Archives } from './archives';
import { bled, colourPixels, fitted, halved, type Pixels } from './pixels';

/** Side of a layer in pixels. */
export const ATLAS_SIDE = 1024;
/** Mipmap levels. In each, a sprite begins on a whole pixel. */
const MIP_LEVELS = 5;
/** Sprites, and the frames of a row, begin on multiples of this many pixels. */
export const ATLAS_GRID = 1 << (MIP_LEVELS - 1);
/** A record may take this fraction of all layers, counting at most 16 layers. */
const MIN_RECORDS = 64;
const MAX_COUNTED_LAYERS = 16;
/** Milliseconds per frame for painting sprites: if all figures have something to show, and if one is missing. */
const PAINT_MS = 1;
const URGENT_PAINT_MS = 3;

/** Position of a sprite in pixels of its layer. */
export interface AtlasRect {
  readonly page: AtlasPage;
  readonly layer: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface AtlasRecord {
  readonly key: number;
  /** False once it was removed or its textures have another size. Then the next request paints it again. */
  isCurrent: boolean;
  readonly frames: readonly AtlasRect[];
  /** Columns from one frame to the next if they are in a row, otherwise 0. */
  readonly stride: number;
  readonly framesPerSecond: number;
  readonly worldWidth: number;
  readonly worldHeight: number;
  readonly glows: boolean;
}

export interface AtlasPage {
  readonly index: number;
  texture: WebGLTexture;
  readonly layers: AtlasLayer[];
}

/** Sharp pixels, sharp pixels at half the resolution, or smooth. */
export type AtlasFilter = 'hard' | 'coarse' | 'soft';

interface AtlasLayer {
  /** Rows of sprites: where they begin, their height, and how far they are filled. */
  shelves: { y: number; height: number; x: number }[];
  bottom: number;
  /** Keys of the records on this layer. */
  readonly keys: Set<number>;
  lastUsed: number;
  readonly painted: Painted[];
}

/** Arguments of a request. */
interface AtlasRequest {
  readonly key: number;
  readonly archive: number;
  readonly record: number;
  readonly dye: number;
}

interface Painted {
  readonly asked: AtlasRequest;
  readonly frame: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export class Atlas {
  readonly pages: AtlasPage[] = [];
  readonly #gpu: Gpu;
  readonly #archives: Archives;
  readonly #records = new Map<number, AtlasRecord>();
  readonly #maxPages: number;
  readonly #layers: number;
  /** Fills the colour of transparent pixels, because it may be drawn smoothly. */
  readonly #bleeds: boolean;
  #frame = 0;
  /** The record that is being painted in steps, and whether a figure cannot be shown without it. */
  #painting: { readonly key: number; readonly steps: Steps<AtlasRecord> } | null = null;
  #isUrgent = false;
  #filter: AtlasFilter = 'hard';

  /**
   * When all `maxPages` are full, the layer that was used least recently is cleared. So records must be requested, or
   * kept with `markUsed`, in every frame that shows them.
   */
  constructor(gpu: Gpu, archives: Archives, maxPages: number, layers = 4, bleeds = false) {
    this.#gpu = gpu;
    this.#archives = archives;
    this.#maxPages = maxPages;
    this.#layers = layers;
    this.#bleeds = bleeds;
  }

  /** How sprites look from nearby. */
  set filter(filter: AtlasFilter) {
    if (filter === this.#filter) return;
    this.#filter = filter;
    for (const page of this.pages) {
      this.#gpu.bindForUpload(page.texture);
      this.#applyFilter();
    }
  }

  /** Continues to paint what was requested with `recordInSteps`. */
  beginFrame(): void {
    this.#frame++;
    if (!this.#painting) return;
    const until = performance.now() + (this.#isUrgent ? URGENT_PAINT_MS : PAINT_MS);
    do if (this.#painting.steps.next().done) this.#painting = null;
    while (this.#painting && performance.now() < until);
    this.#isUrgent = false;
  }

  /** Paints the record at once if necessary. `dye` replaces its colours. */
  record(archive: number, record: number, dye: number = DYES.Unchanged): AtlasRecord {
    const key = keyOf(archive, record, dye);
    return this.#use(this.#known(key) ?? this.#finish({ key, archive, record, dye }));
  }

  #known(key: number): AtlasRecord | undefined {
    const record = this.#records.get(key);
    return record?.isCurrent ? record : undefined;
  }

  #setOutdated(key: number): void {
    const record = this.#records.get(key);
    if (record) record.isCurrent = false;
  }

  #use(record: AtlasRecord): AtlasRecord {
    const { frames, stride } = record;
    // A row is on one layer.
    const apart = stride > 0 ? 1 : frames.length;
    for (let at = 0; at < apart; at++) {
      const { page, layer } = frames[at]!;
      page.layers[layer]!.lastUsed = this.#frame;
    }
    return record;
  }

  #finish(asked: AtlasRequest): AtlasRecord {
    if (this.#painting?.key !== asked.key) return runToEnd(this.#paint(asked));
    const { steps } = this.#painting;
    this.#painting = null;
    return runToEnd(steps);
  }

  hasRecord(archive: number, record: number): boolean {
    return this.#archives.hasRecord(archive, record);
  }

  /**
   * Like `record`, but paints over several frames. Until then returns `before`, or null if that has been replaced.
   */
  recordInSteps(archive: number, record: number, before: AtlasRecord | null): AtlasRecord | null {
    const key = keyOf(archive, record);
    if (before?.key === key && before.isCurrent) return this.#use(before);
    const known = this.#known(key);
    if (known) return this.#use(known);
    this.#painting ??= { key, steps: this.#paint({ key, archive, record, dye: DYES.Unchanged }) };
    // If `before` was removed, other sprites may be in its place.
    if (before && this.#records.get(before.key) === before) return this.#use(before);
    this.#isUrgent = true;
    return null;
  }

  /** Marks a sprite as still in use, without requesting its record again. */
  markUsed({ page, layer }: AtlasRect): void {
    page.layers[layer]!.lastUsed = this.#frame;
  }

  bind(page: AtlasPage): void {
    this.#gpu.bindColours(page.texture);
  }

  restore(): void {
    for (const page of this.pages) page.texture = this.#createTexture(page.layers.length);
    runToEnd(this.repaint());
  }

  /** Reloads all sprites from the archives, each at its present place and size. */
  *repaint(): Steps<void> {
    for (const page of this.pages) {
      for (const [index, { painted }] of page.layers.entries()) {
        let asked: AtlasRequest | undefined;
        let pictures: readonly Pixels[] = [];
        // Between two steps the layer may be cleared and filled with others.
        for (let at = 0; at < painted.length; at++) {
          const place = painted[at]!;
          if (asked !== place.asked) {
            asked = place.asked;
            // The archive may have been removed. If it comes back, the next request paints it again.
            const isKnown = this.#archives.hasRecord(asked.archive, asked.record);
            const { archive, record, dye } = asked;
            pictures = isKnown ? runToEnd(this.#picturesOf(this.#archives.record(archive, record), dye)) : [];
          }
          const picture = pictures[place.frame];
          const { x, y, width, height } = place;
          if (picture?.width !== width || picture.height !== height) this.#setOutdated(asked.key);
          if (!picture) continue;
          this.#gpu.bindForUpload(page.texture);
          this.#upload(index, x, y, fitted(picture, width, height));
          yield;
        }
      }
    }
  }

  /**
   * One frame with each step. Textures from the player's packs may be larger than there is room for: they are halved.
   */
  *#picturesOf({ frames }: TextureRecord, dye: number): Steps<readonly Pixels[]> {
    const room =
      (ATLAS_SIDE * ATLAS_SIDE * Math.min(MAX_COUNTED_LAYERS, this.#maxPages * this.#layers)) / MIN_RECORDS;
    const pictures: Pixels[] = [];
    for (const frame of frames) {
      yield;
      let picture = colourPixels(frame, dye);
      while (frame.colours && picture.width * picture.height * frames.length > room)
        picture = halved(picture);
      pictures.push(picture);
    }
    return pictures;
  }

  /** One frame with each step. */
  *#paint(asked: AtlasRequest): Steps<AtlasRecord> {
    const { key, archive, record, dye } = asked;
    const texture = this.#archives.record(archive, record);
    const pictures = yield* this.#picturesOf(texture, dye);
    const stride = Math.ceil((pictures[0]!.width + 1) / ATLAS_GRID) * ATLAS_GRID;
    const inRow = stride * pictures.length <= ATLAS_SIDE;
    const height = Math.max(...pictures.map((picture) => picture.height));
    const row = inRow ? this.#allocate(stride * pictures.length, height, key) : null;
    const frames: AtlasRect[] = [];
    for (const [index, picture] of pictures.entries()) {
      const place = row ?? this.#allocate(picture.width, picture.height, key);
      frames.push(this.#put(place, place.x + (row ? index * stride : 0), picture, asked, index));
      yield;
    }
    const painted: AtlasRecord = {
      key,
      isCurrent: true,
      frames,
      stride: inRow ? stride : 0,
      framesPerSecond: texture.framesPerSecond,
      worldWidth: texture.worldWidth,
      worldHeight: texture.worldHeight,
      glows: texture.glows,
    };
    this.#records.set(key, painted);
    return painted;
  }

  #put(
    place: { page: AtlasPage; layer: number; y: number },
    x: number,
    pixels: Pixels,
    asked: AtlasRequest,
    frame: number,
  ): AtlasRect {
    const { width, height } = pixels;
    this.#gpu.bindForUpload(place.page.texture);
    this.#upload(place.layer, x, place.y, pixels);
    place.page.layers[place.layer]!.painted.push({ asked, frame, x, y: place.y, width, height });
    return {
      page: place.page,
      layer: place.layer,
      x,
      y: place.y,
      width,
      height,
    };
  }

  #upload(layer: number, x: number, y: number, picture: Pixels): void {
    const { gl } = this.#gpu;
    let pixels = picture;
    for (let level = 0; level < MIP_LEVELS; level++) {
      const { width, height, data } = this.#bleeds ? bled(pixels) : pixels;
      gl.texSubImage3D(
        gl.TEXTURE_2D_ARRAY,
        level,
        x >> level,
        y >> level,
        layer,
        width,
        height,
        1,
        gl.RGBA,
        gl.UNSIGNED_BYTE,
        data,
      );
      pixels = halved(pixels);
    }
  }

  #allocate(
    width: number,
    height: number,
    key: number,
  ): { page: AtlasPage; layer: number; x: number; y: number } {
    const w = Math.min(ATLAS_SIDE, Math.ceil((width + 1) / ATLAS_GRID) * ATLAS_GRID);
    const h = Math.min(ATLAS_SIDE, Math.ceil((height + 1) / ATLAS_GRID) * ATLAS_GRID);
    for (const page of this.pages) {
      for (const [index, layer] of page.layers.entries()) {
        const spot = findSpot(layer, w, h);
        if (!spot) continue;
        layer.keys.add(key);
        layer.lastUsed = this.#frame;
        return { page, layer: index, ...spot };
      }
    }
    const last = this.pages.at(-1);
    if (last && last.layers.length < this.#layers) this.#growPage(last);
    else if (this.pages.length < this.#maxPages) this.#addPage();
    else this.#clearOldestLayer();
    return this.#allocate(width, height, key);
  }

  #addPage(): void {
    this.pages.push({ index: this.pages.length, texture: this.#createTexture(1), layers: [newLayer()] });
  }

  /** Doubles the layers of a page, as the last one is rarely full. */
  #growPage(page: AtlasPage): void {
    const { texture: before, layers } = page;
    const filled = layers.length;
    while (layers.length < Math.min(filled * 2, this.#layers)) layers.push(newLayer());
    page.texture = this.#createTexture(layers.length);
    this.#gpu.copyLayers(before, ATLAS_SIDE, ATLAS_SIDE, MIP_LEVELS, filled);
    this.#gpu.gl.deleteTexture(before);
  }

  #clearOldestLayer(): void {
    const oldest = this.pages
      .flatMap((page) => page.layers)
      .reduce((a, b) => (b.lastUsed < a.lastUsed ? b : a));
    for (const key of oldest.keys) {
      this.#setOutdated(key);
      this.#records.delete(key);
    }
    // A part of the current record was on this layer: it must be painted again.
    if (this.#painting && oldest.keys.has(this.#painting.key)) this.#painting = null;
    oldest.keys.clear();
    oldest.shelves = [];
    oldest.bottom = 0;
    oldest.painted.length = 0;
  }

  #createTexture(layers: number): WebGLTexture {
    const { gl } = this.#gpu;
    const texture = gl.createTexture();
    this.#gpu.bindForUpload(texture);
    gl.texStorage3D(gl.TEXTURE_2D_ARRAY, MIP_LEVELS, gl.RGBA8, ATLAS_SIDE, ATLAS_SIDE, layers);
    this.#applyFilter();
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return texture;
  }

  #applyFilter(): void {
    const { gl } = this.#gpu;
    const isSoft = this.#filter === 'soft';
    // Nearest within a mipmap level: linear filtering would mix in neighbours on the layer.
    const [near, far] = isSoft
      ? [gl.LINEAR, gl.LINEAR_MIPMAP_LINEAR]
      : [gl.NEAREST, gl.NEAREST_MIPMAP_NEAREST];
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, near);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, far);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_LOD, this.#filter === 'coarse' ? 1 : 0);
  }
}

const newLayer = (): AtlasLayer => ({ shelves: [], bottom: 0, keys: new Set(), lastUsed: 0, painted: [] });

/** Small enough to be stored without an allocation. */
function keyOf(archive: number, record: number, dye: number = DYES.Unchanged): number {
  return (archive * 0x400 + record) * 0x80 + dye;
}

function findSpot(layer: AtlasLayer, width: number, height: number): { x: number; y: number } | null {
  const shelf = layer.shelves.find(
    (known) =>
      known.x + width <= ATLAS_SIDE && height <= known.height && known.height <= height * 1.5 + ATLAS_GRID,
  );
  if (shelf) {
    const x = shelf.x;
    shelf.x += width;
    return { x, y: shelf.y };
  }
  if (layer.bottom + height > ATLAS_SIDE) return null;
  const y = layer.bottom;
  layer.shelves.push({ y, height, x: width });
  layer.bottom += height;
  return { x: 0, y };
}
