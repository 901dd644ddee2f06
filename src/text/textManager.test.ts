import { afterEach, expect, it } from 'vitest';
import { setLanguage, translate } from './textManager';

afterEach(() => setLanguage('en'));

it('a sentence without a translation is completely English, even if its words are translated', () => {
  const say = {
    south: () => translate('try.south', 'south'),
    days: (n: number) => translate('try.days', '{n, plural, one {# day} other {# days}}', { n }),
    way: (where: string, time: string) =>
      translate('try.way', 'Go {where} for {time}, says {who}.', { where, time, who: 'Mara' }),
  };
  const german: [string, string][] = [
    ['try.south', 'Süden'],
    ['try.days', '{n, plural, one {# Tag} other {# Tage}}'],
  ];
  setLanguage('de', { table: new Map(german) });
  expect([say.south(), say.days(3)]).toEqual(['Süden', '3 Tage']);
  expect(say.way(say.south(), say.days(3))).toBe('Go south for 3 days, says Mara.');
  setLanguage('de', { table: new Map([...german, ['try.way', '{time} nach {where}, sagt {who}.']]) });
  expect(say.way(say.south(), say.days(1))).toBe('1 Tag nach Süden, sagt Mara.');
});

it('an English sentence keeps a translated word if two English words have that translation', () => {
  setLanguage('de', {
    table: new Map([
      ['try.lock', 'Schloss'],
      ['try.castle', 'Schloss'],
    ]),
  });
  const what = translate('try.lock', 'lock');
  translate('try.castle', 'castle');
  expect(translate('try.pick', 'You pick the {what}.', { what })).toBe('You pick the Schloss.');
});

it("a malformed translation, as in a player's own pack, is replaced by the English text", () => {
  setLanguage('de', { table: new Map([['try.gold', '{gold Gold']]) });
  expect(translate('try.gold', '{gold} gold', { gold: 5 })).toBe('5 gold');
});
