import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { mapPixelOrigin, metresFromUnits } from '../../core/units';
import { buildGround } from '../../land/ground/ground';
import { RangedHeights } from '../../land/ground/heightSource';
import { SeaBed } from '../../land/water/seaBed';
import type { Point } from '../../rules/travel/aroundPlace';
import { groundWay } from '../../rules/travel/groundWay';
import { effortOn } from './openLand';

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
  expect(across(32 | 2)).not.toBeNull();
  expect(across(0)).toBeNull();
});
