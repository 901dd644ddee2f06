/** Draws the land: one call for each map pixel in sight, with as much detail as its distance deserves. */

import { GROUND, GROUND_SURFACES } from '../../core/codes/ground';
import { CLIMATE_COUNT, type Climate, FIRST_CLIMATE } from '../../core/codes/places';
import { groundArchive, type Season } from '../../core/codes/textures';
import { heightIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import type { Steps } from '../../core/steps';
import { MAP_PIXEL_METRES, type MutableVec3, TILE_METRES, type Vec3 } from '../../core/units';
import { GROUND_VERTEX_BYTES, type GroundPicture, SURFACE_MASK } from '../../land/ground/ground';
import type { Gpu } from '../gl/gpu';
import type { Places } from '../gl/places';
import { Program, TEXTURE_UNIT } from '../gl/program';
import { Nearest } from '../nearest';
import type { Archives } from '../textures/archives';
import { colourPixels, type Pixels, resized } from '../textures/pixels';
import { createLayers, uploadLayer } from '../textures/sheets';
import type { Standing } from '../types';
import type { View } from '../view';
import { GROUND_FRAGMENT, GROUND_VERTEX, groundNumbers } from './groundGlsl';
import { buildGroundIndices, type DetailLevel, type IndexRange, SQUARES } from './groundMesh';

/** Map pixels that may be up at a time: a view of 6 all around, and some that are on their way out. */
const PAGES = 192;
const SURFACE_SIDE = 256;
const SQUARE_METRES = MAP_PIXEL_METRES / SQUARES;
/** Metres from the eye up to which a map pixel is drawn in squares. */
export const SQUARES_UP_TO = 420;
const SURFACES = GROUND_SURFACES.length;
const SEASONS: readonly Season[] = ['summer', 'winter'];

export class GroundPatch implements Standing {
  readonly origin: MutableVec3;
  readonly picture: GroundPicture;
  readonly page: number;
  /** Of its place on the card. */
  readonly slot: number;
  visible = true;
  vao: WebGLVertexArrayObject | null = null;
  buffer: WebGLBuffer | null = null;
  /** With the skirts of its edges. */
  readonly box: ArrayLike<number>;

  constructor(picture: GroundPicture, origin: Vec3, page: number, slot: number) {
    this.picture = picture;
    this.box = [0, picture.lowest - 80, 0, MAP_PIXEL_METRES, picture.highest, MAP_PIXEL_METRES];
    this.origin = [...origin];
    this.page = page;
    this.slot = slot;
  }
}

/** What the ground is like under a point. */
export interface GroundPoint {
  height: number;
  /** Steepness, metres a metre. */
  east: number;
  north: number;
  surface: number;
  climate: number;
  /** Above the sea. */
  elevation: number;
}

/** What is pressed into the ground: it tells the program where it lies. */
interface Prints {
  place(program: Program, view: View, shown: boolean): void;
}

export class GroundPass {
  readonly levels: readonly DetailLevel[];
  /** As the last `draw` found them. */
  readonly inSight = new Nearest<GroundPatch>();
  /** Map pixels that have gone so far: other land may lie where they lay. */
  gone = 0;
  readonly #gpu: Gpu;
  readonly #archives: Archives;
  readonly #places: Places;
  readonly #indices: Uint16Array;
  /** Stretches the distances of all levels. */
  readonly #detail: number;
  readonly #patches = new Set<GroundPatch>();
  /** Squares to draw at each level, a bit for each. */
  readonly #shown: Uint32Array;
  /** The square that is looked at. */
  readonly #square = new Float32Array(6);
  readonly #freePages = Array.from({ length: PAGES }, (_, index) => PAGES - 1 - index);
  /** Pictures by layer; filled when a climate first comes into sight. */
  #painted = new Map<number, Pixels>();
  /** What the land wears; null before any is up. */
  #season: Season | null = null;
  #turning: { readonly season: Season; readonly steps: Steps<void> } | null = null;
  /** First layers of climates whose grass lies under snow. */
  readonly #snowy = new Set<number>();
  #size: readonly [number, number] = [64, 64];
  #program!: Program;
  #indexBuffer!: WebGLBuffer;
  #surfaces!: WebGLTexture;
  #colours: WebGLTexture | null = null;
  #samples = 4;
  #toldSkirt = 0;

  constructor(gpu: Gpu, archives: Archives, places: Places) {
    this.#gpu = gpu;
    this.#places = places;
    this.#archives = archives;
    const { indices, levels } = buildGroundIndices();
    this.#indices = indices;
    this.levels = levels;
    this.#shown = new Uint32Array(levels.length);
    this.#detail = gpu.isSoftware ? 1 : 2;
    this.#setUp();
  }

  #setUp(): void {
    const { gl } = this.#gpu;
    this.#program = new Program(gl, 'ground', GROUND_VERTEX, GROUND_FRAGMENT);
    this.#toldSkirt = 0;
    this.#indexBuffer = gl.createBuffer();
    gl.bindVertexArray(null);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#indexBuffer);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.#indices, gl.STATIC_DRAW);
    this.#surfaces = gl.createTexture();
    this.#gpu.activate(TEXTURE_UNIT.surfaces);
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, this.#surfaces);
    gl.texStorage3D(gl.TEXTURE_2D_ARRAY, 1, gl.R8UI, SURFACE_SIDE, SURFACE_SIDE, PAGES);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
  }

  *create(picture: GroundPicture, season: Season, origin: () => Vec3): Steps<GroundPatch> {
    yield* this.#paint(picture.climates, season);
    if (this.#season && this.#season !== season) yield* this.#paint(picture.climates, this.#season);
    const page = this.#freePages.pop();
    if (page === undefined) throw new Error(`[renderer] more than ${PAGES} map pixels are up at once`);
    const at = origin();
    const slot = this.#places.take(
      at,
      groundNumbers(page, picture.px, picture.py, Array.from(picture.climates, climateIndex)),
    );
    const patch = new GroundPatch(picture, at, page, slot);
    this.#season ??= season;
    this.#upload(patch);
    this.#patches.add(patch);
    return patch;
  }

  release(standing: Standing): boolean {
    if (!(standing instanceof GroundPatch) || !this.#patches.delete(standing)) return false;
    this.gone++;
    this.#gpu.gl.deleteVertexArray(standing.vao);
    this.#gpu.gl.deleteBuffer(standing.buffer);
    this.#freePages.push(standing.page);
    this.#places.release(standing.slot);
    return true;
  }

  #upload(patch: GroundPatch): void {
    const { gl } = this.#gpu;
    patch.vao = gl.createVertexArray();
    patch.buffer = gl.createBuffer();
    gl.bindVertexArray(patch.vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, patch.buffer);
    gl.bufferData(gl.ARRAY_BUFFER, patch.picture.vertices, gl.STATIC_DRAW);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#indexBuffer);
    gl.vertexAttribPointer(0, 1, gl.FLOAT, false, GROUND_VERTEX_BYTES, 0);
    gl.vertexAttribPointer(1, 4, gl.BYTE, true, GROUND_VERTEX_BYTES, 4);
    gl.enableVertexAttribArray(0);
    gl.enableVertexAttribArray(1);
    this.#places.describe(patch.slot);
    gl.bindVertexArray(null);
    this.#gpu.activate(TEXTURE_UNIT.surfaces);
    gl.texSubImage3D(
      gl.TEXTURE_2D_ARRAY,
      0,
      0,
      0,
      patch.page,
      SURFACE_SIDE,
      SURFACE_SIDE,
      1,
      gl.RED_INTEGER,
      gl.UNSIGNED_BYTE,
      patch.picture.surfaces,
    );
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    for (const { origin, slot } of this.#patches) {
      origin[0] += dx;
      origin[1] += dy;
      origin[2] += dz;
      this.#places.move(slot, origin);
    }
  }

  /** Whether snow covers the land around a point, as it was last drawn. */
  isSnowyAt(x: number, z: number): boolean {
    if (!this.#season || this.#snowy.size === 0) return false;
    for (const patch of this.#patches) {
      const { origin } = patch;
      const inside = x >= origin[0] && z >= origin[2] && x < origin[0] + MAP_PIXEL_METRES;
      if (inside && z < origin[2] + MAP_PIXEL_METRES)
        return this.#snowy.has(firstLayer(patch.picture.climates[4]!, this.#season));
    }
    return false;
  }

  /** Null where no ground is up. */
  pointAt(x: number, z: number, out: GroundPoint): GroundPoint | null {
    for (const { origin, picture } of this.#patches) {
      const lx = x - origin[0];
      const lz = z - origin[2];
      if (lx < 0 || lz < 0 || lx >= MAP_PIXEL_METRES || lz >= MAP_PIXEL_METRES) continue;
      const column = Math.floor(lx / TILE_METRES);
      const row = Math.floor(lz / TILE_METRES);
      const u = lx / TILE_METRES - column;
      const v = lz / TILE_METRES - row;
      const heightOf = (c: number, r: number) => picture.heights[heightIndex(c, r)]!;
      const southWest = heightOf(column, row);
      const northEast = heightOf(column + 1, row + 1);
      const east = u >= v ? heightOf(column + 1, row) - southWest : northEast - heightOf(column, row + 1);
      const north = u >= v ? northEast - heightOf(column + 1, row) : heightOf(column, row + 1) - southWest;
      out.elevation = southWest + east * u + north * v;
      out.height = origin[1] + out.elevation;
      out.east = east / TILE_METRES;
      out.north = north / TILE_METRES;
      out.surface =
        SURFACE_MASK &
        picture.surfaces[Math.floor(row * 2 + v * 2) * SURFACE_SIDE + Math.floor(column * 2 + u * 2)]!;
      out.climate = picture.climates[4]!;
      return out;
    }
    return null;
  }

  draw(view: View, season: Season, prints: Prints): void {
    const { gl } = this.#gpu;
    if (season !== this.#season) this.#turnTo(season);
    this.#findInSight(view);
    const { inSight } = this;
    if (inSight.count === 0) return;
    const program = this.#program;
    program.use();
    prints.place(program, view, season === 'winter');
    const seasonsBefore = SEASONS.indexOf(this.#season ?? season);
    gl.uniform2f(program.place('layers'), SEASONS.length * SURFACES, seasonsBefore * SURFACES);
    this.#gpu.bindColours(this.#colours);
    for (let place = 0; place < inSight.count; place++) {
      const patch = inSight.at(place);
      const distance = inSight.distanceAt(place);
      gl.bindVertexArray(patch.vao);
      if (distance < SQUARES_UP_TO) this.#drawSquares(patch, view);
      else {
        const level = this.levelAt(distance, patch.picture);
        this.#hangSkirt(level);
        this.#gpu.drawIndexed(level.whole.count, level.whole.first);
      }
    }
  }

  /** Near the eye: only the squares in sight, each with its own detail. */
  #drawSquares(patch: GroundPatch, view: View): void {
    const box = this.#square;
    box[1] = patch.picture.lowest - 10;
    box[4] = patch.picture.highest;
    const shown = this.#shown.fill(0);
    for (let square = 0; square < SQUARES * SQUARES; square++) {
      box[0] = Math.floor(square / SQUARES) * SQUARE_METRES;
      box[2] = (square % SQUARES) * SQUARE_METRES;
      box[3] = box[0] + SQUARE_METRES;
      box[5] = box[2] + SQUARE_METRES;
      if (!view.seesBox(box, patch.origin)) continue;
      const far = view.levelDistanceToBox(box, patch.origin);
      shown[this.levels.indexOf(this.levelAt(far, patch.picture))]! |= 1 << square;
    }
    for (let index = 0; index < shown.length; index++) {
      if (shown[index] === 0) continue;
      this.#hangSkirt(this.levels[index]!);
      this.drawRanges(this.levels[index]!.squares, shown[index]!);
    }
  }

  /** Those whose bit is set; what lies side by side in the index buffer is one draw. */
  drawRanges(ranges: readonly IndexRange[], chosen: number): void {
    let first = 0;
    let count = 0;
    for (let index = 0; index < ranges.length; index++) {
      if (chosen & (1 << index)) {
        if (count === 0) first = ranges[index]!.first;
        count += ranges[index]!.count;
      } else if (count > 0) {
        this.#gpu.drawIndexed(count, first);
        count = 0;
      }
    }
    if (count > 0) this.#gpu.drawIndexed(count, first);
  }

  /** It hides the cracks beside land of another detail. */
  #hangSkirt({ step }: DetailLevel): void {
    if (step !== this.#toldSkirt) this.#gpu.gl.uniform1f(this.#program.place('skirt'), 1 + step * 4);
    this.#toldSkirt = step;
  }

  /** Flat land needs few triangles: seen along the ground they are thinner than a pixel. */
  levelAt(distance: number, { highest, lowest }: GroundPicture): DetailLevel {
    const detail = this.#detail * clamp((highest - lowest) / 170, 0.4, 1.3);
    for (const level of this.levels) if (distance < level.upTo * detail) return level;
    return this.levels.at(-1)!;
  }

  #findInSight(view: View): void {
    this.inSight.clear();
    for (const patch of this.#patches) {
      if (patch.visible && view.seesBox(patch.box, patch.origin))
        this.inSight.add(patch, view.levelDistanceToBox(patch.box, patch.origin));
    }
  }

  /** Paints a layer in each frame; the land changes its looks when all are there. */
  #turnTo(season: Season): void {
    if (this.#turning?.season !== season) {
      const climates = new Set([...this.#patches].flatMap(({ picture }) => [...picture.climates]));
      this.#turning = { season, steps: this.#paint(climates, season) };
    }
    if (!this.#turning.steps.next().done) return;
    this.#turning = null;
    this.#season = season;
  }

  /** Pictures of the climates that were not painted before, one with each step. */
  *#paint(climates: Iterable<number>, season: Season): Steps<void> {
    for (const climate of climates) {
      const first = firstLayer(climate, season);
      const archive = groundArchive(knownClimate(climate), season);
      for (let record = 0; record < SURFACES; record++) {
        if (this.#painted.has(first + record)) continue;
        const [bitmap] = this.#archives.record(archive, record).frames;
        this.#paintLayer(first + record, colourPixels(bitmap!));
        yield;
      }
    }
  }

  #paintLayer(layer: number, pixels: Pixels): void {
    if (!this.#colours) {
      this.#size = [pixels.width, pixels.height];
      this.#colours = this.#createColours();
    }
    const fitted = resized(pixels, ...this.#size);
    if (layer % SURFACES === GROUND.Grass && isWhite(fitted)) this.#snowy.add(layer - GROUND.Grass);
    this.#painted.set(layer, fitted);
    this.#gpu.fillColours(this.#colours);
    uploadLayer(this.#gpu, layer, fitted);
  }

  #createColours(): WebGLTexture {
    const texture = createLayers(this.#gpu, ...this.#size, CLIMATE_COUNT * SEASONS.length * SURFACES);
    this.#setSamples();
    return texture;
  }

  sharpen(samples: number): void {
    if (samples === this.#samples) return;
    this.#samples = samples;
    if (!this.#colours) return;
    this.#gpu.fillColours(this.#colours);
    this.#setSamples();
  }

  /** For the texture that is bound. */
  #setSamples(): void {
    // Costs a processor that draws by itself a third of its frames.
    this.#gpu.setAnisotropy(this.#gpu.gl.TEXTURE_2D_ARRAY, this.#gpu.isSoftware ? 1 : this.#samples);
  }

  restore(): void {
    this.#setUp();
    if (this.#colours) {
      this.#colours = this.#createColours();
      for (const [layer, pixels] of this.#painted) uploadLayer(this.#gpu, layer, pixels);
    }
    for (const patch of this.#patches) this.#upload(patch);
  }
}

function knownClimate(climate: number): Climate {
  return clamp(climate, FIRST_CLIMATE, FIRST_CLIMATE + CLIMATE_COUNT - 1) as Climate;
}

function climateIndex(climate: number): number {
  return knownClimate(climate) - FIRST_CLIMATE;
}

/** The first of a climate's texture layers in a season. */
function firstLayer(climate: number, season: Season): number {
  return (climateIndex(climate) * SEASONS.length + SEASONS.indexOf(season)) * SURFACES;
}

function isWhite({ data }: Pixels): boolean {
  let blue = 0;
  for (let at = 2; at < data.length; at += 4) blue += data[at]!;
  return blue / (data.length / 4) > 150;
}
