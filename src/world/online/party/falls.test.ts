/*
 * Checks what `riseFromFall` does to the character: it ends burning, and outdoors it moves the
 * player clear of a breach. The arena's `revive` must end burning as well.
 */
import { expect, test, vi } from 'vitest';
import { MAP_PIXEL_METRES, type Vec3 } from '../../../core/units';
import { setOnFire } from '../../../rules/magic/setOnFire';
import { testCharacter } from '../../../rules/testCharacter';
import { revive } from '../../fights/arena/arena';
import { testWorld } from '../../testWorld';
import { riseFromFall } from './falls';

test('a fallen player does not burn on after rising, nor do those spared in the arena', async () => {
  const player = testCharacter();
  const world = testWorld({ player, controller: { inner: null, mode: 'interior' } });
  setOnFire(player, 60, () => 0.9);
  expect(player.activeEffects).toHaveLength(1);
  await riseFromFall(world, { peopled: Promise.resolve(), stage: null }, null);
  expect(player.activeEffects).toEqual([]);
  setOnFire(player, 60, () => 0.9);
  revive(player);
  expect(player.activeEffects).toEqual([]);
});

test('who falls beside a breach is carried away from it, although its foes have not appeared yet', async () => {
  const stepBy = vi.fn(async (_way: Vec3) => {});
  const middle = [0, 330] as const;
  const world = testWorld({
    player: testCharacter(),
    body: { pos: [0, 0, 0] },
    controller: { inner: null, mode: 'exterior', scene: { waterAt: () => null } },
    streamer: {
      // `safeGround` adds half a map pixel to this corner, which puts the breach's middle at (0,
      // 330). A spot 300 m straight towards it would be only 30 m away and is refused.
      pixelTranslation: () => [middle[0] - MAP_PIXEL_METRES / 2, 0, middle[1] - MAP_PIXEL_METRES / 2],
    },
    groundHeight: () => 0,
    stepBy,
  });
  await riseFromFall(world, { peopled: Promise.resolve(), stage: null }, { x: 3, y: 4 });
  const [east, , north] = stepBy.mock.lastCall![0];
  // The player starts at the origin, so the step is also the final place.
  expect(Math.hypot(east - middle[0], north - middle[1])).toBeGreaterThan(200);
});
