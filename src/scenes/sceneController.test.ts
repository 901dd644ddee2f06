import { expect, test } from 'vitest';
import { SolidWorld } from '../physics/solidWorld';
import { MOTOR_STEP, PlayerMotor } from '../player/playerMotor';
import type { ExteriorScene } from './exterior/exteriorScene';
import { SceneController, type SceneDeps } from './sceneController';

test('a player who starts outdoors can swim before going through any door', () => {
  const body = new PlayerMotor(new SolidWorld());
  const exterior = { mode: 'exterior', waterAt: () => 5 } as unknown as ExteriorScene;
  new SceneController({ body, exterior, origin: { register: () => () => {} } } as unknown as SceneDeps);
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
  controller.leaving.on(() => order.push('windows closed'));
  controller.depart();
  expect(order).toEqual(['windows closed', 'saved']);
});
