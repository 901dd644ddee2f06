/*
 * Tries the walking effort on ground that is really built, from height sources that return fixed
 * values. The lake test feeds the efforts to the way finder and asks only whether a way exists.
 * The quay test reads the effort of single tiles instead. Both convert between metres within a map
 * pixel and tiles counted over the whole province.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { mapPixelOrigin, metresFromUnits, TILE_METRES } from '../../core/units';
import { buildGround } from '../../land/ground/ground';
import { RangedHeights } from '../../land/ground/heightSource';
import { SeaBed } from '../../land/water/seaBed';
import type { Point } from '../../rules/travel/aroundPlace';
import { groundWay } from '../../rules/travel/groundWay';
import { effortOn } from './openLand';

/**
 * The same height everywhere, low enough that each tile is too deep to wade: without a road the
 * effort is Infinity.
 */
class Lake extends RangedHeights {
  getHeightMapValue(): number {
    return 6;
  }
  getLargeMapData(): number[][] {
    return Array.from({ length: 5 }, () => new Array<number>(5).fill(128));
  }
}

test('walkers cross a lake on the bank and bridge of a road, and not without one', () => {
  const [px, py] = [40, 60];
  const lake = new Lake();
  const corner = mapPixelOrigin(px, py);
  const [west, south] = [metresFromUnits(corner.x), metresFromUnits(corner.z)];
  const [from, to]: Point[] = [
    [west + 5, south + 410],
    [west + 814, south + 410],
  ];
  const across = (roads: number) => {
    const ground = buildGround(lake, new SeaBed(lake), {
      px,
      py,
      climates: new Array<number>(9).fill(CLIMATE.Woodlands),
      place: null,
      roads: { roads, roadCorners: 0, paths: 0, pathCorners: 0 },
    });
    // The lake has no shore: other map pixels are as deep.
    return groundWay(from!, to!, (column, row) =>
      Math.floor(column / 128) === px && Math.floor(row / 128) === 499 - py
        ? effortOn(() => ({ ground, plan: null }))(column, row)
        : Infinity,
    );
  };
  // Ground, start and end are the same in both calls, so the road alone decides.
  expect(across(32 | 2)).not.toBeNull();
  expect(across(0)).toBeNull();
});

/** Land in the south, and the sea north of it. */
class Shore extends Lake {
  /**
   * Map pixels count southwards, so py 60 is the northernmost row of land and borders on the sea.
   */
  override getHeightMapValue(_x?: number, y = 0): number {
    return y < 60 ? 0 : 20;
  }
}

test('walkers go around the huts of a quay', () => {
  const [px, py] = [40, 60];
  const shore = new Shore();
  const site = { layoutName: 'WOX_Poor_Docks_North_00', px, py, x: 410, z: 410 };
  const ground = buildGround(shore, new SeaBed(shore), {
    px,
    py,
    climates: new Array<number>(9).fill(CLIMATE.Woodlands),
    place: null,
    roads: null,
    wilds: [site],
  });
  const effort = effortOn(() => ({ ground, plan: null }));
  // Measured from where the ground has put the quay, which need not be the requested 410.
  const [x, , z] = ground.wild!.position;
  // Rows count from the south and y from the north: pixel (40, 60) begins at column 40 * 128 =
  // 5120 and row 439 * 128 = 56192.
  const effortAt = (east: number, north: number) =>
    effort(
      px * 128 + Math.floor((x + east) / TILE_METRES),
      (499 - py) * 128 + Math.floor((z + north) / TILE_METRES),
    );
  // Built ground costs at least 12. Open ground costs 1, or 4 in shallow water, plus less than 2
  // for a gentle slope, so 10 separates them if no cliff is near.
  expect(effortAt(20, -30)).toBeGreaterThan(10);
  expect(effortAt(20, -90)).toBeLessThan(10);
});
