/** Finds the best viewpoint in a town block, from its automap. */

import type { TownBlock } from '../assets/records';
import { FACTION } from '../core/codes/factions';
import { TOWN_BLOCK_METRES, type Vec3 } from '../core/units';
import { AUTOMAP } from '../land/places/automap';

const CELLS = 64;
const CELL = TOWN_BLOCK_METRES / CELLS;
const DIRECTIONS = 24;
/** Cells from which a longer view is no longer better. */
const MAX_VIEW_CELLS = 34;

/** Value of each visible market stall, in cells of view. */
const STALL_VALUE = 40;
const [MIN_DISTANCE_M, MAX_DISTANCE_M, HALF_ANGLE] = [7, 30, 0.6];

function isBefore(x: number, z: number, yaw: number, [px, , pz]: Vec3): boolean {
  const away = Math.hypot(px - x, pz - z);
  const turn = Math.atan2(px - x, pz - z) - yaw;
  return away > MIN_DISTANCE_M && away < MAX_DISTANCE_M && Math.cos(turn) > Math.cos(HALF_ANGLE);
}

export interface View {
  /** Metres from the block's south-west corner. */
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

export function openView({ fldHeader: { autoMapData }, scenery }: TownBlock): View {
  const stalls = scenery.flats.filter(({ person }) => person?.factionId === FACTION.Merchants);
  const free = (x: number, z: number) => {
    const code = x < 0 || z < 0 || x >= CELLS || z >= CELLS ? AUTOMAP.nothing : autoMapData[z * CELLS + x]!;
    return code === AUTOMAP.nothing || code === AUTOMAP.way;
  };
  const viewFrom = (x: number, z: number) =>
    Array.from({ length: DIRECTIONS }, (_, look) => {
      const angle = (look / DIRECTIONS) * Math.PI * 2;
      let steps = 0;
      while (
        steps < MAX_VIEW_CELLS &&
        free(Math.round(x + Math.sin(angle) * steps), Math.round(z + Math.cos(angle) * steps))
      ) {
        steps++;
      }
      return steps;
    });
  let best = { x: CELLS / 2, z: CELLS / 2, yaw: 0, worth: -1 };
  for (let z = 6; z < CELLS - 6; z += 2) {
    for (let x = 6; x < CELLS - 6; x += 2) {
      if (autoMapData[z * CELLS + x] !== AUTOMAP.way) continue;
      const view = viewFrom(x, z);
      for (let look = 0; look < DIRECTIONS; look++) {
        // A good view is deep in the middle, with houses on both sides but none too close.
        const at = (turn: number) => view[(look + turn + DIRECTIONS) % DIRECTIONS]!;
        const near = Math.min(at(-2), at(-1), at(0), at(1), at(2));
        const depth = at(0) + (at(-1) + at(1)) * 0.8 + near * 3 - (at(-2) + at(2)) * 0.3;
        const yaw = (look / DIRECTIONS) * Math.PI * 2;
        const shown = stalls.filter(({ position }) => isBefore(x * CELL, z * CELL, yaw, position));
        const worth = depth + shown.length * STALL_VALUE;
        if (worth > best.worth) best = { x, z, yaw: (look / DIRECTIONS) * Math.PI * 2, worth };
      }
    }
  }
  return { x: best.x * CELL, z: best.z * CELL, yaw: best.yaw };
}
