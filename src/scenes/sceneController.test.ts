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
