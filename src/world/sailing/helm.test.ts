/*
 * Runs the helm in open water without a scene. The fleet reports no obstacle and a steady wind, so
 * a boat moves freely once `take` has put the player at her helm, and her load, sails and speed
 * can be read after one step of `guide`.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { readSaved } from '../../core/schema';
import { HULLS } from '../../life/sea/hulls';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { launch } from './boat';
import type { Fleet } from './fleet';
import type { HarbourFerry } from './harbour/ferry';
import { Helm, UNDER_WAY } from './helm';

/** A helm in a fair wind. */
function testHelm(isWith = false) {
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
  // `take` weighs the load, so this must be answered before it.
  world.mount.isWith.answer('riding', () => ({ horse: isWith, wagon: isWith }));
  const fleet = { wind: { yaw: 0, speed: 5 }, pointOf: () => [0, 0, 0], obstacle: () => null, float() {} };
  return new Helm(world, fleet as unknown as Fleet, {} as HarbourFerry);
}

/** One time step. */
const steer = (helm: Helm, ahead: number) =>
  helm.guide(0.1, { x: 0, z: ahead, yaw: 0 } as Parameters<Helm['guide']>[1], false);

// With the team, 420 kg of horse and 180 kg of cart count besides the 400 bars; when it waits
// ashore, the wagon's load is left out too.
it.each([
  { team: 'comes along', isWith: true, isSlow: true },
  { team: 'waits ashore', isWith: false, isSlow: false },
])('a horse and a loaded wagon that $team slow a boat: $isSlow', ({ isWith, isSlow }) => {
  const hull = HULLS.find(({ name }) => name === 'Large Boat')!;
  const helm = testHelm(isWith);
  helm.take(launch(1, hull, { x: 0, z: 0, yaw: 0 }));
  // The cargo in `wish` is worked out within a step, not by `take`.
  steer(helm, 1);
  expect(helm.wish.cargo > hull.capacity).toBe(isSlow);
});

it('a boat that was under sail when the game was saved sails on after loading', () => {
  const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
  const [before, after] = [testHelm(), testHelm()];
  const [saved, loaded] = [1, 2].map((uid) => launch(uid, hull, { x: 0, z: 0, yaw: 0 }));
  before.take(saved!);
  before.canvas.toggle();
  saved!.motion.speed = 5;
  // Puts back both the speed and the sails. The step that follows, with no input, may change the
  // speed slightly, hence the rounding below.
  after.take(loaded!, readSaved(UNDER_WAY, before.underWay, []));
  steer(after, 0);
  expect([Math.round(loaded!.motion.speed), after.canvas.isAnySet]).toEqual([5, true]);
});
