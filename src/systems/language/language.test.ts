/*
 * Checks that a browser's locale finds the nearest language of the game, that the later of two
 * overlapping switches wins, and that English leads the list.
 */
import { describe, expect, it, vi } from 'vitest';
import { matchLanguage } from '../../text/languages';
import { currentLanguage } from '../../text/textManager';
import { chooseLanguage, LANGUAGES } from './language';
import { packFiles } from './translationStore';

// Without pack files no font is loaded, so the switch only removes style properties.
vi.mock('./translationStore', () => ({ packFiles: vi.fn(async () => []) }));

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
  ])('offers a player with the locale %s the language %s', (wished, code) =>
    expect(matchLanguage(wished, LANGUAGES)).toBe(code),
  );

  it('after two quick switches the later one wins, however long the texts of the first take to load', async () => {
    const style = { setProperty: () => {}, removeProperty: () => {} };
    vi.stubGlobal('document', { documentElement: { style, lang: '' } });
    let arrive = () => {};
    // Holds up only the first call, for 'de'. It runs before chooseLanguage first waits, so
    // `arrive` is set by the time it is called.
    vi.mocked(packFiles).mockImplementationOnce(
      () =>
        new Promise((found) => {
          arrive = () => found([]);
        }),
    );
    const slow = chooseLanguage('de');
    await chooseLanguage('fr');
    arrive();
    await slow;
    // When the German files arrive, `wished` is already 'fr', so switchLocale returns before
    // setLanguage.
    expect([currentLanguage(), document.documentElement.lang]).toEqual(['fr', 'fr']);
    vi.unstubAllGlobals();
  });

  it('lists every language with a table, English first', () => {
    expect(LANGUAGES).toHaveLength(23);
    expect(LANGUAGES[0]).toBe('en');
  });
});
