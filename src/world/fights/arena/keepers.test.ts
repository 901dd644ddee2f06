/*
 * Runs `Keepers` in two settings. The first leads a player to a cell with neither stage nor
 * guards, moving the body by hand from the steering written into `wish`. The others post two
 * guards in a scene without a cell and let the player strike one, so that `update` has an attack
 * to spread or to ignore.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { MutableVec3, Vec3 } from '../../../core/units';
import { testFight } from '../../../scenes/foes/testFights';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Keepers } from './keepers';

it('the player is led through the middle of the doorway, clear of its open door', async () => {
  const centre: Vec3 = [0, 0, 0];
  // The point before the doorway becomes [3.4, 0, 0]: 1.4 m outwards from the hinge's x, but at
  // the cell's z. A straight line from (9, 6) to the centre would pass x = 3 at z = 2 instead.
  const hinge: Vec3 = [2, 0, 1];
  const pos: MutableVec3 = [9, 0, 6];
  const played = new Emitter<[seconds: number]>();
  const control: { pilot: null | ((wish: object, camera: object, seconds: number) => void) } = {
    pilot: null,
  };
  const world = testWorld({ body: { pos, place: () => {} }, control, played });
  const entry = { state: 'end', currentLockValue: 0 };
  const scene = {
    marked: () => ({ position: centre }),
    stage: { doors: new Map([['cell', { entry, toggle: () => {}, position: hinge }]]) },
  };
  const keepers = new Keepers(
    world,
    { stage: null } as unknown as Fights,
    { scene } as unknown as ArenaHouse,
  );
  await keepers.stand(scene as never);
  keepers.shutIn();
  const beside: number[] = [];
  for (let step = 0; control.pilot && step < 200; step++) {
    const wish = { x: 0, z: 0 };
    control.pilot(wish, { yaw: 0 }, 0.05);
    pos[0] += wish.x * 0.1;
    pos[2] += wish.z * 0.1;
    played.emit(0.05);
    if (pos[0] > 1 && pos[0] < 3) beside.push(Math.abs(pos[2]));
  }
  // Without a sample the maximum below would be -Infinity and pass, so the walk must really have
  // reached the doorway.
  expect(beside.length).toBeGreaterThan(0);
  expect(Math.max(...beside)).toBeLessThan(0.6);
});

async function twoKeepers() {
  const { stage, player } = testFight();
  const house = { scene: null } as unknown as ArenaHouse;
  const keepers = new Keepers(testWorld({}), { stage, player } as unknown as Fights, house);
  const scene = { marked: () => null, arrival: () => ({ position: [0, 0, 4], yaw: 0 }) };
  await keepers.stand(scene as never);
  stage.hit(player, stage.foes[0]!.ai, { weapon: null });
  keepers.update(false);
  return { stage, player, keepers };
}

it('both guards attack a prisoner who strikes one of them', async () => {
  const { stage, player } = await twoKeepers();
  expect(stage.foes.map(({ ai }) => ai.target)).toEqual([player, player]);
});

it('a guard who has beaten the prisoner leaves it at that, though the other guard is dead', async () => {
  const { stage, player, keepers } = await twoKeepers();
  const [dead, alive] = stage.foes;
  stage.kill(dead!, player);
  keepers.standDown();
  // `standDown` passes over the dead guard; if `update` counted him as attacked, it would set the
  // living one on the player again.
  keepers.update(false);
  expect(alive!.ai.calmed).toBe(true);
});
