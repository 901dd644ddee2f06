/*
 * Checks that Thieving keeps robbed purses and opened doors through a save until the next day, and
 * that the mode and the player's state limit what hands can do. The tests never call its private
 * steps: they ask the questions of a test world, such as `talk.begins`, `doors.breakIn` and
 * `hands.touch`, which Thieving answers once constructed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { addEffect } from '../../rules/magic/activeEffects';
import { testCharacter } from '../../rules/testCharacter';
import type { BuildingSite, Scene, StandingPerson } from '../../scenes/scene';
import type { Thing } from '../../scenes/things';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Thieving } from './thieving';

afterEach(() => {
  // Gives `Math.random` back, which the first test replaces.
  vi.restoreAllMocks();
});

const sleeper = { flat: { archive: 182, record: 0 }, nameSeed: 7, factionId: 0 } as StandingPerson;
const house = {
  location: { mapTableData: { mapId: 3 } },
  building: { data: { quality: 6 } },
  key: 5,
} as BuildingSite;

test('after a save, a robbed purse stays empty and a picked door stays open until the next day', () => {
  // Each roll becomes 1 out of 100, so picking a pocket succeeds with any chance above 1.
  vi.spyOn(Math, 'random').mockReturnValue(0.01);
  const clock = { ownMinutes: 1000, worldMinutes: 1000, advance: vi.fn() };
  const player = testCharacter({ gold: 0 });
  const begin = () => {
    const controller = { entered: new Emitter<[Scene]>() };
    const world = testWorld({
      controller,
      clock,
      player,
      arrived: new Emitter(),
      playAt: vi.fn(),
      body: {},
    });
    const thieving = new Thieving(world, {} as Fights);
    // Talking to somebody robs them only in this mode.
    thieving.mode = 'steal';
    return { world, thieving };
  };
  const goldOf = ({ world }: ReturnType<typeof begin>) => {
    const before = player.gold;
    world.talk.begins.first(sleeper);
    return player.gold - before;
  };
  // With a chance of 0 the door can open only if its lock was already opened before.
  const knockAt = ({ world }: ReturnType<typeof begin>) =>
    world.doors.breakIn(house, { why: 'locked' }, { by: 'opening', chance: 0 });

  const first = begin();
  expect(knockAt(first)).not.toBeNull();
  expect(first.world.doors.breakIn(house, { why: 'locked' }, { by: 'opening', chance: 100 })).toBeNull();
  expect(goldOf(first)).toBeGreaterThan(0);

  const later = begin();
  // The trip through JSON makes sure that the second Thieving shares no objects with the first and
  // knows only what a save can hold.
  later.thieving.section.load(JSON.parse(JSON.stringify(first.thieving.section.write())));
  expect([goldOf(later), knockAt(later)]).toEqual([0, null]);
  // The purse was robbed at 1000 and it is now 2441, more than 1440 minutes later. The world clock
  // has gone from day 0 to day 1, which renews the lock.
  clock.ownMinutes += 1441;
  clock.worldMinutes += 1441;
  expect(goldOf(later)).toBeGreaterThan(0);
  expect(knockAt(later)).not.toBeNull();
});

test('the mode for talking reaches people, but opens no doors and chests', () => {
  const world = testWorld({
    player: testCharacter(),
    controller: { entered: new Emitter() },
    arrived: new Emitter(),
  });
  // Touching a thing asks this before anything else.
  world.combat.isPlayerDown.answer('fights', () => false);
  const thieving = new Thieving(world, {} as Fights);
  const used = () =>
    (['person', 'portal', 'loot'] as const).filter((kind) => {
      const use = vi.fn();
      world.hands.touch({ kind, use } as unknown as Thing);
      return use.mock.calls.length > 0;
    });
  // The starting mode is the one for grabbing, which reaches all three.
  expect(used()).toEqual(['person', 'portal', 'loot']);
  thieving.mode = 'talk';
  expect(used()).toEqual(['person']);
});

test.each([
  { state: 'healthy', uses: 1 },
  { state: 'paralysed', uses: 0 },
  { state: 'dead', uses: 0 },
])('a $state player uses the door in front of them: $uses', ({ state, uses }) => {
  const player = testCharacter();
  if (state === 'paralysed')
    addEffect(player, { kind: 'paralyze', source: 'bite', name: '', magnitude: 0, minutesLeft: 1 });
  const world = testWorld({
    player,
    controller: { entered: new Emitter<[Scene]>() },
    arrived: new Emitter(),
  });
  world.combat.isPlayerDown.answer('fights', () => state === 'dead');
  new Thieving(world, {} as Fights);
  const use = vi.fn();
  // Called directly, as if the key were pressed while the player cannot act.
  world.hands.touch({ kind: 'portal', use } as unknown as Thing);
  expect(use).toHaveBeenCalledTimes(uses);
});
