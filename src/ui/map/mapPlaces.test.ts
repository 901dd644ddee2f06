/*
 * Checks which places findPlaces returns for a text and in which order, with typing errors, other
 * case, accents and apostrophes, and by kind.
 */
import { expect, it } from 'vitest';
import { findPlaces } from './mapPlaces';

const places = [
  'Thornbridge',
  'Upper Thornwick',
  'Oakvale',
  'Little Oakham',
  'Old Oak',
  'Old Halaine’s Place',
  'Épée d’Ivar',
].map((name) => ({ name, kind: 'Town' }));

// Two swapped letters count as two errors: "thronwick" gets 0.75 - 2 / 9, about 0.53, which is
// above the limit of 0.3.
it.each([
  ['thorn', ['Thornbridge', 'Upper Thornwick']],
  ['THORNBRIGDE', ['Thornbridge']],
  ['thronwick', ['Upper Thornwick']],
  [' oak ', ['Oakvale', 'Little Oakham', 'Old Oak']],
  ['oakvale', ['Oakvale']],
  ["halaine's", ['Old Halaine’s Place']],
  ["epee d'ivar", ['Épée d’Ivar']],
  ['', []],
  ['zzz', []],
])('searching for %j finds %j', (text, found) => {
  expect(findPlaces(places, text, ({ kind }) => kind).map(({ name }) => name)).toEqual(found);
});

it('finds the shops of a kind by its name, after those that are called so', () => {
  const shops = [
    { name: 'The Red Forge', kind: 'Weaponsmith' },
    { name: 'The Merchants’ Vault', kind: 'Bank' },
    { name: 'The Smith’s Rest', kind: 'Tavern' },
  ];
  const found = (text: string) => findPlaces(shops, text, ({ kind }) => kind).map(({ name }) => name);
  expect(found('bank')).toEqual(['The Merchants’ Vault']);
  // The name gets 0.9, the kind "Weaponsmith" 0.75, which is still above 0.9 * 0.75 = 0.675.
  expect(found('smith')).toEqual(['The Smith’s Rest', 'The Red Forge']);
});
