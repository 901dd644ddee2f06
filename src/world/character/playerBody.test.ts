import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3 } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import { writeModSetting } from '../../systems/settings/modSettings';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { WorldRuntime } from '../worldRuntime';
import { PlayerBody } from './playerBody';

vi.mock('./ownBody', () => ({
  IN_FIRST_PERSON: 'Graphics.FirstPersonBillboard',
  OwnBody: class {
    constructor(private readonly world: WorldRuntime) {}
    show(): boolean {
      this.world.control.bob.paced = true;
      return true;
    }
    hide() {}
  },
}));

function play(fromBehind: boolean) {
  writeModSetting('eyeOfTheBeholder', 'Camera.StartInThirdPerson', fromBehind);
  const played = new Emitter<[seconds: number]>();
  const aside: MutableVec3 = [0, 0, 0];
  const bob = { paced: false };
  const world = testWorld({
    played,
    player: testCharacter(),
    body: { eye: [0, 1.6, 0], collider: { raycast: () => Infinity } },
    control: {
      aside,
      bob,
      lift: 0.6,
      fallen: null,
      look: [0, 0, 1],
      camera: { position: [0, 1.6, 0], yaw: 0, pitch: 0 },
    },
    controller: { entered: new Emitter() },
  });
  world.journeys.isWalking.answer('journey', () => false);
  world.mount.pace.answer('riding', () => 1);
  world.mount.rides.answer('riding', () => false);
  world.mount.drives.answer('riding', () => false);
  world.sea.steers.answer('helm', () => false);
  new PlayerBody(world, { weapon: { arm: {} } } as unknown as Fights);
  return { played, aside, bob };
}

it('swimmers whom a wave has lifted use what is at the crosshair', () => {
  const { played, aside } = play(false);
  played.emit(0.1);
  expect(aside).toEqual([0, 0.6, 0]);
});

it('in third person, each step is heard once', () => {
  const { played, bob } = play(true);
  played.emit(0.1);
  expect(bob.paced).toBe(true);
});
