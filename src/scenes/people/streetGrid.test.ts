/*
 * Builds a one-block grid with a wall along column 10 and a house at column 32, rows 29 to 35,
 * then asks for short ways to a player at column 28.
 */
import { expect, it } from 'vitest';
import type { CpuMesh } from '../../assets/records';
import { runToEnd } from '../../core/steps';
import { TOWN_BLOCK_METRES } from '../../core/units';
import type { TownPlan } from '../exterior/townPlan';
import { Footprints, StreetGrid } from './streetGrid';

const CELLS = 64;
const [OPEN, HOUSE] = [0, 1];

it('there is a short way around a house, but not around a town wall or from outside it', () => {
  const isBuilt = (x: number, z: number) => x === 10 || (x === 32 && z > 28 && z < 36);
  const autoMapData = Uint8Array.from({ length: CELLS * CELLS }, (_, cell) =>
    isBuilt(cell % CELLS, Math.floor(cell / CELLS)) ? HOUSE : OPEN,
  );
  const block = { fldHeader: { autoMapData }, scenery: { models: [], flats: [] } };
  const plan = {
    location: { exterior: { exteriorData: { width: 1, height: 1 } } },
    blocks: [{ block, column: 0, row: 0, x: 0, z: 0 }],
  } as unknown as TownPlan;
  const grid = runToEnd(StreetGrid.build(plan, new Footprints(() => ({}) as CpuMesh)));
  const cell = TOWN_BLOCK_METRES / CELLS;
  const player = [28 * cell, 32 * cell] as const;
  // Column 36 needs only a detour around the house's end. Column 5 lies beyond the wall, and -5 is
  // clamped to column 0, also beyond it.
  const ways = [36, 5, -5].map((x) => grid.hasShortWay([x * cell, 32 * cell], player));
  expect(ways).toEqual([true, false, false]);
});
