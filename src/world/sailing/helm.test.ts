import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { HULLS } from '../../life/sea/hulls';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { launch } from './boat';
import type { Fleet } from './fleet';
import type { HarbourFerry } from './harbour/ferry';
import { Helm } from './helm';

it.each([
  { team: 'comes along', isWith: true, isSlow: true },
  { team: 'waits ashore', isWith: false, isSlow: false },
])('a horse and a loaded wagon that $team slow a boat: $isSlow', ({ isWith, isSlow }) => {
  const hull = HULLS.find(({ name }) => name === 'Large Boat')!;
  const world = testWorld({
    player: testCharacter({
      items: [makeByName('Horse'), makeByName('Cart')],
      wagonItems: [{ ...makeByName('Iron Bar'), stackCount: 400 }],
    }),
    body: { guide: null, pos: [0, 0, 0], velocity: [0, 0, 0], place() {} },
    control: { face() {} },
    controller: { entered: new Emitter() },
    played: new Emitter(),
    departing: new Emitter(),
  });
  world.mount.dismount.answer('riding', () => {});
  world.mount.isWith.answer('riding', () => ({ horse: isWith, wagon: isWith }));
  const fleet = { wind: { yaw: 0, speed: 0 }, pointOf: () => [0, 0, 0], obstacle: () => null, float() {} };
  const helm = new Helm(world, fleet as unknown as Fleet, {} as HarbourFerry);
  helm.take(launch(1, hull, { x: 0, z: 0, yaw: 0 }));
  helm.guide(0.1, { x: 0, z: 1, yaw: 0 } as Parameters<Helm['guide']>[1], false);
  expect(helm.wish.cargo > hull.capacity).toBe(isSlow);
});
