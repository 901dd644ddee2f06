import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3 } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { PlayerBody } from './playerBody';

vi.mock('./ownBody', () => ({
  IN_FIRST_PERSON: 'Graphics.FirstPersonBillboard',
  OwnBody: class {
    hide() {}
  },
}));

it('swimmers whom a wave has lifted use what is at the crosshair', () => {
  const played = new Emitter<[seconds: number]>();
  const aside: MutableVec3 = [0, 0, 0];
  const world = testWorld({
    played,
    player: testCharacter(),
    control: { aside, lift: 0.6, fallen: null, bob: {} },
    controller: { entered: new Emitter() },
  });
  world.journeys.isWalking.answer('journey', () => false);
  world.mount.pace.answer('riding', () => 1);
  new PlayerBody(world, { weapon: { arm: {} } } as unknown as Fights);
  played.emit(0.1);
  expect(aside).toEqual([0, 0.6, 0]);
});
