import { expect, test, vi } from 'vitest';
import { SolidWorld } from '../physics/solidWorld';
import { PlayerMotor } from '../player/playerMotor';
import type { Input } from '../systems/input/input';
import { PlayerControl } from './playerControl';

test.each([
  { where: 'on foot', saddle: 0, hangs: false, crouches: true },
  { where: 'in the saddle', saddle: 0.75, hangs: false, crouches: false },
  { where: 'on a ledge, which it lets go', saddle: 0, hangs: true, crouches: false },
])('the crouch key $where: $crouches', ({ saddle, hangs, crouches }) => {
  const body = new PlayerMotor(new SolidWorld());
  body.saddle = saddle;
  const input = {
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: 0 }),
    held: () => false,
    pressed: (action: string) => action === 'crouch',
  };
  const control = new PlayerControl(body, input as unknown as Input);
  vi.spyOn(control.climber, 'hanging', 'get').mockReturnValue(hangs);
  const letGo = vi.spyOn(control.climber, 'letGo');
  control.update(0.1);
  control.move(0.1);
  expect([body.crouching, letGo.mock.calls.length]).toEqual([crouches, Number(hangs)]);
  control.close();
});
