/*
 * Checks the label for each state of the map, from the whole province to a place in the open
 * region, and then with a German pack whose own sentence replaces the built-in one.
 */
import { expect, it } from 'vitest';
import { setLanguage } from '../../text/textManager';
import { regionLabel } from './regionLabel';

it.each([
  [
    'Only the region under the pointer, while the whole province is shown',
    null,
    'Daenia',
    'Ashford',
    'Daenia',
  ],
  ['a place of the open region', 'Daenia', 'Daenia', 'Ashford', 'Daenia : Ashford'],
  ['another region beside the open one', 'Daenia', 'Kambria', null, 'Switch To: Kambria Region'],
  ['the open region', 'Daenia', 'Daenia', null, 'Daenia'],
])('names %s', (_, open, under, place, label) => {
  expect(regionLabel({ open, under, place })).toBe(label);
});

it("takes the words of the player's translation pack", () => {
  const engine = new Map([['switchToRegion', 'Weiter nach {0}']]);
  setLanguage('de', { table: new Map(), engine });
  expect(regionLabel({ open: 'Daenia', under: 'Kambria', place: null })).toBe('Weiter nach Kambria');
  // The chosen language outlives the test, so it goes back to English here.
  setLanguage('en');
});
