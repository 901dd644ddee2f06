/** Walkable grid of a town with pathfinding. */

import type { CpuMesh, ScenePart, TownBlock } from '../../assets/records';
import { BLOCK_NATURE_ARCHIVE, DECOR_ARCHIVE, LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { FIRST_TREE } from '../../core/codes/trees';
import { clamp, lengthOf } from '../../core/maths/scalar';
import { MinHeap } from '../../core/minHeap';
import type { Steps } from '../../core/steps';
import { TILE_METRES, TILES_PER_BLOCK } from '../../core/units';
import { AUTOMAP } from '../../land/places/automap';
import { type PathPoint, type WalkingPath, walkingPath } from '../../life/towns/walkingPath';
import type { PlannedBlock, TownPlan } from '../exterior/townPlan';

const CELLS_PER_BLOCK = 64;
const CELL = (TILE_METRES * TILES_PER_BLOCK) / CELLS_PER_BLOCK;
/** Cost of grass, so that paths prefer streets. */
const OPEN_COST = 4;
/** Maximum number of cells that a search visits. */
const MAX_CELLS = 5000;
/** The same for a way around the next houses, but not to a gate of the town and back. */
const SHORT_WAY_CELLS = 80;
/** Only geometry between these heights in metres blocks the way: kerbs and signs do not. */
const [STEP, HEAD] = [0.35, 1.7];
/** Metres between two samples of a model. */
const SAMPLE_GAP_M = 0.7;

/**
 * The eight neighbours of a cell, diagonal ones last. Plain arrays, because the search reads them thousands
 * of times per frame.
 */
const STEP_EAST = [1, -1, 0, 0, 1, 1, -1, -1];
const STEP_NORTH = [0, 0, 1, -1, 1, -1, 1, -1];
const STRAIGHT = 4;

/** Whether the town map has a street at a position of a block. */
export const isStreet = ({ fldHeader: { autoMapData } }: TownBlock, x: number, z: number): boolean =>
  autoMapData[Math.floor(z / CELL) * CELLS_PER_BLOCK + Math.floor(x / CELL)] === AUTOMAP.way;

/** Ground covered by a model: pairs of x and z in its own coordinates. */
type Footprint = readonly number[];

/** Cache by model, because each one is placed many times. */
export class Footprints {
  readonly #known = new Map<number, Footprint>();

  constructor(private readonly meshOf: (modelId: number) => CpuMesh) {}

  of(modelId: number): Footprint {
    let footprint = this.#known.get(modelId);
    if (!footprint) {
      footprint = footprintOf(this.meshOf(modelId));
      this.#known.set(modelId, footprint);
    }
    return footprint;
  }
}

function footprintOf({ positions, indices }: CpuMesh): Footprint {
  const points = new Map<number, readonly [number, number]>();
  for (let index = 0; index < indices.length; index += 3) {
    const corners = [0, 1, 2].map((corner) => indices[index + corner]! * 3);
    const heights = corners.map((at) => positions[at + 1]!);
    if (Math.max(...heights) < STEP || Math.min(...heights) > HEAD) continue;
    // Edges are enough, because no triangle is larger than a cell.
    for (const [corner, from] of corners.entries()) {
      const to = corners[(corner + 1) % 3]!;
      const [x, z] = [positions[from]!, positions[from + 2]!];
      const [dx, dz] = [positions[to]! - x, positions[to + 2]! - z];
      const steps = Math.ceil(Math.hypot(dx, dz) / SAMPLE_GAP_M) + 1;
      for (let step = 0; step <= steps; step++) {
        const [px, pz] = [x + (dx * step) / steps, z + (dz * step) / steps];
        points.set(Math.round(px / SAMPLE_GAP_M) * 4096 + Math.round(pz / SAMPLE_GAP_M), [px, pz]);
      }
    }
  }
  return [...points.values()].flat();
}

/** Positions are in metres from the map pixel's south-west corner. */
export class StreetGrid {
  readonly #west: number;
  readonly #south: number;
  readonly #width: number;
  readonly #height: number;
  /** Cost of each cell; 0 is blocked. */
  readonly #cost: Uint8Array;
  /** Cells with a house, which block the view. */
  readonly #houses: Uint8Array;
  readonly #ways: number[] = [];
  /** Original costs of cells that `obstruct` has blocked. */
  readonly #obstructed = new Map<number, number>();
  // State of the current search. A cell's values are valid if it has the search's number.
  readonly #search: Uint32Array;
  readonly #spent: Float32Array;
  readonly #before: Int32Array;
  readonly #open = new MinHeap();
  #searches = 0;

  private constructor({ location, blocks }: TownPlan) {
    const { width, height } = location.exterior.exteriorData;
    this.#width = width * CELLS_PER_BLOCK;
    this.#height = height * CELLS_PER_BLOCK;
    this.#west = Math.min(...blocks.map(({ x }) => x));
    this.#south = Math.min(...blocks.map(({ z }) => z));
    const cells = this.#width * this.#height;
    this.#cost = new Uint8Array(cells);
    this.#houses = new Uint8Array(cells);
    this.#search = new Uint32Array(cells);
    this.#spent = new Float32Array(cells);
    this.#before = new Int32Array(cells);
  }

  /** Builds the grid, one block per step. */
  static *build(plan: TownPlan, footprints: Footprints): Steps<StreetGrid> {
    const grid = new StreetGrid(plan);
    for (const planned of plan.blocks) {
      grid.#map(planned);
      grid.#close(planned, footprints);
      yield;
    }
    for (const [cell, cost] of grid.#cost.entries()) if (cost === 1) grid.#ways.push(cell);
    return grid;
  }

  #map({ block, column, row }: PlannedBlock): void {
    for (const [index, code] of block.fldHeader.autoMapData.entries()) {
      const x = column * CELLS_PER_BLOCK + (index % CELLS_PER_BLOCK);
      const z = row * CELLS_PER_BLOCK + Math.floor(index / CELLS_PER_BLOCK);
      const cell = z * this.#width + x;
      this.#cost[cell] = code === AUTOMAP.way ? 1 : code === AUTOMAP.nothing ? OPEN_COST : 0;
      this.#houses[cell] = code === AUTOMAP.way || code === AUTOMAP.nothing ? 0 : 1;
    }
  }

  /** Blocks cells with stalls, wells, fences and trees, which are not on the town map. */
  #close({ block: { scenery }, x, z }: PlannedBlock, footprints: Footprints): void {
    for (const { modelId, position, yaw } of scenery.models) {
      const points = footprints.of(modelId);
      const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
      for (let at = 0; at < points.length; at += 2) {
        const [px, pz] = [points[at]!, points[at + 1]!];
        this.#closeAt(x + position[0] + px * cos + pz * sin, z + position[2] - px * sin + pz * cos);
      }
    }
    for (const point of trunksOf(scenery)) this.#closeAt(x + point[0], z + point[1]);
  }

  /** Whether no house is between two points. */
  sees(fromX: number, fromZ: number, toX: number, toZ: number): boolean {
    const steps = Math.ceil(lengthOf(toX - fromX, toZ - fromZ) / CELL);
    for (let step = 1; step < steps; step++) {
      const share = step / steps;
      const cell = this.#cellAt(fromX + (toX - fromX) * share, fromZ + (toZ - fromZ) * share);
      if (cell >= 0 && this.#houses[cell] === 1) return false;
    }
    return true;
  }

  /** Blocks the cells of these objects. Replaces those of the last call. */
  obstruct(things: readonly PathPoint[]): void {
    for (const [cell, cost] of this.#obstructed) this.#cost[cell] = cost;
    this.#obstructed.clear();
    for (const [x, z] of things) {
      const cell = this.#cellAt(x, z);
      if (cell < 0 || this.#obstructed.has(cell)) continue;
      this.#obstructed.set(cell, this.#cost[cell]!);
      this.#cost[cell] = 0;
    }
  }

  #closeAt(x: number, z: number): void {
    const cell = this.#cellAt(x, z);
    if (cell >= 0) this.#cost[cell] = 0;
  }

  #cellAt(x: number, z: number): number {
    const column = Math.floor((x - this.#west) / CELL);
    const row = Math.floor((z - this.#south) / CELL);
    return column < 0 || row < 0 || column >= this.#width || row >= this.#height
      ? -1
      : row * this.#width + column;
  }

  #xOf(cell: number): number {
    return this.#west + ((cell % this.#width) + 0.5) * CELL;
  }

  #zOf(cell: number): number {
    return this.#south + (Math.floor(cell / this.#width) + 0.5) * CELL;
  }

  #pointOf(cell: number): PathPoint {
    return [this.#xOf(cell), this.#zOf(cell)];
  }

  /** Whether a person can stand there. */
  isOpen(x: number, z: number): boolean {
    const cell = this.#cellAt(x, z);
    return cell >= 0 && this.#cost[cell] !== 0;
  }

  isWay(x: number, z: number): boolean {
    const cell = this.#cellAt(x, z);
    return cell >= 0 && this.#cost[cell] === 1;
  }

  /** The nearest open cell within a few steps, because doorsteps are inside the walls of the town map. */
  #openNear(x: number, z: number): number {
    for (let ring = 0; ring < 4; ring++) {
      for (let turn = 0; turn < 8 * Math.max(1, ring); turn++) {
        const angle = (turn / (8 * Math.max(1, ring))) * Math.PI * 2;
        const cell = this.#cellAt(x + Math.sin(angle) * ring * CELL, z + Math.cos(angle) * ring * CELL);
        if (cell >= 0 && this.#cost[cell] !== 0) return cell;
      }
    }
    return -1;
  }

  /** A random street position between two distances from a point; null if a few attempts find none. */
  wayNear(x: number, z: number, nearest: number, farthest: number, random = Math.random): PathPoint | null {
    for (let tries = 0; tries < 40 && this.#ways.length > 0; tries++) {
      const cell = this.#ways[Math.floor(random() * this.#ways.length)]!;
      const away = lengthOf(this.#xOf(cell) - x, this.#zOf(cell) - z);
      if (away >= nearest && away <= farthest) return this.#pointOf(cell);
    }
    return null;
  }

  /** The shortest path between two points; null if there is none or the search takes too long. */
  findWay(from: PathPoint, to: PathPoint, patience = MAX_CELLS): WalkingPath | null {
    const start = this.#openNear(from[0], from[1]);
    const goal = this.#openNear(to[0], to[1]);
    if (start < 0 || goal < 0 || !this.#reach(start, goal, patience)) return null;
    const cells = [goal];
    for (let cell = goal; cell !== start; ) {
      cell = this.#before[cell]!;
      cells.push(cell);
    }
    cells.reverse();
    const corners = cells.filter(
      (cell, i) => i > 0 && i < cells.length - 1 && cell - cells[i - 1]! !== cells[i + 1]! - cell,
    );
    return walkingPath([from, ...corners.map((cell) => this.#pointOf(cell)), to]);
  }

  /** Whether no town wall or closed yard is between two points. For one outside, its nearest point in the town counts. */
  hasShortWay(from: PathPoint, to: PathPoint): boolean {
    const start = this.#openNear(...this.#within(from));
    const goal = this.#openNear(...this.#within(to));
    return start >= 0 && goal >= 0 && this.#reach(start, goal, SHORT_WAY_CELLS, 1);
  }

  #within([x, z]: PathPoint): PathPoint {
    const [east, north] = [this.#west + (this.#width - 1) * CELL, this.#south + (this.#height - 1) * CELL];
    return [clamp(x, this.#west, east), clamp(z, this.#south, north)];
  }

  /** Grass costs at most `openCost`. */
  #reach(start: number, goal: number, patience: number, openCost = OPEN_COST): boolean {
    const width = this.#width;
    const goalX = goal % width;
    const goalZ = Math.floor(goal / width);
    const left = (cell: number) => {
      const dx = Math.abs((cell % width) - goalX);
      const dz = Math.abs(Math.floor(cell / width) - goalZ);
      return Math.max(dx, dz) + Math.min(dx, dz) * (Math.SQRT2 - 1);
    };
    const search = ++this.#searches;
    const open = this.#open;
    open.clear();
    open.push(start, left(start));
    this.#search[start] = search;
    this.#spent[start] = 0;
    for (let looked = 0; looked < patience; looked++) {
      const cell = open.pop();
      if (cell < 0) return false;
      if (cell === goal) return true;
      const x = cell % width;
      const z = Math.floor(cell / width);
      for (let step = 0; step < STEP_EAST.length; step++) {
        const nx = x + STEP_EAST[step]!;
        const nz = z + STEP_NORTH[step]!;
        if (nx < 0 || nz < 0 || nx >= width || nz >= this.#height) continue;
        const next = nz * width + nx;
        const cost = Math.min(openCost, this.#cost[next]!);
        // Diagonal steps must not cut corners.
        if (cost === 0 || this.#cost[z * width + nx] === 0 || this.#cost[nz * width + x] === 0) continue;
        // Rounded as it is stored. Otherwise the same path looks shorter than itself, and is searched again and again.
        const total = Math.fround(this.#spent[cell]! + (step < STRAIGHT ? cost : cost * Math.SQRT2));
        if (this.#search[next] === search && total >= this.#spent[next]!) continue;
        this.#search[next] = search;
        this.#spent[next] = total;
        this.#before[next] = cell;
        open.push(next, total + left(next));
      }
    }
    return false;
  }
}

/** Positions of tree trunks, lamps and statues. */
function trunksOf({ flats }: ScenePart): PathPoint[] {
  return flats
    .filter(({ archive, record, person, position }) => {
      if (person || position[1] > 1) return false;
      if (archive === BLOCK_NATURE_ARCHIVE) return record >= FIRST_TREE;
      return archive === DECOR_ARCHIVE || archive === LIGHTS_ARCHIVE;
    })
    .map(({ position }) => [position[0], position[2]]);
}
