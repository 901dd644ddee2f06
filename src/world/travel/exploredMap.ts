/** What the player has seen of a dungeon: cells of its floors, as far as the eye reached. */

import type { Json } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/** Metres across a cell, and between two floors. */
export const CELL = 1.6;
const FLOOR = 4.2;
const SIGHT = 16;
/** So many that no cell lies unseen between two of them, however wide the room. */
const LOOKS = Math.ceil((2 * Math.PI * SIGHT) / CELL);

export class ExploredMap {
  /** Cells by floor, each as "column,row". */
  readonly floors = new Map<number, Set<string>>();

  /** The floor of a height in the rooms' own frame. */
  static floorOf(height: number): number {
    return Math.round(height / FLOOR);
  }

  static heightOf(floor: number): number {
    return floor * FLOOR;
  }

  cellsOf(floor: number): (readonly [column: number, row: number])[] {
    return [...(this.floors.get(floor) ?? [])].map((cell) => {
      const [column = 0, row = 0] = cell.split(',').map(Number);
      return [column, row] as const;
    });
  }

  /** Looks all around from where one stands; `at` is the same point in the rooms' own frame. */
  look(eye: Vec3, at: Vec3, collider: ColliderQueries): void {
    const floor = ExploredMap.floorOf(at[1]);
    const seen = this.floors.get(floor) ?? new Set<string>();
    this.floors.set(floor, seen);
    for (let look = 0; look < LOOKS; look++) {
      const angle = (look / LOOKS) * Math.PI * 2;
      const [east, north] = [Math.sin(angle), Math.cos(angle)];
      const far = Math.min(SIGHT, collider.raycast(eye, [east, 0, north], SIGHT));
      for (let step = 0; step < far - 0.2; step += CELL / 2) {
        seen.add(`${Math.floor((at[0] + east * step) / CELL)},${Math.floor((at[2] + north * step) / CELL)}`);
      }
    }
  }

  write(): Json {
    return Object.fromEntries([...this.floors].map(([floor, cells]) => [floor, [...cells]]));
  }

  static read(raw: unknown): ExploredMap {
    const map = new ExploredMap();
    if (typeof raw !== 'object' || raw === null) return map;
    for (const [floor, cells] of Object.entries(raw)) {
      if (!Array.isArray(cells) || !Number.isInteger(Number(floor))) continue;
      const sound = cells.filter((cell) => typeof cell === 'string' && /^-?\d+,-?\d+$/.test(cell));
      map.floors.set(Number(floor), new Set(sound));
    }
    return map;
  }
}
