/*
 * Checks the hours shown on doors and who stays outdoors at midnight, using the real hours table,
 * so changing the bank's row there breaks the first test.
 */
import { expect, test } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import type { PersonLook } from '../../core/codes/people';
import { BUILDING } from '../../core/codes/places';
import { hoursOnDoor, isAtPlace } from './openingHours';

test('shops have their hours on the door; inns, which never close, and houses have none', () => {
  // House1 tests the boundary: from that type on, hoursOnDoor returns null without consulting the
  // table.
  const doors = [BUILDING.Bank, BUILDING.Tavern, BUILDING.House1].map(hoursOnDoor);
  expect(doors).toEqual(['8:00–16:00', null, null]);
});

// Guard and witch pass by look alone, the sailor by faction alone.
test.each<readonly [who: string, look: PersonLook, factionId: number, atNight: boolean]>([
  ['a stallkeeper', 'shopkeeperMan', FACTION.Merchants, false],
  ['a guard', 'guardWoman', FACTION.None, true],
  ['a sailor', 'sailorMan', FACTION.Seafarers, true],
  ['a witch of a coven', 'witch', FACTION.GlenmorilWitches, true],
])('whether %s is in the open at midnight', (_, look, factionId, atNight) => {
  // At 12 the stalls are open, which suffices for everyone; only hour 0 reaches the look and
  // faction checks.
  expect([12, 0].map((hour) => isAtPlace(look, factionId, hour))).toEqual([true, atNight]);
});
