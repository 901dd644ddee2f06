/*
 * Fights a sea serpent in one scene, saves it, and loads it into a second one to show that the
 * fight goes on. `atSea` builds a separate stage, emitter and `SeaSerpents` for each half, and
 * only the boat is shared. Time passes only when the test emits `played`.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { loadFoes, writeFoes } from '../../scenes/foes/savedFoes';
import { testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { type Boat, launch } from './boat';
import type { Fleet } from './fleet';
import { SeaSerpents } from './seaSerpents';
import type { Gunfire } from './ships/gunfire';

const own = launch(1, HULLS.find(({ name }) => name === 'Small Ship')!, { x: 0, z: 0, yaw: 0 });

function atSea() {
  const { stage } = testFight();
  const played = new Emitter<[number]>();
  const fights = { stage, peopled: Promise.resolve() };
  // The constructor of `SeaSerpents` replaces `meetsBeast`, so a true result can only come from
  // the serpent.
  const guns = { meetsBeast: (_: Vec3): boolean => false };
  const world = testWorld({
    played,
    player: { level: 20 },
    controller: { mode: 'exterior' },
    playAt: () => {},
  });
  const fleet = {
    playersBoat: () => own,
    pointOf: (_: Boat, place: Vec3) => [...place],
    pointOn: (_: Boat, place: Vec3) => place,
    bursts: { show: () => {} },
  };
  const serpents = new SeaSerpents(
    world,
    fights as unknown as Fights,
    fleet as unknown as Fleet,
    guns as unknown as Gunfire,
    () => {},
  );
  return { stage, fights, played, guns, serpents };
}

it('a sea serpent from a save keeps fighting: it surfaces and can be hit by guns', async () => {
  const before = atSea();
  await before.serpents.rise(own);
  const [beast] = before.stage.foes;
  // Half health lies between the dive marks of 0.66 and 0.33, so the restored serpent counts one
  // dive as done and does not dive at once.
  beast!.entity.health /= 2;
  // Held, as while it dives.
  before.stage.mercy.hold(beast!);
  const saved = JSON.parse(JSON.stringify(writeFoes(before.stage, [0, 0, 0], 0)));

  const { stage, fights, played, guns } = atSea();
  // Must be set before the first emit, which searches each stage only once, after `peopled`
  // resolves.
  fights.peopled = loadFoes(stage, saved, () => [0, 0, 0]);
  played.emit(0.1);
  await fights.peopled;
  const [again] = stage.foes;
  const deep = again!.feet[1];
  // This frame hunts: 0.1 s at 5 m/s lifts it by up to 0.5 m.
  played.emit(0.1);
  expect(again!.stance).toBe('free');
  expect(again!.feet[1]).toBeGreaterThan(deep);
  expect(guns.meetsBeast([...again!.feet])).toBe(true);
});
