/*
 * Checks which key a file name gives in each kind of pack.
 */
import { expect, it } from 'vitest';
import { replacedBy } from './packs';

// Number drops leading zeros: 0363 becomes 363. 16_3 lacks a frame.
it.each([
  ['music', 'Music/Nightfall.OGG', 'nightfall'],
  ['music', 'holiday.mp3', undefined],
  ['music', 'nightfall.txt', undefined],
  ['sounds', 'sounds/0363.wav', '363'],
  ['sounds', '999999.wav', undefined],
  ['textures', 'walls/0016_3-0.PNG', '16_3-0'],
  ['textures', '16_3.png', undefined],
] as const)('in a pack of %s the file %s replaces %s', (pack, file, name) => {
  expect(replacedBy(pack, file)).toBe(name);
});
