/** The trees of a map pixel as one bumps into them. */

import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { SoftBody } from '../../player/playerMotor';

/** Records of a climate's plants from here on are trees. */
const FIRST_TREE = 24;
const CELL = 8;
const TRUNK_RADIUS = 0.22;
const TRUNK_HEIGHT = 4;

export class Trunks {
  /** Trees by the cell that they stand in; positions count from the pixel's corner. */
  readonly #cells = new Map<number, SoftBody[]>();

  constructor(plants: Float32Array) {
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS) {
      if (plants[at + 3]! < FIRST_TREE) continue;
      const [x, y, z] = [plants[at]!, plants[at + 1]!, plants[at + 2]!];
      const trunk: SoftBody = {
        feet: [x, y, z],
        radius: TRUNK_RADIUS * plants[at + 4]!,
        height: TRUNK_HEIGHT,
        dead: false,
      };
      const key = cellOf(x, z);
      const cell = this.#cells.get(key);
      if (cell) cell.push(trunk);
      else this.#cells.set(key, [trunk]);
    }
  }

  /** Those in reach of a point, moved to where the pixel's corner is now. */
  *near(x: number, z: number, corner: readonly [number, number, number]): Generator<SoftBody> {
    const [px, pz] = [x - corner[0], z - corner[2]];
    for (const dz of [-1, 0, 1]) {
      for (const dx of [-1, 0, 1]) {
        for (const trunk of this.#cells.get(cellOf(px + dx * CELL, pz + dz * CELL)) ?? []) {
          const { feet } = trunk;
          if (Math.abs(feet[0] - px) > 2 || Math.abs(feet[2] - pz) > 2) continue;
          yield { ...trunk, feet: [feet[0] + corner[0], feet[1] + corner[1], feet[2] + corner[2]] };
        }
      }
    }
  }
}

function cellOf(x: number, z: number): number {
  return Math.floor(x / CELL) * 4096 + Math.floor(z / CELL);
}
