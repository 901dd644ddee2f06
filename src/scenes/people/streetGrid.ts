/** The ways of a place, for those who walk them: the town map's cells and the shortest way between two of them. */

import { TILE_METRES, TILES_PER_BLOCK } from '../../core/units';
import type { TownPlan } from '../exterior/townPlan';

const CELLS_PER_BLOCK = 64;
const CELL = (TILE_METRES * TILES_PER_BLOCK) / CELLS_PER_BLOCK;
const WAY = 255;
/** Grass is walked on, but nobody goes out of their way for it. */
const OPEN_COST = 4;
/** Cells looked at before a search gives up. */
const PATIENCE = 6000;

export type StreetPoint = readonly [x: number, z: number];

const STEPS: readonly (readonly [dx: number, dz: number, length: number])[] = [
  [1, 0, 1],
  [-1, 0, 1],
  [0, 1, 1],
  [0, -1, 1],
  [1, 1, Math.SQRT2],
  [1, -1, Math.SQRT2],
  [-1, 1, Math.SQRT2],
  [-1, -1, Math.SQRT2],
];

/** Positions are metres from the map pixel's south-west corner. */
export class StreetGrid {
  readonly #west: number;
  readonly #south: number;
  readonly #width: number;
  readonly #height: number;
  /** What a step onto each cell costs; 0 is closed. */
  readonly #cost: Uint8Array;
  readonly #ways: number[] = [];

  constructor({ location, blocks }: TownPlan) {
    const { width, height } = location.exterior.exteriorData;
    this.#width = width * CELLS_PER_BLOCK;
    this.#height = height * CELLS_PER_BLOCK;
    this.#west = Math.min(...blocks.map(({ x }) => x));
    this.#south = Math.min(...blocks.map(({ z }) => z));
    this.#cost = new Uint8Array(this.#width * this.#height);
    for (const { block, column, row } of blocks) {
      for (const [index, code] of block.fldHeader.autoMapData.entries()) {
        const x = column * CELLS_PER_BLOCK + (index % CELLS_PER_BLOCK);
        const z = row * CELLS_PER_BLOCK + Math.floor(index / CELLS_PER_BLOCK);
        const cell = z * this.#width + x;
        this.#cost[cell] = code === WAY ? 1 : code === 0 ? OPEN_COST : 0;
        if (code === WAY) this.#ways.push(cell);
      }
    }
  }

  #pointOf(cell: number): StreetPoint {
    return [
      this.#west + ((cell % this.#width) + 0.5) * CELL,
      this.#south + (Math.floor(cell / this.#width) + 0.5) * CELL,
    ];
  }

  #cellAt([x, z]: StreetPoint): number {
    const column = Math.floor((x - this.#west) / CELL);
    const row = Math.floor((z - this.#south) / CELL);
    return column < 0 || row < 0 || column >= this.#width || row >= this.#height
      ? -1
      : row * this.#width + column;
  }

  /** Something stands there that the map does not show. */
  close(point: StreetPoint): void {
    const cell = this.#cellAt(point);
    if (cell >= 0) this.#cost[cell] = 0;
  }

  /** Some point of the ways between two distances from another; null when a few tries find none. */
  wayNear([x, z]: StreetPoint, nearest: number, farthest: number, random = Math.random): StreetPoint | null {
    for (let tries = 0; tries < 40 && this.#ways.length > 0; tries++) {
      const cell = this.#ways[Math.floor(random() * this.#ways.length)]!;
      const point = this.#pointOf(cell);
      const away = Math.hypot(point[0] - x, point[1] - z);
      if (this.#cost[cell] !== 0 && away >= nearest && away <= farthest) return point;
    }
    return null;
  }

  /** The points on the way, without those that lie on a straight line. */
  findWay(from: StreetPoint, to: StreetPoint): StreetPoint[] | null {
    const start = this.#cellAt(from);
    const goal = this.#cellAt(to);
    if (start < 0 || goal < 0 || this.#cost[goal] === 0) return null;
    const goalX = goal % this.#width;
    const goalZ = Math.floor(goal / this.#width);
    const left = (cell: number) => {
      const dx = Math.abs((cell % this.#width) - goalX);
      const dz = Math.abs(Math.floor(cell / this.#width) - goalZ);
      return Math.max(dx, dz) + Math.min(dx, dz) * (Math.SQRT2 - 1);
    };
    const spent = new Map([[start, 0]]);
    const before = new Map<number, number>();
    const open = new CellHeap();
    open.push(start, left(start));
    for (let looked = 0; looked < PATIENCE; looked++) {
      const cell = open.pop();
      if (cell === null) return null;
      if (cell === goal) return this.#trace(before, goal);
      const x = cell % this.#width;
      const z = Math.floor(cell / this.#width);
      const sofar = spent.get(cell)!;
      for (const [dx, dz, length] of STEPS) {
        const nx = x + dx;
        const nz = z + dz;
        if (nx < 0 || nz < 0 || nx >= this.#width || nz >= this.#height) continue;
        const next = nz * this.#width + nx;
        const cost = this.#cost[next]!;
        // No cutting of corners.
        if (cost === 0 || this.#cost[z * this.#width + nx] === 0 || this.#cost[nz * this.#width + x] === 0)
          continue;
        const total = sofar + length * cost;
        if (total >= (spent.get(next) ?? Infinity)) continue;
        spent.set(next, total);
        before.set(next, cell);
        open.push(next, total + left(next));
      }
    }
    return null;
  }

  #trace(before: ReadonlyMap<number, number>, goal: number): StreetPoint[] {
    const cells = [goal];
    for (let cell = before.get(goal); cell !== undefined; cell = before.get(cell)) cells.push(cell);
    cells.reverse();
    return cells
      .filter((cell, i) => i === 0 || i === cells.length - 1 || cell - cells[i - 1]! !== cells[i + 1]! - cell)
      .map((cell) => this.#pointOf(cell));
  }
}

/** Cells by what the way through them would cost at least. */
class CellHeap {
  readonly #cells: number[] = [];
  readonly #keys: number[] = [];

  push(cell: number, key: number): void {
    let at = this.#cells.length;
    while (at > 0) {
      const parent = (at - 1) >> 1;
      if (this.#keys[parent]! <= key) break;
      this.#cells[at] = this.#cells[parent]!;
      this.#keys[at] = this.#keys[parent]!;
      at = parent;
    }
    this.#cells[at] = cell;
    this.#keys[at] = key;
  }

  pop(): number | null {
    const top = this.#cells[0];
    if (top === undefined) return null;
    const cell = this.#cells.pop()!;
    const key = this.#keys.pop()!;
    const size = this.#cells.length;
    if (size === 0) return top;
    let at = 0;
    for (;;) {
      let child = at * 2 + 1;
      if (child >= size) break;
      if (child + 1 < size && this.#keys[child + 1]! < this.#keys[child]!) child++;
      if (this.#keys[child]! >= key) break;
      this.#cells[at] = this.#cells[child]!;
      this.#keys[at] = this.#keys[child]!;
      at = child;
    }
    this.#cells[at] = cell;
    this.#keys[at] = key;
    return top;
  }
}
