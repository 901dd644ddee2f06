/*
 * Checks how hours pass at once, in three tests on small test worlds. The first compares a planned
 * journey with the same way on foot. The other two are tables whose rows carry a function that
 * changes the world: it runs between two looks at the refusal, or as the catch-up inside the
 * passing hours.
 */
import { expect, test } from 'vitest';
import { MINUTES_PER_DAY, WorldClock } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { WALK_SPEED } from '../../player/bodySizes';
import { addEffect } from '../../rules/magic/activeEffects';
import { createVampirism } from '../../rules/magic/vampirism';
import { testCharacter } from '../../rules/testCharacter';
import { planJourney } from '../../rules/travel/journey';
import { testWorld } from '../testWorld';
import type { WorldRuntime } from '../worldRuntime';
import { hoursRefusal, passSheltered } from './journeyTime';
import { roadMinutes } from './roadJourney';

const POISON = {
  kind: 'continuousDamage',
  source: 'poison:0',
  name: 'Poison',
  magnitude: 100,
  target: 'health',
  minutesLeft: 60,
} as const;

test('a journey on the travel map takes as long as the same walk', () => {
  const land = { climateAt: () => CLIMATE.Woodlands, hasRoad: () => true };
  const hurry = { speedCautious: false, sleepModeInn: false, travelShip: false };
  const { minutes } = planJourney({ x: 0, y: 0 }, { x: 10, y: 0 }, land, hurry);
  // One digit of precision allows a difference below 0.05, so the two lengths may differ by just
  // under 5 percent.
  expect(minutes / roadMinutes(10, WALK_SPEED)).toBeCloseTo(1, 1);
});

test.each<[string, (world: WorldRuntime) => void]>([
  ['in a fight', ({ combat }) => combat.battles.answer('fights', () => 1)],
  ['beside a wounded companion', ({ doors }) => doors.barredIn.answer('wounded', () => 'They lie here.')],
  ['with deadly poison in the blood', ({ player }) => addEffect(player, POISON)],
])('hours cannot be spent %s', (_, happens) => {
  const world = testWorld({ player: testCharacter() });
  // Without this look before the change, a world that refuses from the start would pass each row.
  expect(hoursRefusal(world)).toBeNull();
  happens(world);
  expect(hoursRefusal(world)).not.toBeNull();
});

const becomesVampire = ({ player }: WorldRuntime) => void createVampirism(player, 0);
test.each<[string, boolean, number, (world: WorldRuntime) => void]>([
  ['a human', false, 12, () => {}],
  ['a player who becomes a vampire meanwhile', false, 20, becomesVampire],
  ['a vampire in the shared world, where the journey takes no time', true, 12, becomesVampire],
])('after a day, %s comes out (shared: %s) at %i:00', (_, sharesLand, hour, happens) => {
  const clock = new WorldClock(12 * 60);
  const world = testWorld({
    player: testCharacter(),
    clock,
    sharesLand,
    minutes: () => clock.ownMinutes,
  });
  // The catch-up runs between the two advances, so a player can turn into a vampire after the day
  // has passed and still wait for the night.
  passSheltered(world, { catchUp: () => happens(world) }, MINUTES_PER_DAY, true);
  // Noon plus a day is noon again; the new vampire waits 8 hours more, which gives 1440 + 20 * 60
  // = 2640 minutes.
  expect(clock.ownMinutes).toBe(MINUTES_PER_DAY + hour * 60);
});
