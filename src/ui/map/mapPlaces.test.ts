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
].map((name) => ({ name }));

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
  expect(findPlaces(places, text).map(({ name }) => name)).toEqual(found);
});
