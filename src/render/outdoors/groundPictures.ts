/**
 * Textures of the ground: an array texture for each season, in which a climate has one layer for each surface. Only
 * climates that were in sight have layers.
 */

import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE_COUNT, type Climate, FIRST_CLIMATE } from '../../core/codes/places';
import { groundArchive, type Season } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import type { Steps } from '../../core/steps';
import { type Gpu, levelsOf } from '../gl/gpu';
import { TEXTURE_UNIT } from '../gl/program';
import type { Archives } from '../textures/archives';
import { colourPixels, fitted, halved, type Pixels } from '../textures/pixels';
import { createLayers, uploadLayer } from '../textures/sheets';
import { FIRST_LAID, WHITE_FROM } from './groundGlsl';

export const SURFACES = GROUND_SURFACES.length;
const FIRST_LAID_RECORD = GROUND_SURFACES.indexOf(FIRST_LAID);
/** Bright pixels that a meadow may have, as a fraction. */
const FLOWERS_SHARE = 0.05;
/** Maximum side of a ground texture in pixels: there may be 160 layers. */
const MAX_TEXTURE_SIDE = 512;
/** Climates that a new texture has room for. */
const FIRST_ROOM = 4;

interface SeasonPictures {
  texture: WebGLTexture;
  /** Climates that the texture has layers for. */
  room: number;
  /** Layers that have their picture. */
  readonly painted: Set<number>;
  /** Places of the climates whose grass is snow. */
  readonly snowy: Set<number>;
  /** By place: a bit for each natural surface that is so bright that parts of it are drawn as snow. */
  readonly white: number[];
}

export class GroundPictures {
  readonly #gpu: Gpu;
  readonly #archives: Archives;
  /** By place: the first layer of a climate is its place times `SURFACES`, in all seasons. */
  readonly #climates: Climate[] = [];
  readonly #seasons = new Map<Season, SeasonPictures>();
  /** All layers have the size of the largest texture. */
  #size: readonly [width: number, height: number] = [64, 64];
  #samples = 4;

  constructor(gpu: Gpu, archives: Archives) {
    this.#gpu = gpu;
    this.#archives = archives;
  }

  placeOf(climate: number): number {
    const known = clamp(climate, FIRST_CLIMATE, FIRST_CLIMATE + CLIMATE_COUNT - 1) as Climate;
    const place = this.#climates.indexOf(known);
    return place < 0 ? this.#climates.push(known) - 1 : place;
  }

  /** Whether a climate's grass is snow. */
  isSnowy(climate: number, season: Season): boolean {
    return this.#seasons.get(season)?.snowy.has(this.placeOf(climate)) === true;
  }

  /** Whether parts of a climate's ground are drawn as snow. */
  hasWhite(climate: number, season: Season): boolean {
    return (this.#seasons.get(season)?.white[this.placeOf(climate)] ?? 0) !== 0;
  }

  bind(season: Season): void {
    this.#gpu.bindColours(this.#seasons.get(season)?.texture ?? null, TEXTURE_UNIT.ground);
  }

  /** Paints the textures of climates that are missing, one with each step. */
  *paint(climates: Iterable<number>, season: Season): Steps<void> {
    for (const climate of climates) {
      const first = this.placeOf(climate) * SURFACES;
      for (let layer = first; layer < first + SURFACES; layer++) {
        if (this.#seasons.get(season)?.painted.has(layer)) continue;
        this.#paintLayer(season, layer);
        yield;
      }
    }
  }

  /** Deletes the textures of other seasons. */
  keepOnly(season: Season): void {
    for (const [other, { texture }] of this.#seasons) {
      if (other === season) continue;
      this.#gpu.gl.deleteTexture(texture);
      this.#seasons.delete(other);
    }
  }

  /** Paints all layers again from the archives. */
  *repaint(): Steps<void> {
    for (const [season, { painted }] of this.#seasons) {
      for (const layer of [...painted]) {
        this.#paintLayer(season, layer);
        yield;
      }
    }
  }

  #pictureOf(season: Season, layer: number): Pixels {
    const archive = groundArchive(this.#climates[Math.floor(layer / SURFACES)]!, season);
    let picture = colourPixels(this.#archives.record(archive, layer % SURFACES).frames[0]!);
    while (Math.max(picture.width, picture.height) > MAX_TEXTURE_SIDE) picture = halved(picture);
    return picture;
  }

  #paintLayer(season: Season, layer: number): void {
    const picture = this.#pictureOf(season, layer);
    const [width, height] = this.#size;
    if (picture.width > width || picture.height > height) {
      this.#size = [Math.max(width, picture.width), Math.max(height, picture.height)];
      this.#createAgain();
    }
    const place = Math.floor(layer / SURFACES);
    const surface = layer % SURFACES;
    const pictures = this.#withRoomFor(season, place + 1);
    if (surface === GROUND.Grass) {
      if (isWhite(picture)) pictures.snowy.add(place);
      else pictures.snowy.delete(place);
    }
    const others = (pictures.white[place] ?? 0) & ~(1 << surface);
    const isNaturalWhite = surface < FIRST_LAID_RECORD && hasWhite(picture);
    pictures.white[place] = others | (Number(isNaturalWhite) << surface);
    pictures.painted.add(layer);
    this.#gpu.bindForUpload(pictures.texture);
    uploadLayer(this.#gpu, layer, fitted(picture, ...this.#size));
  }

  #withRoomFor(season: Season, climates: number): SeasonPictures {
    let pictures = this.#seasons.get(season);
    if (!pictures) {
      const room = Math.max(FIRST_ROOM, climates);
      pictures = {
        texture: this.#createTexture(room),
        room,
        painted: new Set(),
        snowy: new Set(),
        white: [],
      };
      this.#seasons.set(season, pictures);
    } else if (climates > pictures.room) {
      const { texture: before, room } = pictures;
      pictures.room = Math.min(CLIMATE_COUNT, Math.max(climates, room * 2));
      pictures.texture = this.#createTexture(pictures.room);
      this.#gpu.copyLayers(before, ...this.#size, levelsOf(...this.#size), room * SURFACES);
      this.#gpu.gl.deleteTexture(before);
    }
    return pictures;
  }

  /** Leaves the texture bound. */
  #createTexture(room: number): WebGLTexture {
    const texture = createLayers(this.#gpu, ...this.#size, room * SURFACES);
    this.#setSamples();
    return texture;
  }

  /** Creates the textures again, in their present size, and reads their pictures from the archives. */
  #createAgain(): void {
    for (const [season, pictures] of this.#seasons) {
      this.#gpu.gl.deleteTexture(pictures.texture);
      pictures.texture = this.#createTexture(pictures.room);
      for (const layer of pictures.painted)
        uploadLayer(this.#gpu, layer, fitted(this.#pictureOf(season, layer), ...this.#size));
    }
  }

  restore(): void {
    this.#createAgain();
  }

  /** Samples of the anisotropic filter. */
  sharpen(samples: number): void {
    if (samples === this.#samples) return;
    this.#samples = samples;
    for (const { texture } of this.#seasons.values()) {
      this.#gpu.bindForUpload(texture);
      this.#setSamples();
    }
  }

  /** For the bound texture. */
  #setSamples(): void {
    // Anisotropic filtering costs a software renderer a third of its frame rate.
    this.#gpu.setAnisotropy(this.#gpu.gl.TEXTURE_2D_ARRAY, this.#gpu.isSoftware ? 1 : this.#samples);
  }
}

/** The same test as in the ground's program. Single bright pixels are flowers. */
function hasWhite({ data }: Pixels): boolean {
  let count = 0;
  for (let at = 0; at < data.length; at += 4) {
    if (Math.min(data[at]!, data[at + 2]!) * data[at + 1]! > WHITE_FROM * 255 * 255) count++;
  }
  return count / (data.length / 4) > FLOWERS_SHARE;
}

function isWhite({ data }: Pixels): boolean {
  let blue = 0;
  for (let at = 2; at < data.length; at += 4) blue += data[at]!;
  return blue / (data.length / 4) > 150;
}
