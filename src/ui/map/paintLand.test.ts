/*
 * Paints the same view of open sea before and after land is added at the world's eastern edge, and
 * expects equal pixels.
 */
import { expect, test, vi } from 'vitest';
import { runToEnd } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import type { Atlas } from './atlas';
import { paintLand } from './paintLand';

test('land at the edge of the world is not drawn across the sea beyond it', () => {
  vi.stubGlobal(
    'ImageData',
    class {
      readonly data: Uint8ClampedArray;
      constructor(width: number, height: number) {
        this.data = new Uint8ClampedArray(width * height * 4);
      }
    },
  );
  const count = WORLD_WIDTH * WORLD_HEIGHT;
  const shore = new Float32Array(count).fill(-9);
  const atlas = {
    shore,
    light: new Int16Array(count),
    wash: new Uint8Array(count * 3).fill(200),
  } as Partial<Atlas>;
  const y = 250;
  // The view starts 16 map pixels past the edge, so even a shore value of 2 ends far below 0 once
  // that distance is subtracted.
  const paint = () =>
    runToEnd(paintLand(atlas as Atlas, { x: WORLD_WIDTH + 20, y: y + 0.5, across: 8 }, 8, 3)).data;
  const sea = paint();
  for (const row of [y - 1, y, y + 1])
    shore.fill(2, row * WORLD_WIDTH + WORLD_WIDTH - 4, (row + 1) * WORLD_WIDTH);
  expect(paint()).toEqual(sea);
});
