/**
 * Draws the detailed land. The heights of all map pixels are in one array texture, one layer ("page") each, so that
 * all pieces of one shape are one draw.
 */

import type { Season } from '../../core/codes/textures';
import { heightIndex } from '../../core/groundGrid';
import { clamp } from '../../core/maths/scalar';
import type { Steps } from '../../core/steps';
import { HEIGHTS_PER_PIXEL, MAP_PIXEL_METRES, TILE_METRES, type Vec3 } from '../../core/units';
import { GROUND_SQUARES, type GroundPicture, SURFACE_MASK, SURFACE_SIDE } from '../../land/ground/ground';
import { isBurnt } from '../../land/ground/scorch';
import { SNOW_LINE } from '../../land/ground/snowLine';
import { CullableObject, CullingSet } from '../cullingSet';
import type { FrameUniforms } from '../frameBlock';
import type { Gpu } from '../gl/gpu';
import { Program, TEXTURE_UNIT } from '../gl/program';
import type { Nearest } from '../nearest';
import type { Archives } from '../textures/archives';
import { NOISE_SIDE } from '../textures/noiseTexture';
import type { Frustum, View } from '../view';
import { type GroundAir, type GroundKind, groundFragment, groundNumbers, groundVertex } from './groundGlsl';
import { buildGroundIndices, type DetailLevel } from './groundMesh';
import { GroundPictures } from './groundPictures';
import { GroundPieces, WHOLE_PIXEL } from './groundPieces';

/** The most map pixels at a time: 6 in each direction, and some that are about to be released. */
const MAX_PAGES = 192;
/** Enough for the usual distance of 4. */
const FIRST_PAGES = 96;
const SQUARE_METRES = MAP_PIXEL_METRES / GROUND_SQUARES;
/** Drawn in this order. */
const KINDS: readonly GroundKind[] = ['plain', 'varied'];
const ALL_SQUARES = (1 << (GROUND_SQUARES * GROUND_SQUARES)) - 1;
/** Metres from the eye up to which a map pixel is drawn in squares. */
const SQUARES_UP_TO_M = 420;
/** Height of waves above the sea, in metres. */
const WAVE_HEIGHT_M = 3;

export class GroundPatch extends CullableObject {
  readonly picture: GroundPicture;
  readonly page: number;
  /** Its origin and the values of `groundNumbers`. */
  readonly numbers: Float32Array;
  /** The skirts included. */
  readonly box: Float32Array;
  /**
   * Multiplies the distances of the levels. Flat land needs few triangles: seen along the ground they are thinner
   * than a pixel.
   */
  readonly detail: number;
  /** Squares that are not plain in summer, one bit each. */
  readonly variedSquares: number;
  /** Squares in view, one bit each. */
  squaresInSight = 0;
  readonly #pass: GroundPass;

  /** `climates`: places of the climates around it in `GroundPictures`. */
  constructor(
    pass: GroundPass,
    picture: GroundPicture,
    origin: Vec3,
    page: number,
    climates: readonly number[],
  ) {
    super(origin);
    this.#pass = pass;
    const { px, py, lowest, highest, wetSquares } = picture;
    this.picture = picture;
    const top = wetSquares ? Math.max(highest, WAVE_HEIGHT_M) : highest;
    this.box = Float32Array.of(0, lowest - 80, 0, MAP_PIXEL_METRES, top, MAP_PIXEL_METRES);
    this.detail = clamp((highest - lowest) / 170, 0.4, 1.3);
    this.variedSquares =
      highest > SNOW_LINE.from
        ? ALL_SQUARES
        : picture.steepSquares | picture.riverSquares | squaresWithBorder(climates);
    this.page = page;
    this.numbers = Float32Array.of(...origin, ...groundNumbers(page, px, py, climates));
  }

  contains(x: number, z: number): boolean {
    const east = x - this.origin[0];
    const north = z - this.origin[2];
    return east >= 0 && north >= 0 && east < MAP_PIXEL_METRES && north < MAP_PIXEL_METRES;
  }

  release(): void {
    this.#pass.remove(this);
  }
}

const points = new Uint32Array(HEIGHTS_PER_PIXEL * HEIGHTS_PER_PIXEL * 2);

/** The vertices as the GPU reads them, valid until the next call: the height as a float, then both slopes. */
function pointsOf({ heights, slopes }: GroundPicture): Uint32Array {
  const heightWords = new Uint32Array(heights.buffer, heights.byteOffset, heights.length);
  const slopeWords = new Uint32Array(slopes.buffer, slopes.byteOffset, slopes.length / 2);
  for (let at = 0; at < heightWords.length; at++) {
    points[at * 2] = heightWords[at]!;
    points[at * 2 + 1] = slopeWords[at]!;
  }
  return points;
}

/** Squares beside a map pixel of another climate. `climates` of the 3 x 3 map pixels, rows northwards. */
function squaresWithBorder(climates: readonly number[]): number {
  let squares = 0;
  for (const [place, climate] of climates.entries()) {
    if (climate === climates[4]) continue;
    const [east, north] = [(place % 3) - 1, Math.floor(place / 3) - 1];
    for (let square = 0; square < GROUND_SQUARES * GROUND_SQUARES; square++) {
      const [column, row] = [Math.floor(square / GROUND_SQUARES), square % GROUND_SQUARES];
      const isBeside = (way: number, at: number) => way === 0 || at === (way < 0 ? 0 : GROUND_SQUARES - 1);
      if (isBeside(east, column) && isBeside(north, row)) squares |= 1 << square;
    }
  }
  return squares;
}

/** The ground at a point. */
export interface GroundPoint {
  height: number;
  /** Slope, metres per metre. */
  east: number;
  north: number;
  surface: number;
  climate: number;
  /** Height above the sea. */
  elevation: number;
  /** Whether eternal snow covers the point. */
  isSnowed: boolean;
  /** Whether a breach has burnt it. */
  isBurnt: boolean;
}

/** For `GroundPass.pointAt` to write into. */
export const newGroundPoint = (): GroundPoint => ({
  height: 0,
  east: 0,
  north: 0,
  surface: 0,
  climate: 0,
  elevation: 0,
  isSnowed: false,
  isBurnt: false,
});

/** Footprints in the snow. Sets the uniform that says where they are. */
interface Prints {
  place(program: Program, view: View): void;
}

export class GroundPass {
  readonly levels: readonly DetailLevel[];
  /** Number of map pixels released so far. If it has changed, there may be other land at the same place. */
  releasedCount = 0;
  readonly #gpu: Gpu;
  readonly #noise: Uint8Array;
  readonly #indices: Uint32Array;
  /** For each level, the distance up to which it is used on land of average slope. */
  readonly #upTo: Float32Array;
  readonly #patches = new CullingSet<GroundPatch>(true);
  /** The map pixel of the last `isSnowyAt`, which is asked in each frame. */
  #visited: GroundPatch | null = null;
  /** Box of the square that is checked. */
  readonly #square = new Float32Array(6);
  readonly #freePages: number[] = [];
  /** Existing pages. */
  #pages = 0;
  #surfaces: WebGLTexture | null = null;
  #heights: WebGLTexture | null = null;
  readonly #pictures: GroundPictures;
  /** The season that is shown; null before there is any land. */
  #season: Season | null = null;
  #programs!: Readonly<Record<GroundKind, Readonly<Record<GroundAir, Program>>>>;
  /** The indices of all shapes. Land and sea are drawn with it. */
  #mesh!: WebGLVertexArrayObject;
  readonly #pieces: Readonly<Record<GroundKind, GroundPieces>>;

  /** `noise` is the texture that the ground's program uses. */
  constructor(gpu: Gpu, block: FrameUniforms, archives: Archives, noise: Uint8Array) {
    this.#gpu = gpu;
    this.#noise = noise;
    this.#pictures = new GroundPictures(gpu, archives);
    const { indices, levels } = buildGroundIndices();
    this.#indices = indices;
    this.levels = levels;
    this.#upTo = Float32Array.from(levels, ({ upTo }) => upTo * (gpu.isSoftware ? 1 : 2));
    this.#setUp();
    const piecesOf = (kind: GroundKind) => new GroundPieces(gpu, block, kind, levels);
    this.#pieces = { plain: piecesOf('plain'), varied: piecesOf('varied') };
  }

  #setUp(): void {
    const { gl } = this.#gpu;
    const programOf = (kind: GroundKind, air: GroundAir) =>
      new Program(gl, `ground ${kind} ${air}`, groundVertex(kind), groundFragment(kind, air));
    const programsOf = (kind: GroundKind) => ({
      dry: programOf(kind, 'dry'),
      rain: programOf(kind, 'rain'),
      snow: programOf(kind, 'snow'),
      water: programOf(kind, 'water'),
    });
    this.#programs = { plain: programsOf('plain'), varied: programsOf('varied') };
    this.#mesh = gl.createVertexArray();
    this.#gpu.bindVertexArray(this.#mesh);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, this.#indices, gl.STATIC_DRAW);
    this.#gpu.bindVertexArray(null);
  }

  get mesh(): WebGLVertexArrayObject {
    return this.#mesh;
  }

  /** Adds pages, and keeps the contents of those that exist. */
  #growPages(): void {
    const filled = this.#pages;
    this.#pages = filled === 0 ? FIRST_PAGES : MAX_PAGES;
    for (let page = this.#pages - 1; page >= filled; page--) this.#freePages.push(page);
    this.#createPages(filled);
  }

  /** The first pages are copied from the textures before. */
  #createPages(filled: number): void {
    const { gl } = this.#gpu;
    const { surfaces, heights } = TEXTURE_UNIT;
    this.#surfaces = this.#createPageTexture(surfaces, gl.R8UI, SURFACE_SIDE, this.#surfaces, filled);
    this.#heights = this.#createPageTexture(heights, gl.RG32UI, HEIGHTS_PER_PIXEL, this.#heights, filled);
  }

  /** Leaves the texture bound to its unit. */
  #createPageTexture(
    unit: number,
    format: number,
    side: number,
    before: WebGLTexture | null,
    filled: number,
  ): WebGLTexture {
    const { gl } = this.#gpu;
    this.#gpu.activate(unit);
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D_ARRAY, texture);
    gl.texStorage3D(gl.TEXTURE_2D_ARRAY, 1, format, side, side, this.#pages);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
    gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAG_FILTER, gl.NEAREST);
    if (before && filled > 0) this.#gpu.copyLayers(before, side, side, 1, filled);
    gl.deleteTexture(before);
    return texture;
  }

  *create(picture: GroundPicture, season: Season, origin: () => Vec3): Steps<GroundPatch> {
    const { climates } = picture;
    // The season may change meanwhile.
    for (let shown: Season | null = null; shown !== (this.#season ?? season); ) {
      shown = this.#season ?? season;
      yield* this.#pictures.paint(climates, shown);
    }
    if (this.#freePages.length === 0 && this.#pages < MAX_PAGES) this.#growPages();
    const page = this.#freePages.pop();
    if (page === undefined)
      throw new Error(`[renderer] more than ${MAX_PAGES} map pixels are loaded at once`);
    const places = climates.map((climate) => this.#pictures.placeOf(climate));
    const patch = new GroundPatch(this, picture, origin(), page, places);
    if (this.#season === null) this.#showSeason(season);
    this.#upload(patch);
    this.#patches.add(patch, patch.box);
    return patch;
  }

  remove(patch: GroundPatch): void {
    if (!this.#patches.delete(patch)) return;
    if (patch === this.#visited) this.#visited = null;
    this.releasedCount++;
    this.#freePages.push(patch.page);
    // A journey may end in another season.
    if (this.#freePages.length === this.#pages) this.#season = null;
  }

  #upload({ page, picture }: GroundPatch): void {
    const { gl } = this.#gpu;
    this.#gpu.activate(TEXTURE_UNIT.surfaces);
    this.#fillPage(page, SURFACE_SIDE, gl.RED_INTEGER, gl.UNSIGNED_BYTE, picture.surfaces);
    this.#gpu.activate(TEXTURE_UNIT.heights);
    this.#fillPage(page, HEIGHTS_PER_PIXEL, gl.RG_INTEGER, gl.UNSIGNED_INT, pointsOf(picture));
  }

  /** Fills a layer of the texture at the active unit. */
  #fillPage(page: number, side: number, format: number, type: number, data: ArrayBufferView): void {
    const { gl } = this.#gpu;
    gl.texSubImage3D(gl.TEXTURE_2D_ARRAY, 0, 0, 0, page, side, side, 1, format, type, data);
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#patches.offsetOrigin(dx, dz);
    for (const { origin, numbers } of this.#patches) numbers.set(origin);
  }

  /** Whether the land around a point is covered with snow, as it was last drawn. */
  isSnowyAt(x: number, z: number): boolean {
    if (!this.#season) return false;
    if (!this.#visited?.contains(x, z)) {
      this.#visited = null;
      for (const patch of this.#patches) if (patch.contains(x, z)) this.#visited = patch;
    }
    return this.#visited !== null && this.#pictures.isSnowy(this.#visited.picture.climates[4]!, this.#season);
  }

  /** Writes the ground at a point into `out` and returns it; null where there is no land. */
  pointAt(x: number, z: number, out: GroundPoint): GroundPoint | null {
    for (const patch of this.#patches) {
      if (!patch.contains(x, z)) continue;
      const { origin, picture } = patch;
      const lx = x - origin[0];
      const lz = z - origin[2];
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
      out.isSnowed = out.elevation > SNOW_LINE.from && this.#isSnowed(out.elevation, lx, lz);
      out.isBurnt = picture.burnt && isBurnt(lx, lz);
      return out;
    }
    return null;
  }

  /** The same patches as in the ground's program. */
  #isSnowed(elevation: number, x: number, z: number): boolean {
    const column = Math.floor((x / MAP_PIXEL_METRES) * 5 * NOISE_SIDE) % NOISE_SIDE;
    const row = Math.floor((z / MAP_PIXEL_METRES) * 5 * NOISE_SIDE) % NOISE_SIDE;
    const patches = this.#noise[(row * NOISE_SIDE + column) * 4]! / 255;
    return elevation > SNOW_LINE.from + SNOW_LINE.patches * patches + SNOW_LINE.full * 0.4;
  }

  get inSight(): Nearest<GroundPatch> {
    return this.#patches.inSight;
  }

  /**
   * Finds the pieces in view. Call before the frame's uniforms are uploaded. Returns false if nothing has changed.
   */
  find(view: View): boolean {
    if (!this.#patches.find(view)) return false;
    this.#findPieces(view.wide);
    return true;
  }

  /** Makes the next `find` search again, even if the view rests. */
  invalidate(): void {
    this.#patches.invalidate();
  }

  write(): void {
    for (const kind of KINDS) this.#pieces[kind].write();
  }

  draw(view: View, season: Season, prints: Prints, air: GroundAir): void {
    if (season !== this.#season) this.#changeSeason(season);
    if (this.inSight.count === 0) return;
    this.#pictures.bind(this.#season ?? season);
    for (const kind of KINDS) {
      if (this.#pieces[kind].isEmpty) continue;
      const program = this.#programs[kind][air];
      program.use();
      if (kind === 'varied') prints.place(program, view);
      this.#pieces[kind].draw(this.#mesh);
    }
  }

  #findPieces(view: Frustum): void {
    const { inSight } = this;
    for (const kind of KINDS) this.#pieces[kind].clear();
    for (let place = 0; place < inSight.count; place++) {
      const patch = inSight.at(place);
      const distance = inSight.distanceAt(place);
      if (distance < SQUARES_UP_TO_M) this.#addSquares(patch, view);
      else {
        patch.squaresInSight = ALL_SQUARES;
        this.#addPiece(patch, this.levelAt(distance, patch), WHOLE_PIXEL);
      }
    }
  }

  /** Adds the squares in view of a near map pixel, each with its own detail, nearest first. */
  #addSquares(patch: GroundPatch, view: Frustum): void {
    const { origin, picture } = patch;
    const middle = MAP_PIXEL_METRES / 2;
    const isEast = view.eye[0]! - origin[0] > middle;
    const isNorth = view.eye[2]! - origin[2] > middle;
    const box = this.#square;
    box[1] = picture.lowest - 10;
    box[4] = patch.box[4]!;
    patch.squaresInSight = 0;
    for (let index = 0; index < GROUND_SQUARES * GROUND_SQUARES; index++) {
      const across = Math.floor(index / GROUND_SQUARES);
      const along = index % GROUND_SQUARES;
      const column = isEast ? GROUND_SQUARES - 1 - across : across;
      const row = isNorth ? GROUND_SQUARES - 1 - along : along;
      box[0] = column * SQUARE_METRES;
      box[2] = row * SQUARE_METRES;
      box[3] = box[0] + SQUARE_METRES;
      box[5] = box[2] + SQUARE_METRES;
      if (!view.seesBox(box, origin)) continue;
      const square = column * GROUND_SQUARES + row;
      patch.squaresInSight |= 1 << square;
      this.#addPiece(patch, this.levelAt(view.levelDistanceToBox(box, origin), patch), square);
    }
  }

  /** The skirt must cover cracks beside land of another detail. */
  #addPiece(patch: GroundPatch, level: number, square: number): void {
    const kind = this.#isVaried(patch, square) ? 'varied' : 'plain';
    this.#pieces[kind].add(patch.numbers, level, square, 1 + this.levels[level]!.step * 4);
  }

  #isVaried({ variedSquares, picture }: GroundPatch, square: number): boolean {
    const season = this.#season ?? 'summer';
    if (season === 'winter' || this.#pictures.hasWhite(picture.climates[4]!, season)) return true;
    return (variedSquares & (square === WHOLE_PIXEL ? ALL_SQUARES : 1 << square)) !== 0;
  }

  levelAt(distance: number, { detail }: GroundPatch): number {
    let level = 0;
    while (distance >= this.#upTo[level]! * detail) level++;
    return level;
  }

  /** Paints one layer per frame. The land changes to the season when all are painted. */
  #changeSeason(season: Season): void {
    const climates = new Set([...this.#patches].flatMap(({ picture }) => [...picture.climates]));
    if (!this.#pictures.paint(climates, season).next().done) return;
    this.#showSeason(season);
  }

  /** Call when its pictures are painted. */
  #showSeason(season: Season): void {
    this.#season = season;
    this.#pictures.keepOnly(season);
    this.invalidate();
  }

  repaint(): Steps<void> {
    return this.#pictures.repaint();
  }

  sharpen(samples: number): void {
    this.#pictures.sharpen(samples);
  }

  restore(): void {
    this.#setUp();
    this.#pictures.restore();
    if (this.#pages > 0) this.#createPages(0);
    for (const patch of this.#patches) this.#upload(patch);
  }
}
