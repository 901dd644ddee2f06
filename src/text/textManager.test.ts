/*
 * Checks the lookup of names and messages, and how numbers, lists and sorting follow the current
 * language. `translate` is given its English text by the caller, so the made-up `try.` keys need
 * no row in the English table.
 */
import { afterEach, expect, it } from 'vitest';
import {
  compareNames,
  listText,
  locationNameText,
  numberText,
  percentText,
  regionNameText,
  setLanguage,
  translate,
} from './textManager';

// The language outlives a test; without texts, the call switches back to English.
afterEach(() => setLanguage('en'));

it('a translation pack can rename regions and places', () => {
  const names = () => [
    regionNameText(1, () => 'Corvelline'),
    regionNameText(2, () => 'Dunmere'),
    locationNameText(1, 'Ashford'),
    locationNameText(2, 'Oakham'),
  ];
  expect(names()).toEqual(['Corvelline', 'Dunmere', 'Ashford', 'Oakham']);
  setLanguage('de', {
    table: new Map([
      ['region.1', 'Rabenmark'],
      ['location.2', 'Eichheim'],
    ]),
  });
  // Region 2 and location 1 have no row in the pack and keep their stored names.
  expect(names()).toEqual(['Rabenmark', 'Dunmere', 'Ashford', 'Eichheim']);
});

it('numbers and short lists are written as in the language', () => {
  const written = () => {
    // A plain placeholder writes 1200.5 without a thousands sign; `number` writes 12000 as
    // "12,000".
    const sentence = translate('try.burden', '{kg} of {most, number}', { kg: 1200.5, most: 12000 });
    return [sentence, numberText(1234.56, 1), percentText(0.5), listText(['a', 'b', 'c'])];
  };
  expect(written()).toEqual(['1200.5 of 12,000', '1,234.6', '50%', 'a, b, c']);
  setLanguage('de', { table: new Map([['try.burden', '{kg} von {most, number}']]) });
  expect(written()).toEqual(['1200,5 von 12.000', '1.234,6', '50\u00a0%', 'a, b, c']);
  setLanguage('ja', { table: new Map() });
  expect(written().at(-1)).toBe('a、b、c');
});

it('names are sorted by the alphabet of the language', () => {
  const sorted = () => ['zon', 'ökad', 'olja'].sort(compareNames);
  // English sorts "ö" as an "o", while Swedish has it as a letter after "z".
  expect(sorted()).toEqual(['ökad', 'olja', 'zon']);
  setLanguage('sv', { table: new Map() });
  expect(sorted()).toEqual(['olja', 'zon', 'ökad']);
});

it('zero never has a sign, also after a negative number was rounded to it', () => {
  // Both zeros share one cache entry, so whichever is formatted first decides the text of both.
  const written = [-0, 0].map((n) => translate('try.count', '{n}', { n }));
  expect([...written, numberText(-0.04, 1), percentText(-0.002)]).toEqual(['0', '0', '0.0', '0%']);
});

it("a malformed translation, as in a player's own pack, is replaced by the English text", () => {
  // The brace is never closed, so parsing fails and the caller's template is used.
  setLanguage('de', { table: new Map([['try.gold', '{gold Gold']]) });
  expect(translate('try.gold', '{gold} gold', { gold: 5 })).toBe('5 gold');
});
