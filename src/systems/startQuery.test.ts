/*
 * Compares whole query strings, so the order of the parameters counts too.
 */
import { expect, it } from 'vitest';
import { restartQueryForLegacy } from './startQuery';

// In the third row, both old `legacyborn` values go before 7 is added at the end.
it.each([
  ['', undefined, '?world=1&legacyborn=7'],
  ['?load=3&classic=1&fonts=big', undefined, '?fonts=big&world=1&legacyborn=7'],
  ['?rarezi=1&legacyborn=2&legacyborn=3', undefined, '?rarezi=1&world=1&realmnew=1&legacyborn=7'],
  ['?region=4&loc=9', { loc: 'Eskvale' }, '?region=4&loc=Eskvale&world=1&legacyborn=7'],
])('%s with %o becomes %s', (query, place, next) => {
  expect(restartQueryForLegacy(query, 7, place)).toBe(next);
});
