/*
 * Checks when a full moon forces the change on a lycanthrope, both at a given hour and over a
 * journey that passes at once. Time is set directly on the clock, with days counted from 0 and
 * turned into minutes.
 */
import { expect, it } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { createLycanthropyCurse, morphSelf } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { hadMoonNight, isCalledByMoon, shapechangeRefusal } from './fullMoon';

it.each([
  ['the greater moon is full', 32, 1, true],
  ['the lesser moon is full', 24, 1, true],
  ['it is day', 24, 9, false],
  ['both moons wane', 28, 1, false],
])('when %s, a lycanthrope changes and stays changed: day %i, %i:00', (_, day, hour, isForced) => {
  const player = testCharacter();
  const ownMinutes = day * MINUTES_PER_DAY + hour * 60;
  const world = testWorld({ player, clock: { hour, ownMinutes, worldMinutes: ownMinutes } });
  // Before the curse, no moon calls the player.
  expect(isCalledByMoon(world)).toBe(false);
  createLycanthropyCurse(player, 'werewolf', 0);
  expect(isCalledByMoon(world)).toBe(isForced);
  morphSelf(player, ownMinutes, isForced);
  // A beast held by the moon is refused the change back. In the other cases nothing stands in the
  // way.
  expect(shapechangeRefusal(world) !== null).toBe(isForced);
});

// Only midnights within the journey count. From day 21.5 to 24.5 they are 22, 23 and 24, and 24 is
// full. Ending at 23.8 gives 21 to 23, and ending at 27.5 gives 25 to 27.
it.each([
  ['over the night of the full moon', 24.5, 3, true],
  ['that ended before it', 23.8, 3, false],
  ['that began after it', 27.5, 3, false],
])('a journey %s: day %d after %i days', (_, day, days, isFull) => {
  const player = testCharacter();
  // Noon keeps isCalledByMoon false, which would otherwise make hadMoonNight return false at once.
  const world = testWorld({ player, clock: { hour: 12, worldMinutes: day * MINUTES_PER_DAY } });
  createLycanthropyCurse(player, 'wereboar', 0);
  expect(hadMoonNight(world, days * MINUTES_PER_DAY)).toBe(isFull);
  // A journey in the shared world takes none of its time.
  world.clock.sharedMinutes = () => day * MINUTES_PER_DAY;
  // The presence of sharedMinutes is enough for this result; its value is not read.
  expect(hadMoonNight(world, days * MINUTES_PER_DAY)).toBe(false);
});
