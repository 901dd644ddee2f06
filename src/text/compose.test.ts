import { afterEach, expect, it } from 'vitest';
import { addressText, sentences } from './compose';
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
  expect(joined()).toEqual(['Pays 5。Who goes?“No.”Nobody。', 'FordのThe BellのAnn']);
});

const ENDED = ['«\u00a0Non\u00a0!\u00a0»', '»Nej!«', 'Ποιος;', '„Nein!“', '（はい。）'];
it.each(ENDED)('%s gets no second end mark', (text) => expect(sentences(text)).toBe(text));
