import { expect, it, vi } from 'vitest';
import { audio } from '../audio/audio';
import { GROUND } from '../core/codes/ground';
import { SOUND, takesOf } from '../core/codes/sounds';
import { Emitter } from '../core/emitter';
import { Footsteps } from './footsteps';
import * as openGround from './openGround';
import { testWorld } from './testWorld';

it.each([
  { on: 'the deck of a boat', key: 'boat:3', heard: SOUND.StepWood },
  { on: 'a pier', key: 'town:7:0,0/pier', heard: SOUND.StepWood },
  { on: 'a wooden bridge', key: 'wayside:5,5', heard: SOUND.StepWood },
  { on: 'a city wall', key: 'town:7:1,0/wall', heard: SOUND.StepStone },
  { on: 'a meadow', key: null, heard: SOUND.StepGrass },
  { on: 'a meadow under snow', key: null, heard: SOUND.StepSnow, snowy: true },
])('a step on $on', ({ key, heard, snowy = false }) => {
  vi.spyOn(openGround, 'tileAt').mockReturnValue(GROUND.Grass);
  const played = vi.spyOn(audio, 'playOneShot').mockImplementation(() => {});
  const stepped = new Emitter<[number]>();
  const wearing = (name: string, texture: string) => ({ key: name, surfaceUnder: () => texture });
  const groups = [wearing('town:7:0,0', '10_20'), wearing('town:7:1,0', '10_3')];
  const world = testWorld({
    control: { bob: { stepped } },
    body: { landed: new Emitter(), pos: [0, 0, 0], groundKey: key, crouching: false },
    controller: { inner: null, scene: { mode: 'exterior', site: null, waterAt: () => null } },
    streamer: { here: { town: { groups }, wayside: wearing('wayside:5,5', '10_6') } as never },
    sky: { environment: { air: { snow: 0, rain: 0 } } },
    renderer: { isSnowyAt: () => snowy },
    player: { equip: { slots: [] } },
  });
  world.mount.rides.answer('riding', () => false);
  world.mount.stepsHeard.answer('journey', () => true);
  new Footsteps(world);
  stepped.emit(2);
  expect([0, 1].flatMap((left) => takesOf(heard + left))).toContain(played.mock.calls[0]?.[0]);
  vi.restoreAllMocks();
});
