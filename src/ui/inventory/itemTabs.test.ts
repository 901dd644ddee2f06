/*
 * Checks the order in which items are listed, and the tab that is shown when the chosen one runs
 * empty.
 */
import { afterEach, expect, it } from 'vitest';
import { makeByName } from '../../rules/items/makeItem';
import { setLanguage } from '../../text/textManager';
import { shownTab, sorted } from './itemTabs';

// The language is shared by all tests, so each one has to leave it English.
afterEach(() => setLanguage('en'));

it("items are sorted by their names in the player's language", () => {
  const gems = [makeByName('Ruby'), makeByName('Emerald')];
  const names = () => sorted(gems).map(({ name }) => name);
  expect(names()).toEqual(['Emerald', 'Ruby']);
  const table = new Map([
    ['thing.0.name', 'Rubin'],
    ['thing.1.name', 'Smaragd'],
  ]);
  // Rubin sorts before Smaragd, so the gems change places, while their name fields stay English.
  setLanguage('de', { table });
  expect(names()).toEqual(['Ruby', 'Emerald']);
});

it('shows all items once the last one of the chosen tab is gone', () => {
  const [torch, tome] = [makeByName('Torch'), makeByName('Heavy Tome')];
  expect([shownTab([torch, tome], 'books'), shownTab([torch], 'books')]).toEqual(['books', 'all']);
});
