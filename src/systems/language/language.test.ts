import { describe, expect, it } from 'vitest';
import { LANGUAGES, matchLanguage, splitGraphemes } from './language';

describe('languages', () => {
  it.each([
    ['de-AT', 'de'],
    ['pt', 'pt-BR'],
    ['pt-PT', 'pt-BR'],
    ['nn-NO', 'nb'],
    ['zh-TW', 'zh-Hant'],
    ['zh', 'zh-Hans'],
    ['en-GB', 'en'],
    ['sr-Latn', undefined],
    ['not a language', undefined],
  ])('a player who speaks %s is offered %s', (wished, code) => expect(matchLanguage(wished)).toBe(code));

  it('has a table for each, English first', () => {
    expect(LANGUAGES).toHaveLength(23);
    expect(LANGUAGES[0]).toBe('en');
  });

  it.each([
    [null, []],
    ['e\u0301a', ['e\u0301', 'a']],
    ['👨‍👩‍👧x', ['👨‍👩‍👧', 'x']],
  ])('%j is read as %j', (text, letters) => expect(splitGraphemes(text)).toEqual(letters));
});
