import { expect, test } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { lookOfPerson } from './personLook';

const ACADEMICS = 60;

test.each([
  [BUILDING.Alchemist, FACTION.None, 'female', 'alchemistWoman'],
  [BUILDING.House2, FACTION.None, 'male', null],
  [-1, FACTION.ThievesGuild, 'male', 'thiefMan'],
  // A part of the Mages Guild.
  [-1, ACADEMICS, 'female', 'mageWoman'],
  [-1, FACTION.GlenmorilWitches, 'female', 'witch'],
  // There is no figure of a man who belongs to them, or who dances.
  [-1, FACTION.GlenmorilWitches, 'male', null],
  [-1, FACTION.Dancers, 'male', null],
  [-1, FACTION.Children, 'male', 'boy'],
] as const)('trade %i and faction %i, %s: %s', (trade, faction, sex, look) => {
  expect(lookOfPerson(trade, faction, sex)).toBe(look);
});
