/** The explored part of a dungeon: cells on each floor, as far as the player could see. */

import * as v from 'valibot';
import { book, prepared, text, type Value, whole } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/** Metres per cell, and between two floors. */
export const CELL = 1.6;
const FLOOR_HEIGHT = 4.2;
const SIGHT_M = 16;
/** Rays per look: enough that they are at most a cell apart at full distance. */
const RAYS = Math.ceil((2 * Math.PI * SIGHT_M) / CELL);

/** A floor as a bitmap, starting at its first explored row and column. */
const PACKED_FLOOR = v.object({
  column: v.number(),
  row: v.number(),
  width: whole(1, 20_000),
  bits: v.pipe(text(4000), v.base64()),
});
type PackedFloor = Value<typeof PACKED_FLOOR>;

/** By floor. */
export const SAVED_MAP = book(prepared(PACKED_FLOOR, packOld), 20);
type SavedMap = Value<typeof SAVED_MAP>;

export class ExploredMap {
  /** Unpacked on first use. */
  #floors: Map<number, Set<string>> | null = null;
  /** The packed form. Null once it is out of date. */
  #saved: SavedMap | null;

  constructor(saved: SavedMap = {}) {
    this.#saved = saved;
  }

  /** Cells by floor, each as "column,row". */
  get floors(): Map<number, Set<string>> {
    this.#floors ??= new Map(
      Object.entries(this.#saved ?? {}).map(([floor, cells]) => [Number(floor), new Set(unpack(cells))]),
    );
    return this.#floors;
  }

  /** Floor number for a height in dungeon coordinates. */
  static floorOf(height: number): number {
    return Math.round(height / FLOOR_HEIGHT);
  }

  static heightOf(floor: number): number {
    return floor * FLOOR_HEIGHT;
  }

  cellsOf(floor: number): (readonly [column: number, row: number])[] {
    return [...(this.floors.get(floor) ?? [])].map((cell) => {
      const [column = 0, row = 0] = cell.split(',').map(Number);
      return [column, row] as const;
    });
  }

  /** Adds what is visible around `eye` (scene coordinates). `at` is the player in dungeon coordinates. */
  explore(eye: Vec3, at: Vec3, collider: ColliderQueries): void {
    const floor = ExploredMap.floorOf(at[1]);
    const seen = this.floors.get(floor) ?? new Set<string>();
    this.floors.set(floor, seen);
    this.#saved = null;
    for (let look = 0; look < RAYS; look++) {
      const angle = (look / RAYS) * Math.PI * 2;
      const [east, north] = [Math.sin(angle), Math.cos(angle)];
      const far = Math.min(SIGHT_M, collider.raycast(eye, [east, 0, north], SIGHT_M));
      for (let step = 0; step < far - 0.2; step += CELL / 2) {
        seen.add(`${Math.floor((at[0] + east * step) / CELL)},${Math.floor((at[2] + north * step) / CELL)}`);
      }
    }
  }

  write(): SavedMap {
    this.#saved ??= Object.fromEntries(
      [...this.floors.keys()].map((floor) => [floor, pack(this.cellsOf(floor))]),
    );
    return this.#saved;
  }
}

type Cell = readonly [column: number, row: number];

function pack(cells: readonly Cell[]): PackedFloor {
  const [columns, rows] = [cells.map(([column]) => column), cells.map(([, row]) => row)];
  const least = (all: readonly number[]) => all.reduce((a, b) => Math.min(a, b), Infinity);
  const [column, row] = cells.length > 0 ? [least(columns), least(rows)] : [0, 0];
  const width = columns.reduce((most, one) => Math.max(most, one - column + 1), 1);
  const height = rows.reduce((most, one) => Math.max(most, one - row + 1), 0);
  const bytes = new Uint8Array(Math.ceil((width * height) / 8));
  for (const [x, y] of cells) {
    const bit = (y - row) * width + x - column;
    bytes[bit >> 3]! |= 1 << (bit & 7);
  }
  let text = '';
  for (const byte of bytes) text += String.fromCharCode(byte);
  return { column, row, width, bits: btoa(text) };
}

function unpack({ column, row, width, bits }: PackedFloor): readonly string[] {
  const cells: string[] = [];
  const text = atob(bits);
  for (let bit = 0; bit < text.length * 8; bit++) {
    if ((text.charCodeAt(bit >> 3) & (1 << (bit & 7))) === 0) continue;
    cells.push(`${column + (bit % width)},${row + Math.floor(bit / width)}`);
  }
  return cells;
}

/** Older saves list the cells, each as "column,row". */
function packOld(raw: unknown): unknown {
  if (!Array.isArray(raw)) return raw;
  return pack(
    raw.flatMap((cell): Cell[] => {
      const [, column, row] = /^(-?\d{1,4}),(-?\d{1,4})$/.exec(String(cell)) ?? [];
      return row === undefined ? [] : [[Number(column), Number(row)]];
    }),
  );
}
