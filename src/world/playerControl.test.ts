/*
 * Drives `PlayerControl` with stubbed input on a real `PlayerMotor`. `update` turns the input into
 * a wish and `move` applies it to the body, so tests of movement call both in that order, while
 * tests of `wantsToRun` need just `update`. Each test ends with `close`, which removes the
 * settings watchers that the constructor adds.
 */
import { expect, test, vi } from 'vitest';
import { SolidWorld } from '../physics/solidWorld';
import { PlayerMotor } from '../player/playerMotor';
import type { Input } from '../systems/input/input';
import { PlayerControl } from './playerControl';

// In the saddle, the key still toggles `crouches`, but the wish to crouch is held back. On a
// ledge, the press is used up by letting go and toggles nothing.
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
  // No wall exists here, so the getter is replaced to make the climber appear to hang.
  vi.spyOn(control.climber, 'hanging', 'get').mockReturnValue(hangs);
  const letGo = vi.spyOn(control.climber, 'letGo');
  control.update(0.1);
  control.move(0.1);
  expect([body.crouching, letGo.mock.calls.length]).toEqual([crouches, Number(hangs)]);
  control.close();
});

test('a player who crouches at the shore swims with the head above the water', () => {
  const body = new PlayerMotor(new SolidWorld());
  body.waterAt = () => 0;
  body.place([0, -1, 0]);
  // The key counts as pressed in the first step alone. A press in every step could toggle
  // crouching again and again over the five simulated seconds.
  let isFirst = true;
  const input = {
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: 0 }),
    held: () => false,
    pressed: (action: string) => isFirst && action === 'crouch',
  };
  const control = new PlayerControl(body, input as unknown as Input);
  for (let step = 0; step < 50; step++) {
    control.update(0.1);
    control.move(0.1);
    isFirst = false;
  }
  expect([body.isPlayerSwimming, body.eye[1] > 0]).toEqual([true, true]);
  control.close();
});

// In the last row, `movesPiece` keeps the float keys from the player, so up and down are both 0
// and the body stays at its height.
test.each([
  { keys: 'jump', up: 1 },
  { keys: 'crouch', up: -1 },
  { keys: 'floatDown', up: -1 },
  { keys: 'floatDown', movesPiece: true, up: 0 },
])('a floating player who holds $keys (with a piece in hand: $movesPiece) goes $up', (wish) => {
  const body = new PlayerMotor(new SolidWorld());
  body.levitating = true;
  const input = {
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: 0 }),
    // Both are needed: rising and sinking follow held keys, while the crouch toggle follows
    // presses. The crouch row thus also shows that a floating player sinks without starting to
    // crouch.
    held: (action: string) => action === wish.keys,
    pressed: (action: string) => action === wish.keys,
    movesPiece: wish.movesPiece ?? false,
  };
  const control = new PlayerControl(body, input as unknown as Input);
  control.update(0.1);
  control.move(0.1);
  expect([Math.sign(body.velocity[1]), body.crouching]).toEqual([wish.up, false]);
  control.close();
});

// The stick must pass 0.96 for a touch player to run, so 1 does and 0.7 does not. With keys, the
// push does not count, as running needs the run key held.
test.each([
  { device: 'touch', push: 1, runs: true },
  { device: 'touch', push: 0.7, runs: false },
  { device: 'keys', push: 1, runs: false },
])('a full push of the touch stick runs: $device, $push', ({ device, push, runs }) => {
  const input = {
    device,
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: push }),
    held: () => false,
    pressed: () => false,
  };
  const control = new PlayerControl(new PlayerMotor(new SolidWorld()), input as unknown as Input);
  control.update(0.1);
  expect(control.wantsToRun).toBe(runs);
  control.close();
});

test.each([
  {
    end: 'a seat',
    begin: ({ sitter }: PlayerControl) => sitter.sit({ feet: [0, 0, 1], yaw: 0, top: 0.5 }),
  },
  {
    end: 'a journey',
    begin: (control: PlayerControl) => {
      control.pilot = () => {};
    },
  },
])('$end ends running that a key has started', ({ begin }) => {
  const pressed = new Set(['autoRun']);
  const input = {
    device: 'keys',
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: 0 }),
    held: () => false,
    pressed: (action: string) => pressed.has(action),
  };
  const control = new PlayerControl(new PlayerMotor(new SolidWorld()), input as unknown as Input);
  control.update(0.1);
  // Without this, the next `update` would see a second press and switch running off by itself,
  // which would hide what the seat or the journey does.
  pressed.clear();
  expect(control.wantsToRun).toBe(true);
  begin(control);
  control.update(0.1);
  // A journey returns from `update` before the gait is worked out, so the wish still says run
  // after the step above. One more step without the pilot shows whether running has really ended.
  control.pilot = null;
  control.update(0.1);
  expect(control.wantsToRun).toBe(false);
  control.close();
});

test('a player who dies on a wall that they climb by magic falls off it', () => {
  const world = new SolidWorld();
  // prettier-ignore
  const wall = [-9, 0, 1, 9, 0, 1, -9, 20, 1, 9, 20, 1];
  // The wall stands at z = 1 and is 20 m high, and the floor lies at y = 0. The triangles are
  // listed in both windings, so each surface has faces to both sides.
  const floor = [-9, 0, -9, 9, 0, -9, -9, 0, 9, 9, 0, 9];
  for (const [key, corners] of Object.entries({ wall, floor }))
    world.addMesh(
      key,
      corners,
      [0, 1, 2, 1, 3, 2, 0, 2, 1, 1, 2, 3],
      [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
    );
  const body = new PlayerMotor(world);
  body.place([0, 0, 0.5]);
  const input = {
    takeLook: () => ({ yaw: 0, pitch: 0 }),
    move: () => ({ x: 0, y: 1 }),
    held: () => false,
    pressed: () => false,
  };
  const control = new PlayerControl(body, input as unknown as Input);
  control.climber.clings = true;
  const heightAfter = (seconds: number) => {
    // Steps of 0.05 s, 20 to a second: 3 seconds are 60 steps.
    for (let step = 0; step < seconds * 20; step++) {
      control.update(0.05);
      control.move(0.05);
    }
    return Math.round(body.pos[1]);
  };
  const climbed = heightAfter(3);
  // The stick stays pushed towards the wall afterwards. `fall` lets go, and from then on `update`
  // clears the wish, so the body cannot climb again and is back at height 0 after three seconds.
  control.fall();
  expect([climbed > 2, heightAfter(3)]).toEqual([true, 0]);
  control.close();
});
