import { expect, it } from 'vitest';
import type { MutableVec3 } from '../../core/units';
import type { WildStage } from '../../scenes/exterior/wildStage';
import type { Navigation } from '../navigation';
import { testWorld } from '../testWorld';
import { SiteWays } from './siteWays';

it('a path to a target far outside leads through the gate and then over open land, also after the fort has moved', async () => {
  const origin: MutableVec3 = [1000, 50, -300];
  const fort = { key: 'fort', origin, size: [40, 40], middle: [20, 0, 20] } as unknown as WildStage;
  const asked: number[][] = [];
  const gate = [20, 0, 0];
  const known = {
    findWay: (from: number[], to: number[], corners: Float32Array) => {
      asked.push([...from], [...to]);
      corners.set([...gate, ...to]);
      return 2;
    },
  };
  const world = testWorld({ groundHeight: () => origin[1], controller: { scene: { stage: {} } } });
  const ways = new SiteWays(world, { waysAround: async () => known } as unknown as Navigation);
  expect(ways.of(fort)).toBeNull();
  await Promise.resolve();
  origin[0] = 0;
  const corners = new Float32Array(9);
  expect(ways.of(fort)?.findWay([20, 50, -280], [20, 50, -400], corners)).toBe(3);
  expect(asked).toEqual([
    [20, 0, 20],
    [20, 0, -12],
  ]);
  expect([...corners]).toEqual([20, 50, -300, 20, 50, -312, 20, 50, -400]);
  expect([ways.covers([20, 50, -280]), ways.covers([20, 50, -400])]).toEqual([true, false]);
  expect(ways.of(null)).toBeNull();
});
