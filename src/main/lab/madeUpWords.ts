/** Pseudo-languages that reveal layout faults: English made 40 % longer, and English in Japanese letters. */

import english from '../../../data/strings/en.csv?raw';
import { tableWords } from '../../rules/tableWords';
import { languageChanged } from '../../systems/language/language';
import { readStringTable } from '../../text/stringTable';
import { setLanguage } from '../../text/textManager';

const longer = (text: string) =>
  text.replace(
    /[A-Za-z]{3,}/g,
    (word) => word + word.slice(0, Math.max(1, Math.round(word.length * 0.4))).toLowerCase(),
  );

const KANA = '設定を変更してくださいロードゲーム画面の明るさ保存された場所へ戻る地図武器';
const japanese = (text: string) =>
  text
    .replace(/[A-Za-z’']+/g, (word) => {
      const from = (word.length * 7 + word.charCodeAt(0)) % 20;
      return KANA.slice(from, from + Math.ceil(word.length * 0.55));
    })
    .replaceAll(' ', '');

/** Rewrites the text outside of placeholders in braces. */
function rewrite(template: string, words: (text: string) => string): string {
  return /, (plural|select), /.test(template) ? template : template.replace(/[^{}]+(?![^{]*\})/g, words);
}

/** `long`, `ja`, or anything else for plain English. */
export function speak(language: string): void {
  const words = { long: longer, ja: japanese }[language];
  const table = [...readStringTable(english), ...tableWords()].map(
    ([key, text]) => [key, words ? rewrite(text, words) : text] as const,
  );
  // Only English uses the English item names. Dutch stands for `long`, as it has the same plural rules.
  const code = { long: 'nl', ja: 'ja' }[language] ?? 'en';
  setLanguage(code, { table: new Map(table) });
  languageChanged.emit(language);
}
