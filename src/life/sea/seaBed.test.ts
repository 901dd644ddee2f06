/*
 * Checks what grows on level sea beds of various depths in one map pixel.
 */
import { expect, it } from 'vitest';
import { runToEnd } from '../../core/steps';
import { HEIGHTS_PER_PIXEL } from '../../core/units';
import { seaGrowths } from './seaBed';

/**
 * Heights are negative below the water, so the depth is negated.
 */
const bed = (metres: number) => new Float32Array(HEIGHTS_PER_PIXEL ** 2).fill(-metres);
const grows = (metres: number) => runToEnd(seaGrowths(300, 200, bed(metres), 4000));

it('the sea bed has plants for its depth, the same on every machine, and never more than allowed', () => {
  const kinds = (metres: number) => new Set(grows(metres).map(({ growth }) => growth));
  expect(kinds(10)).toContain('kelp');
  expect([...kinds(150)]).toEqual(['stones']);
  expect(grows(0)).toEqual([]);
  expect(grows(10)).toEqual(grows(10));
  // 4000 allows 800 spots with at most 5 pieces each.
  expect(grows(10).length).toBeLessThanOrEqual(4000);
});
