import { expect, test, vi } from 'vitest';
import { audio } from '../audio/audio';
import { DUNGEON } from '../core/codes/places';
import { SOUND } from '../core/codes/sounds';
import type { TownPlan } from '../scenes/exterior/townPlan';
import type { BuildingSite } from '../scenes/scene';
import { t } from '../text/textManager';
import { onHudText } from '../ui/notify';
import { testWorld } from './testWorld';
import { WorldRuntime } from './worldRuntime';

test('a player reads why a door leads nowhere if its rooms cannot be loaded', async () => {
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  const world = testWorld({
    mayLeave: () => true,
    others: { mayEnterDungeon: async () => true },
    controller: { enterDungeon: async () => false },
  });
  const way = { position: [0, 0, 0], yaw: 0 };
  WorldRuntime.prototype.enterDungeon.call(world, {} as TownPlan, way as never);
  await new Promise((resolve) => setTimeout(resolve));
  stop();
  expect(told).toEqual([t('travel.noLand')]);
});

test.each([
  { what: 'a crypt', dungeonType: DUNGEON.Crypt, isHeard: true },
  { what: 'a cave', dungeonType: DUNGEON.NaturalCave, isHeard: false },
])('leaving $what plays the sound of a door: $isHeard', ({ dungeonType, isHeard }) => {
  const played = vi.spyOn(audio, 'playOneShot').mockReturnValue();
  const dungeonLocation = { mapTableData: { dungeonType } };
  const world = testWorld({ controller: { dungeonLocation, leave: async () => true } } as never);
  WorldRuntime.prototype.leaveScene.call(world);
  expect(played.mock.calls.map(([sound]) => sound)).toEqual(isHeard ? [SOUND.DoorClose] : []);
  played.mockRestore();
});

test('a door closes behind those who enter a building, and rattles if it is locked', () => {
  const played = vi.spyOn(audio, 'playOneShot').mockReturnValue();
  const way = { position: [0, 0, 0], yaw: 0 };
  const enter = (refusal: object | null) => {
    const world = testWorld({
      mayLeave: () => true,
      doors: { refusal: () => refusal, breakIn: () => refusal },
      controller: { enterInterior: async () => true },
      playAt: (sound: number) => audio.playOneShot(sound),
    } as never);
    WorldRuntime.prototype.enterBuilding.call(world, {} as BuildingSite, way as never);
    return played.mock.calls.splice(0).map(([sound]) => sound);
  };
  expect([enter(null), enter({ why: 'closed' })]).toEqual([[SOUND.DoorClose], [SOUND.DoorLocked]]);
  played.mockRestore();
});
