import { expect, test } from 'vitest';
import type { TownPlan } from '../scenes/exterior/townPlan';
import { t } from '../text/textManager';
import { onHudText } from '../ui/notify';
import { testWorld } from './testWorld';
import { WorldRuntime } from './worldRuntime';

test('a player reads why a door leads nowhere if its rooms cannot be loaded', async () => {
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  const world = testWorld({
    mayLeave: () => true,
    others: { mayEnterDungeon: async () => true },
    controller: { enterDungeon: async () => false },
  });
  const way = { position: [0, 0, 0], yaw: 0 };
  WorldRuntime.prototype.enterDungeon.call(world, {} as TownPlan, way as never);
  await new Promise((resolve) => setTimeout(resolve));
  stop();
  expect(told).toEqual([t('travel.noLand')]);
});
