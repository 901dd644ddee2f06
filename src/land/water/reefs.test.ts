/*
 * Checks how common reefs are, what shape one gets on a flat bed, and that shallow ground keeps it
 * away; the tests share one list of reef pixels found in advance.
 */
import { expect, it } from 'vitest';
import { TILE_METRES } from '../../core/units';
import { RING_SIDE } from '../ground/heights';
import { hasReef, raiseReef, reefOn } from './reefs';

/** Map pixels with a reef, in an open sea of 100 x 100. */
const pixels = Array.from({ length: 10_000 }, (_, at) => [at % 100, Math.floor(at / 100)] as const);
const reefs = pixels.filter(([x, y]) => reefOn(x, y));

it('one in 24 map pixels of the open sea has a reef', () => {
  expect(pixels.length / reefs.length).toBeGreaterThan(22);
  expect(pixels.length / reefs.length).toBeLessThan(26);
});

it("a reef rises to diving depth, has a shaft in its middle and does not change the pixel's edges", () => {
  for (const [px, py] of reefs.slice(0, 40)) {
    const bed = new Float32Array(RING_SIDE * RING_SIDE).fill(-200);
    raiseReef(bed, px, py);
    const { x, z } = reefOn(px, py)!;
    // Indexed as in `raiseReef`: column by column, with one border point before the first.
    const at = (east: number, north: number) =>
      bed[
        (Math.round((x + east) / TILE_METRES) + 1) * RING_SIDE + Math.round((z + north) / TILE_METRES) + 1
      ]!;
    expect(hasReef(at(0, 0))).toBe(true);
    expect(at(TILE_METRES * 4, 0)).toBe(-14);
    // The border points are not written; those just inside keep -200 because the slope has sunk
    // below that some 249 m from the middle: 30 + (200 - 14) / 0.85.
    for (let along = 0; along < RING_SIDE; along++)
      for (const edge of [0, 1, RING_SIDE - 2, RING_SIDE - 1])
        expect([bed[along * RING_SIDE + edge], bed[edge * RING_SIDE + along]]).toEqual([-200, -200]);
  }
});

it('there is no reef near land', () => {
  const coast = new Float32Array(RING_SIDE * RING_SIDE).fill(-200);
  // One height above -14 is enough, even in the border.
  coast[5] = 3;
  const [px, py] = reefs[0]!;
  raiseReef(coast, px, py);
  expect(Math.max(...coast.slice(6))).toBe(-200);
});
