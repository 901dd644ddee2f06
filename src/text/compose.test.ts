/*
 * Checks how whole texts are joined into sentences and addresses, and split again, by the rules of
 * the current language. That language is shared by the whole text module, so a hook returns to
 * English after each test.
 */
import { afterEach, expect, it } from 'vitest';
import { addressText, sentences, splitSentences } from './compose';
import { setLanguage } from './textManager';

afterEach(() => setLanguage('en'));

it('texts are joined as the language does', () => {
  const joined = () => [
    sentences('Pays 5', '', 'Who goes?', false, '“No.”', 'Nobody'),
    addressText('Ann', '', 'The Bell', 'Ford'),
  ];
  expect(joined()).toEqual(['Pays 5. Who goes? “No.” Nobody.', 'Ann, The Bell, Ford']);
  setLanguage('ja', {
    table: new Map([
      ['text.sentence', '{text}。'],
      ['text.then', '{text}{next}'],
      ['place.in', '{place}の{name}'],
    ]),
  });
  // The largest place comes first: Ford and The Bell are joined, then Ann.
  expect(joined()).toEqual(['Pays 5。Who goes?“No.”Nobody。', 'FordのThe BellのAnn']);
});

/**
 * Closing signs may follow the end mark; `(+9 XP)` has none and passes by its brackets.
 */
const ENDED = ['«\u00a0Non\u00a0!\u00a0»', '»Nej!«', 'Ποιος;', '„Nein!“', '（はい。）', '(+9 XP)'];
it.each(ENDED)('%s gets no second end mark', (text) => expect(sentences(text)).toBe(text));

it.each([
  ['en', ['It is over.', '"Go home," she says.']],
  ['ru', ['Грома нет.', 'Есть звук.']],
  ['ja', ['雷はありません。', '音がします。']],
])('a text is split into its sentences: %s', (language, parts) => {
  setLanguage(language, { table: new Map() });
  expect(splitSentences(parts.join(language === 'ja' ? '' : ' '))).toEqual(parts);
});
