/** Finds free positions for furniture and people in a room. All doors must stay connected. */

import type { Room, RoomWay, WallSide } from '../../kit/rooms';

interface Area {
  readonly x: readonly [number, number];
  readonly z: readonly [number, number];
}

export interface Stand {
  readonly x: number;
  readonly z: number;
  /** Facing into the room. */
  readonly yaw: number;
}

/** Metres that stay free in front of a doorway, and around objects in the room. */
const DOORWAY_CLEARANCE_M = 1.3;
const OBJECT_CLEARANCE_M = 0.8;
const STRIDE = 0.25;
const HAIR = 0.01;
/** Half the width of a person, and the grid's cell size for the path search. */
const HALF_BODY_WIDTH_M = 0.35;
const GRID_CELL_M = 0.3;

const SIDES: readonly WallSide[] = ['north', 'east', 'south', 'west'];
const FACING: Record<WallSide, number> = { north: Math.PI, east: -Math.PI / 2, south: 0, west: Math.PI / 2 };

const meet = (a: Area, b: Area): boolean =>
  a.x[0] < b.x[1] - HAIR && b.x[0] < a.x[1] - HAIR && a.z[0] < b.z[1] - HAIR && b.z[0] < a.z[1] - HAIR;

/** The area along a wall between two distances from it. */
function strip(room: Room, side: WallSide, at: number, width: number, from: number, to: number): Area {
  const along = [at - width / 2, at + width / 2] as const;
  const { x, z } = room;
  if (side === 'north') return { x: along, z: [z[1] - to, z[1] - from] };
  if (side === 'south') return { x: along, z: [z[0] + from, z[0] + to] };
  if (side === 'east') return { x: [x[1] - to, x[1] - from], z: along };
  return { x: [x[0] + from, x[0] + to], z: along };
}

/** A grid of the points at which a person can stand. */
class WalkableGrid {
  readonly #columns: number;
  readonly #rows: number;
  readonly #blocked: Uint8Array;

  constructor(private readonly room: Area) {
    const { x, z } = room;
    this.#columns = Math.floor((x[1] - x[0] - 2 * HALF_BODY_WIDTH_M) / GRID_CELL_M) + 1;
    this.#rows = Math.floor((z[1] - z[0] - 2 * HALF_BODY_WIDTH_M) / GRID_CELL_M) + 1;
    this.#blocked = new Uint8Array(this.#columns * this.#rows);
  }

  /** Points at which a person would touch an area. */
  *#touching({ x, z }: Area): Generator<number> {
    const from = (low: number, edge: number) =>
      Math.max(0, Math.ceil((low - edge) / GRID_CELL_M - 2 * (HALF_BODY_WIDTH_M / GRID_CELL_M) + HAIR));
    const to = (high: number, edge: number, count: number) =>
      Math.min(count - 1, Math.floor((high - edge) / GRID_CELL_M - HAIR));
    const lastColumn = to(x[1], this.room.x[0], this.#columns);
    const lastRow = to(z[1], this.room.z[0], this.#rows);
    for (let row = from(z[0], this.room.z[0]); row <= lastRow; row++)
      for (let column = from(x[0], this.room.x[0]); column <= lastColumn; column++)
        yield row * this.#columns + column;
  }

  block(body: Area): void {
    for (const point of this.#touching(body)) this.#blocked[point] = 1;
  }

  /** Whether all areas that must stay free are still connected if an object is placed there. */
  joins(body: Area, free: readonly Area[]): boolean {
    const closed = this.#blocked.slice();
    for (const point of this.#touching(body)) closed[point] = 1;
    const open = [...this.#touching(free[0]!)].find((point) => !closed[point]);
    if (open === undefined) return false;
    // Reached points are marked with a 2.
    const ahead = [open];
    closed[open] = 2;
    for (let point = ahead.pop(); point !== undefined; point = ahead.pop()) {
      const column = point % this.#columns;
      for (const next of [
        column > 0 ? point - 1 : -1,
        column < this.#columns - 1 ? point + 1 : -1,
        point - this.#columns,
        point + this.#columns,
      ]) {
        if (closed[next] !== 0) continue;
        closed[next] = 2;
        ahead.push(next);
      }
    }
    return free.every((area) => [...this.#touching(area)].some((point) => closed[point] === 2));
  }
}

export class Fitting {
  readonly #solid: Area[] = [];
  readonly #walked: Area[];
  readonly #spots: (readonly [number, number])[] = [];
  readonly #net: WalkableGrid;

  /** `turn` selects the wall to start with, so that equal rooms are furnished differently. */
  constructor(
    readonly room: Room,
    ways: readonly RoomWay[],
    private readonly turn: number,
  ) {
    this.#net = new WalkableGrid(room);
    this.#walked = ways.map(({ side, at, width }) =>
      strip(room, side, at, width + 0.3, 0, DOORWAY_CLEARANCE_M),
    );
  }

  #fits(body: Area, around: Area): boolean {
    const { x, z } = this.room;
    const inside =
      around.x[0] > x[0] - HAIR &&
      around.x[1] < x[1] + HAIR &&
      around.z[0] > z[0] - HAIR &&
      around.z[1] < z[1] + HAIR;
    return (
      inside &&
      !this.#walked.some((area) => meet(area, body)) &&
      !this.#solid.some((area) => meet(area, around) || meet(area, body)) &&
      this.#net.joins(body, [...this.#walked, around])
    );
  }

  #take(body: Area, around: Area): void {
    this.#solid.push(body);
    this.#walked.push(around);
    this.#net.block(body);
  }

  /** A position with the back to a wall. */
  along(width: number, depth: number): Stand | null {
    for (let i = 0; i < SIDES.length; i++) {
      const side = SIDES[(i + this.turn) % SIDES.length]!;
      const [from, to] = side === 'north' || side === 'south' ? this.room.x : this.room.z;
      for (let at = from + width / 2; at <= to - width / 2 + HAIR; at += STRIDE) {
        const body = strip(this.room, side, at, width, 0, depth);
        const front = strip(this.room, side, at, width, depth, depth + OBJECT_CLEARANCE_M);
        if (!this.#fits(body, front)) continue;
        this.#take(body, front);
        const middle = strip(this.room, side, at, width, 0, 0);
        return {
          x: (middle.x[0] + middle.x[1]) / 2,
          z: (middle.z[0] + middle.z[1]) / 2,
          yaw: FACING[side],
        };
      }
    }
    return null;
  }

  /** A position in the middle, aligned with the room's longer side. */
  middle(width: number, depth: number): Stand | null {
    const { x, z } = this.room;
    const [cx, cz] = [(x[0] + x[1]) / 2, (z[0] + z[1]) / 2];
    const lengthwise = x[1] - x[0] > z[1] - z[0] === width > depth;
    const [w, d] = lengthwise ? [width / 2, depth / 2] : [depth / 2, width / 2];
    const body: Area = { x: [cx - w, cx + w], z: [cz - d, cz + d] };
    const around: Area = {
      x: [cx - w - OBJECT_CLEARANCE_M, cx + w + OBJECT_CLEARANCE_M],
      z: [cz - d - OBJECT_CLEARANCE_M, cz + d + OBJECT_CLEARANCE_M],
    };
    if (!this.#fits(body, around)) return null;
    this.#take(body, around);
    return { x: cx, z: cz, yaw: lengthwise ? 0 : Math.PI / 2 };
  }

  /** A position for a person, as far as possible from everything else. */
  spot(): readonly [x: number, z: number] {
    const { x, z } = this.room;
    let best: readonly [number, number] = [(x[0] + x[1]) / 2, (z[0] + z[1]) / 2];
    let farthest = -1;
    for (let px = x[0] + 0.6; px < x[1] - 0.5; px += 0.5) {
      for (let pz = z[0] + 0.6; pz < z[1] - 0.5; pz += 0.5) {
        const body: Area = { x: [px - 0.5, px + 0.5], z: [pz - 0.5, pz + 0.5] };
        if (this.#solid.some((area) => meet(area, body))) continue;
        const away = Math.min(4, ...this.#spots.map(([sx, sz]) => Math.hypot(px - sx, pz - sz)));
        // If several are equally free, prefer the one farther from the walls.
        const free = away + 0.05 * Math.min(px - x[0], x[1] - px, pz - z[0], z[1] - pz);
        if (free > farthest) [farthest, best] = [free, [px, pz]];
      }
    }
    this.#spots.push(best);
    return best;
  }
}
