/*
 * Follows foes that come back after defeating an ally: when one is recorded, when it comes out or
 * waits at its lair, and what news the player gets. The tests share a player prepared with such
 * records, and pass the time and the rolls in, so nothing depends on a real clock or on chance.
 */
import { expect, it, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import type { Revenant } from '../lifeRecords';
import { testCharacter } from '../testCharacter';
import { createFoe } from './createFoe';
import { nextRevenantOut, recordRevenant, revenantAtLair, revenantNotice } from './revenants';

const friend = { name: 'Bryn' };
const lair = { px: 3, py: 4 };
const orc = () => ({
  entity: createFoe(FOE.Orc, 3, seededRandom(1)),
  dead: false,
  yielded: false,
});

/**
 * Records one orc per argument, then overwrites fields of the stored record. Learned traits are
 * emptied first, so a test has only those it names.
 */
function haunted(...given: readonly Partial<Revenant>[]) {
  const ada = testCharacter();
  for (const changes of given) {
    Object.assign(recordRevenant(ada, orc(), friend, lair, { now: 0 })!, { learned: [], ...changes });
  }
  return ada;
}

test.each([
  { name: 'gave up', foe: { ...orc(), yielded: true }, ally: friend },
  { name: 'fell too', foe: { ...orc(), dead: true }, ally: friend },
  { name: 'defeated no ally', foe: orc(), ally: null },
])('a foe that $name does not come back', ({ foe, ally }) => {
  expect(recordRevenant(testCharacter(), foe, ally, null, { now: 0 })).toBeNull();
});

it('of the revenants that are due, the highest rank comes out, one at a time; night stalkers only at night', () => {
  const due = haunted({ rank: 3, dueAt: 1 }, { rank: 5, dueAt: 9 }, { rank: 4, dueAt: 99 });
  const call = (now: number, roll = 0, isDay = true) =>
    nextRevenantOut(due, { now, isDay, rolls: () => roll })?.rank ?? null;
  // The order of the calls matters, because they share one player. A roll of 0.4 fails and 0.39
  // succeeds; the last call gets nothing even with a roll of 0, as rank 5 is already out.
  expect([call(10, 0.4), call(10, 0.39), call(10)]).toEqual([null, 5, null]);

  const stalked = haunted({ rank: 2, dueAt: 1, learned: ['nightStalker'] });
  // Throws if called, which proves that a night stalker is ruled out by day before any roll is
  // made.
  const never = () => {
    throw new Error('no revenant is due');
  };
  expect(nextRevenantOut(stalked, { now: 10, isDay: true, rolls: never })).toBeNull();
  expect(nextRevenantOut(stalked, { now: 10, isDay: false, rolls: () => 0 })?.rank).toBe(2);
});

it('waits at a lair that the player knows even if it is not due, but never after its defeat', () => {
  const known = () => haunted({ dueAt: 99, lairKnown: true });
  expect(revenantAtLair(known(), lair, { now: 10 })).not.toBeNull();
  // Time 100 is past the due time of 99, so only the different position can keep it away.
  expect(revenantAtLair(known(), { px: 3.5, py: 4 }, { now: 100 })).toBeNull();
  expect(revenantAtLair(haunted({ defeated: true }), lair, { now: 1e6 })).toBeNull();
});

it.each([
  { days: 4, rank: 2, notice: null },
  { days: 5, rank: 3, notice: 'festered' },
  { days: 61, rank: 2, notice: 'deserted' },
])('after $days days without contact the news is $notice', ({ days, rank, notice }) => {
  // Clears the news left from recording, so that only the passing days can produce some.
  const ada = haunted({ rank: 2, notice: null });
  const news = revenantNotice(ada, days * MINUTES_PER_DAY);
  expect([ada.revenants?.[0]?.rank, news?.notice ?? null]).toEqual([rank, notice]);
});

it('reports each piece of news once, and only to a living player', () => {
  const ada = haunted({ out: true });
  const { health } = ada;
  // The call at zero health must not use up the news, which is still expected once health is
  // restored.
  ada.health = 0;
  expect(revenantNotice(ada, 0)).toBeNull();
  ada.health = health;
  expect([revenantNotice(ada, 0)?.notice, revenantNotice(ada, 0)]).toEqual(['slew', null]);
});
