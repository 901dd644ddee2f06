/*
 * Runs SceneController with a real PlayerMotor, while the exterior and the floating origin are
 * stubs with just the members that each path reads. The tests pin down what callers rely on: the
 * water lookup exists from construction, `leaving` comes before `left`, and the outdoor position
 * survives repeated entries.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { SolidWorld } from '../physics/solidWorld';
import { MOTOR_STEP, PlayerMotor } from '../player/playerMotor';
import type { ExteriorScene } from './exterior/exteriorScene';
import { type InnerPlan, InnerScene } from './innerScene';
import { SceneController, type SceneDeps } from './sceneController';

test('a player who starts outdoors can swim before going through any door', () => {
  const body = new PlayerMotor(new SolidWorld());
  const exterior = { mode: 'exterior', waterAt: () => 5 } as unknown as ExteriorScene;
  // The instance is dropped because the constructor alone matters: it sets `body.waterAt`, which
  // reads the exterior as long as no inner scene exists.
  new SceneController({ body, exterior, origin: { register: () => () => {} } } as unknown as SceneDeps);
  // Height 2 is below the 5 that `waterAt` returns, so a single step must be enough to swim.
  body.place([0, 2, 0]);
  body.advance(MOTOR_STEP, {
    x: 0,
    z: 0,
    gait: 'walk',
    crouch: false,
    jump: false,
    rise: 0,
    yaw: 0,
    pitch: 0,
  });
  expect(body.isPlayerSwimming).toBe(true);
});

test('windows can still put things into a scene that the player leaves', () => {
  const body = new PlayerMotor(new SolidWorld());
  const exterior = { mode: 'exterior', stage: { collider: body.collider } } as unknown as ExteriorScene;
  const deps = { body, exterior, origin: { register: () => () => {} } } as unknown as SceneDeps;
  const controller = new SceneController(deps);
  const order: string[] = [];
  // Features save the scene when they hear `left`.
  controller.left.on(() => order.push('saved'));
  // Registered after the `left` listener on purpose: the expected order can then come only from
  // the order in which `depart` emits.
  controller.leaving.on(() => order.push('windows closed'));
  controller.depart();
  expect(order).toEqual(['windows closed', 'saved']);
});

test('the player comes out where they went in, however often the game was loaded inside', async () => {
  const body = new PlayerMotor(new SolidWorld());
  const exterior = { mode: 'exterior', stage: { collider: body.collider } } as unknown as ExteriorScene;
  const room = { plan: { key: 'inn' }, restore: () => {}, release: () => {}, save: () => null };
  // Every call resolves to the same room, so from the second pass on its key equals the current
  // one, as when a save is loaded inside.
  const opened = vi
    .spyOn(InnerScene, 'open')
    .mockResolvedValue({ ...room, stage: exterior.stage } as unknown as InnerScene);
  onTestFinished(() => opened.mockRestore());
  const controller = new SceneController({
    body,
    exterior,
    origin: { register: () => () => {} },
    curtain: (work: () => Promise<void>) => work(),
    face: () => {},
  } as unknown as SceneDeps);
  let outside = { position: [3, 1, 5] as const, yaw: 0 } as Parameters<typeof controller.enter>[1];
  for (let load = 0; load < 3; load++) {
    // Arriving at height -90 makes a mix-up visible: if `outsidePosition` gave the body's position
    // while inside, the second pass would carry -90 outdoors.
    await controller.enter({ key: 'inn' } as InnerPlan, outside, () => ({ position: [0, -90, 0], yaw: 0 }));
    outside = { position: [...controller.outsidePosition], yaw: controller.outsideYaw };
  }
  await controller.leave();
  expect(body.pos).toEqual([3, 1, 5]);
});
