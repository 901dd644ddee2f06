/**
 * Grass, flowers and ferns near the eye. The ground is divided into square cells, each with a slot in one buffer. A
 * cell that falls behind gives its slot to one ahead.
 */

import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { natureArchive, type Season } from '../../core/codes/textures';
import type { Steps } from '../../core/steps';
import type { MutableVec3 } from '../../core/units';
import { hashPoint, noiseAt } from '../../land/ground/noise';
import type { SpriteProgram } from '../figures/spriteProgram';
import { leanByte, SPRITE, SPRITE_FLAGS, SpriteWriter } from '../figures/sprites';
import { describeVertices } from '../gl/describeVertices';
import { DrawList } from '../gl/drawList';
import type { Gpu } from '../gl/gpu';
import type { InstancePositions } from '../gl/instancePositions';
import type { Archives } from '../textures/archives';
import { Atlas, type AtlasFilter } from '../textures/atlas';
import type { View } from '../view';
import { type GroundPass, type GroundPoint, newGroundPoint } from './groundPass';

/** Side of a cell in metres, and the number of cells from the eye's own to the farthest. */
const CELL_M = 6.4;
const REACH_CELLS = 5;
const SIDE = REACH_CELLS * 2 + 1;
const MAX_PER_CELL = 26;
/** Indices of a cell. Unused plants are included, so that adjacent cells are one draw. */
const CORNERS = MAX_PER_CELL * 6;
/** Metres above and below the eye in which plants may be: enough for all near ground. */
const MAX_HEIGHT_M = 100;
/** Cells that are planted in one frame. After a teleport the field fills within a second. */
const CELLS_PER_FRAME = 8;
const WHITE = [1, 1, 1] as const;

/** Records of the climate's nature archive: mostly blades, a few flowers. */
const KINDS = [0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 2, 3, 4, 5, 6, 7] as const;

/** Reeds and marram, from the archive of the sea's climate. */
const DUNE_KINDS = [0, 1, 0, 1, 4, 6, 7] as const;
/** Height in metres above the sea up to which bare ground is sand. */
const DUNE_HEIGHT_M = 8;

/** On sand, tufts grow in groups on the crests. On the beach below are only pebbles. */
function holdsSand(x: number, z: number, elevation: number): boolean {
  return elevation > 0.9 && noiseAt(x / 9, z / 9, 61) * 1.6 - 0.75 > 0.35 - elevation * 0.06;
}

/** What grows or lies at a point. */
type Cover = 'meadow' | 'dune' | 'pebble';
/** Pebbles are the archive's smallest rocks, drawn smaller. */
const KINDS_OF = { meadow: KINDS, dune: DUNE_KINDS, pebble: [16, 17] } as const;
const STALK_KINDS = [0, 1] as const;
/** Least and greatest size, compared with the record's own. */
const PLANT_SIZES = [0.55, 1.05] as const;
const PEBBLE_SIZES = [0.12, 0.45] as const;

/** On bare ground tufts grow in groups, in dry lands far apart. Between them are single stones. */
const DRY: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands];
function coverOfBareGround(x: number, z: number, climate: number, dice: number): Cover | null {
  const tufts = noiseAt(x / 11, z / 11, 63);
  if (tufts > (DRY.includes(climate) ? 0.58 : 0.45)) return dice < (tufts - 0.4) * 3 ? 'meadow' : null;
  return dice < 0.3 ? 'pebble' : null;
}

/** Plants stick out of eternal snow in groups, and few between. */
const inSnow = (x: number, z: number): number => (noiseAt(x / 14, z / 14, 64) > 0.52 ? 0.5 : 0.06);

function coverAt(
  x: number,
  z: number,
  { surface, climate, elevation, isSnowed, isBurnt }: GroundPoint,
  dice: number,
): Cover | null {
  if (isBurnt) return dice < 0.3 ? 'pebble' : null;
  if (surface === GROUND.Earth && elevation < DUNE_HEIGHT_M)
    return holdsSand(x, z, elevation) ? 'dune' : elevation > 0.3 && dice < 0.12 ? 'pebble' : null;
  if (isSnowed) return dice < inSnow(x, z) ? 'meadow' : null;
  if (surface === GROUND.Grass) return 'meadow';
  return surface === GROUND.Earth || surface === GROUND.Stone ? coverOfBareGround(x, z, climate, dice) : null;
}

/**
 * Metres from the origin at which all cells are planted again: farther away, single-precision positions are too
 * coarse.
 */
const MAX_ORIGIN_DISTANCE_M = 16_000;
const NOWHERE = -1e6;

export class GrassField {
  readonly perCell = MAX_PER_CELL;
  /** Number of plants in each slot. */
  readonly slotCount = new Uint8Array(SIDE * SIDE);
  /** The cell that each slot was planted for. */
  readonly #columns = new Int32Array(SIDE * SIDE);
  readonly #rows = new Int32Array(SIDE * SIDE);
  readonly #sown = new Uint8Array(SIDE * SIDE);
  /** All cells around this one are planted. Null if some may be missing. */
  #complete: { readonly column: number; readonly row: number } | null = null;
  /** Height of the ground in the middle of each cell when it was planted. */
  readonly #heights = new Float32Array(SIDE * SIDE);
  readonly #gpu: Gpu;
  readonly #ground: GroundPass;
  readonly #archives: Archives;
  readonly #atlas: Atlas;
  readonly #program: SpriteProgram;
  readonly #writer = new SpriteWriter(MAX_PER_CELL);
  /** Position of the current plant, and its width, height and opacity; reused to avoid garbage. */
  readonly #place = new Float32Array(3);
  readonly #size = Float32Array.of(0, 0, 1);
  readonly #zeros = new Uint8Array(MAX_PER_CELL * SPRITE.bytes * 4);
  readonly #point = newGroundPoint();
  /** Origin of the plants' positions. Moves with the floating origin. */
  readonly #origin: MutableVec3 = [0, 0, 0];
  readonly #inSight = new DrawList();
  /** Those of them with stones, which have contact shadows. */
  readonly #stony = new DrawList();
  readonly #hasStones = new Uint8Array(SIDE * SIDE);
  /** `version` of the view that `#inSight` was found for; 0 after plants have changed. */
  #look = 0;
  /** Middle of the cell that is checked. */
  readonly #middle: MutableVec3 = [0, 0, 0];
  readonly #places: InstancePositions;
  readonly #slot: number;
  #vao: WebGLVertexArrayObject | null = null;
  #buffer: WebGLBuffer | null = null;
  #season: Season = 'summer';
  #amount = 0;
  /** `ground.releasedCount` at the last update. */
  #releasedGround = 0;

  constructor(
    gpu: Gpu,
    ground: GroundPass,
    archives: Archives,
    program: SpriteProgram,
    places: InstancePositions,
  ) {
    this.#gpu = gpu;
    this.#places = places;
    this.#slot = places.allocate(this.#origin);
    this.#ground = ground;
    this.#archives = archives;
    // One layer is enough for the low plants of all climates that a player sees in a day.
    this.#atlas = new Atlas(gpu, archives, 1, 1, true);
    this.#program = program;
  }

  restore(): void {
    this.#atlas.restore();
    this.#vao = null;
    this.#forgetSown();
  }

  #forgetSown(): void {
    this.#sown.fill(0);
    this.#complete = null;
  }

  repaint(): Steps<void> {
    return this.#atlas.repaint();
  }

  offsetOrigin(dx: number, dz: number): void {
    this.#origin[0] += dx;
    this.#origin[2] += dz;
    this.#look = 0;
    if (Math.hypot(this.#origin[0], this.#origin[2]) >= MAX_ORIGIN_DISTANCE_M) {
      this.#origin.fill(0);
      this.#forgetSown();
    }
    this.#places.move(this.#slot, this.#origin);
  }

  /** Plants cells that have come near. `amount` is 0 to 1. */
  update(view: View, season: Season, amount: number, style: AtlasFilter): void {
    this.#atlas.filter = style;
    const { releasedCount } = this.#ground;
    if (releasedCount !== this.#releasedGround) this.#clearFloating();
    if (season !== this.#season || amount !== this.#amount || releasedCount !== this.#releasedGround)
      this.#forgetSown();
    this.#releasedGround = releasedCount;
    this.#season = season;
    this.#amount = amount;
    if (amount <= 0) return;
    if (!this.#vao) this.#create();
    const column = Math.floor((view.eye[0]! - this.#origin[0]) / CELL_M);
    const row = Math.floor((view.eye[2]! - this.#origin[2]) / CELL_M);
    if (this.#complete?.column === column && this.#complete.row === row) return;
    let left = CELLS_PER_FRAME;
    for (let z = row - REACH_CELLS; z <= row + REACH_CELLS; z++) {
      for (let x = column - REACH_CELLS; x <= column + REACH_CELLS; x++) {
        const slot = (((z % SIDE) + SIDE) % SIDE) * SIDE + (((x % SIDE) + SIDE) % SIDE);
        if (this.#isSown(slot, x, z)) continue;
        if (left-- <= 0) return;
        this.#sow(slot, x, z);
      }
    }
    if (left === CELLS_PER_FRAME) this.#complete = { column, row };
  }

  /** After a teleport there is other ground under the cells: removes plants that would hang in the air. */
  #clearFloating(): void {
    for (let slot = 0; slot < SIDE * SIDE; slot++) {
      if (this.slotCount[slot] === 0) continue;
      const height = this.#middleOf(this.#columns[slot]!, this.#rows[slot]!);
      if (Math.abs(height - this.#heights[slot]!) > 0.05) this.clearSlot(slot);
    }
  }

  /** Height of the ground in the middle of a cell, relative to the plants' origin; `NOWHERE` without ground. */
  #middleOf(column: number, row: number): number {
    const [x, y, z] = this.#origin;
    const point = this.#ground.pointAt((column + 0.5) * CELL_M + x, (row + 0.5) * CELL_M + z, this.#point);
    return point ? point.height - y : NOWHERE;
  }

  #create(): void {
    const { gl } = this.#gpu;
    this.#vao = gl.createVertexArray();
    this.#buffer = gl.createBuffer();
    this.#gpu.bindVertexArray(this.#vao);
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferData(gl.ARRAY_BUFFER, this.#zeros.length * SIDE * SIDE, gl.DYNAMIC_DRAW);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.#program.indicesFor(MAX_PER_CELL * SIDE * SIDE));
    describeVertices(gl, SPRITE);
    this.#places.attach(this.#slot);
    this.#gpu.bindVertexArray(null);
  }

  #isSown(slot: number, x: number, z: number): boolean {
    return this.#sown[slot] === 1 && this.#columns[slot] === x && this.#rows[slot] === z;
  }

  #sow(slot: number, x: number, z: number): void {
    const writer = this.#writer;
    writer.count = 0;
    const count = Math.round(MAX_PER_CELL * this.#amount);
    let known = false;
    let stones = 0;
    for (let plant = 0; plant < count; plant++) {
      const salt = plant * 3 + 200;
      const px = (x + hashPoint(x, z, salt)) * CELL_M;
      const pz = (z + hashPoint(x, z, salt + 1)) * CELL_M;
      const point = this.#ground.pointAt(px + this.#origin[0], pz + this.#origin[2], this.#point);
      if (!point) continue;
      const cover = coverAt(px, pz, point, hashPoint(z, x, salt + 1));
      const season = point.isSnowed ? 'winter' : this.#season;
      const archive = natureArchive(cover === 'dune' ? CLIMATE.Sea : point.climate, season);
      if (!this.#archives.has(archive)) continue;
      known = true;
      if (Math.hypot(point.east, point.north) > 0.7) continue;
      const dice = hashPoint(x, z, salt + 2);
      if (!cover) continue;
      // Only dry stalks are taller than the snow.
      const kinds = point.isSnowed ? STALK_KINDS : KINDS_OF[cover];
      const kind = kinds[Math.floor(dice * kinds.length)]!;
      const record = this.#atlas.record(archive, kind);
      const [least, most] = cover === 'pebble' ? PEBBLE_SIZES : PLANT_SIZES;
      const size = least + (most - least) * hashPoint(z, x, salt);
      this.#place[0] = px;
      this.#place[1] = point.height - this.#origin[1];
      this.#place[2] = pz;
      this.#size[0] = record.worldWidth * size;
      this.#size[1] = record.worldHeight * size;
      if (cover === 'pebble') stones++;
      writer.add(
        this.#place,
        0,
        this.#size,
        record.frames[0]!,
        null,
        (cover === 'pebble' ? SPRITE_FLAGS.stands : SPRITE_FLAGS.sways) |
          SPRITE_FLAGS.fades |
          (dice > 0.5 ? SPRITE_FLAGS.mirrored : 0),
        leanByte(point.east),
        leanByte(point.north),
        WHITE,
      );
    }
    this.clearSlot(slot);
    // Ground or textures are not loaded yet: try again in the next frame.
    if (!known) return;
    this.#sown[slot] = 1;
    this.#columns[slot] = x;
    this.#rows[slot] = z;
    this.#heights[slot] = this.#middleOf(x, z);
    this.slotCount[slot] = writer.count;
    this.#hasStones[slot] = Math.min(stones, 1);
    this.#gpu.gl.bufferSubData(
      this.#gpu.gl.ARRAY_BUFFER,
      slot * this.#zeros.length,
      writer.bytes,
      0,
      writer.used,
    );
  }

  /** Removes a slot's plants. Leaves the buffer bound. */
  clearSlot(slot: number): void {
    const { gl } = this.#gpu;
    this.#look = 0;
    this.slotCount[slot] = 0;
    this.#sown[slot] = 0;
    this.#complete = null;
    gl.bindBuffer(gl.ARRAY_BUFFER, this.#buffer);
    gl.bufferSubData(gl.ARRAY_BUFFER, slot * this.#zeros.length, this.#zeros);
  }

  /** Draws the contact shadows of stones. Call after the ground and before `draw`. */
  drawContacts(view: View): void {
    this.#draw(view, 'contact', this.#stony);
  }

  draw(view: View): void {
    this.#draw(view, 'picture', this.#inSight);
  }

  #draw(view: View, drawing: 'picture' | 'contact', cells: DrawList): void {
    if (this.#amount <= 0 || !this.#vao || this.#atlas.pages.length === 0) return;
    if (view.version !== this.#look) this.#find(view);
    if (cells.length === 0) return;
    this.#program.use(drawing);
    if (drawing === 'picture') this.#atlas.bind(this.#atlas.pages[0]!);
    this.#gpu.bindVertexArray(this.#vao);
    this.#gpu.drawList(cells);
  }

  #find({ wide, version }: View): void {
    this.#look = version;
    const inSight = this.#inSight;
    inSight.clear();
    this.#stony.clear();
    const middle = this.#middle;
    middle[1] = wide.eye[1]!;
    for (let slot = 0; slot < SIDE * SIDE; slot++) {
      if (this.slotCount[slot] === 0) continue;
      middle[0] = this.#origin[0] + (this.#columns[slot]! + 0.5) * CELL_M;
      middle[2] = this.#origin[2] + (this.#rows[slot]! + 0.5) * CELL_M;
      if (!wide.seesAround(middle, CELL_M, MAX_HEIGHT_M, MAX_HEIGHT_M)) continue;
      inSight.add(slot * CORNERS, CORNERS);
      if (this.#hasStones[slot]) this.#stony.add(slot * CORNERS, CORNERS);
    }
  }
}
