/*
 * Drives `Pit` and real `Keepers` through the days of a sentence by setting the clock and updating
 * once for each chosen hour, then reads the door's lock, the messages and the term. Bouts are
 * stubbed as instant wins. The first update of a stay matters: it writes off a call that is
 * already over, so tests that want a missed call visit the morning first.
 */
import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { Emitter } from '../../../core/emitter';
import type { Vec3 } from '../../../core/units';
import { beginTerm } from '../../../rules/arena/pit';
import { testCharacter } from '../../../rules/testCharacter';
import { t } from '../../../text/textManager';
import { onHudText } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import type { Fights } from '../fights';
import type { ArenaHouse } from './arenaHouse';
import { Keepers } from './keepers';
import { Pit } from './pit';
import type { Sand } from './sand';

const CELL: Vec3 = [0, 0, 0];

/** A pit with a cell and its door, and what the player reads there. */
function openPit(hour: number) {
  const player = testCharacter();
  const clock = { ownMinutes: hour * 60 };
  const entry = { state: 'start', currentLockValue: 0 };
  const toggle = () => {
    entry.state = entry.state === 'start' ? 'end' : 'start';
  };
  const left: number[] = [];
  const faced: number[] = [];
  const world = testWorld({
    player,
    clock,
    body: { pos: CELL, place: () => {} },
    control: { face: (yaw: number) => faced.push(yaw) },
    played: new Emitter(),
    data: { maps: { getRegionIndex: () => 0, getRegion: () => ({ storedName: 'Vidadadi' }) } },
    streamer: { current: { x: 0, y: 0 } },
    changing: true,
    controller: {
      leave: async () => {
        left.push(entry.currentLockValue);
        return true;
      },
    },
  });
  const spot = { position: CELL, yaw: 0 };
  const scene = {
    marked: () => spot,
    stage: { doors: new Map([['cell', { entry, toggle, position: [2, 0, 0] }]]) },
  };
  // The sand's marker is 30 m from the player, who stands in the cell, so a call is not answered
  // just by being near it.
  const house = { scene, enter: async () => true, mark: () => ({ position: [30, 0, 0], yaw: 1 }) };
  const fights = { stage: null } as unknown as Fights;
  const keepers = new Keepers(world, fights, house as unknown as ArenaHouse);
  /** The player wins each bout at once. */
  const sand = {
    busy: false,
    // `ended` runs before `begin` hands back its promise, so the win is counted by the time `at`
    // returns and the tests need not wait for it.
    begin: async (...[, , ended]: Parameters<Sand['begin']>) => {
      ended(true);
      return null;
    },
  } as unknown as Sand;
  const pit = new Pit(world, fights, house as unknown as ArenaHouse, sand, keepers);
  const lines: string[] = [];
  onHudText((line) => lines.push(line));
  /** Goes on at an hour of a day, counted from the day of the first sentence. */
  const at = (day: number, time: number) => {
    clock.ownMinutes = day * MINUTES_PER_DAY + time * 60;
    pit.update(0.1);
  };
  return { pit, player, clock, entry, left, faced, lines, at };
}

it.each([
  ['released', 1, 0.1],
  ['called to fight', 3, 12.1],
])('a cell is locked at night, and open again when its convict is %s', (_, days, hour) => {
  const { pit, player, clock, entry, left, at } = openPit(14);
  pit.term = beginTerm(player, days, clock.ownMinutes);
  at(0, 14);
  at(0, 23);
  // The first update at 23:00 only asks the keepers to lock up; as the player is already in the
  // cell, the next update sets the lock.
  at(0, 23);
  expect(entry.currentLockValue).toBeGreaterThan(0);
  // The convict has slept until then.
  at(1, hour);
  // A released convict leaves, so the lock at that moment counts; one called to fight stays, and
  // the door is read directly.
  expect(left[0] ?? entry.currentLockValue).toBe(0);
});

it('announces the call in every sentence of a session', async () => {
  const { pit, lines, at } = openPit(9);
  const calls = () => lines.filter((line) => line === t('arena.pit.call')).length;
  await pit.sentence(1);
  at(0, 12);
  at(1, 0.1);
  expect([calls(), pit.term]).toEqual([1, null]);
  at(1, 9);
  // Both calls fall on the first day of their terms, so an announcement remembered from the first
  // sentence would silence the second.
  await pit.sentence(1);
  at(1, 12);
  expect(calls()).toBe(2);
});

it('a call that was over before the prisoner came into this world is not missed', () => {
  const { pit, player, clock, at } = openPit(14);
  pit.term = beginTerm(player, 5, clock.ownMinutes);
  // The game was saved in the morning, and the clock of the shared world shows the afternoon.
  at(1, 15);
  expect(pit.term).toMatchObject({ days: 5, calledOn: 2 });
  // This time the prisoner was there before the call, so having missed it by 14:00 lengthens the
  // term.
  at(2, 14);
  expect(pit.term.days).toBeGreaterThan(5);
});

it('counts the wins that the sentence demands, and no more', () => {
  const { pit, player, clock, lines, at } = openPit(9);
  pit.term = beginTerm(player, 2, clock.ownMinutes);
  at(0, 9);
  at(0, 14);
  at(1, 14);
  const won = t('arena.pit.won', { wins: 1, need: 1 });
  // The second win is capped at the one needed, so the same line appears twice and never as 2 of
  // 1.
  expect(lines.filter((line) => line === won)).toHaveLength(2);
});

it('a prisoner who is brought to the sand faces the opponent', () => {
  const { pit, player, clock, faced, at } = openPit(9);
  pit.term = beginTerm(player, 1, clock.ownMinutes);
  // A first update at 14:00 would write off the day's call, and no bout would start.
  at(0, 9);
  at(0, 14);
  expect(faced).toEqual([1]);
});
