/*
 * Checks the string tables against the English texts, the plural rules of their language and the
 * glossaries. The files are loaded as raw text, and each table becomes a case named by its
 * language. Form, keys and placeholders are checked in all tables, completeness and the choice of
 * words only in the translations. The helpers return lists of complaints that are compared with an
 * empty list, so a failing test shows every problem found at once.
 */
import { describe, expect, it } from 'vitest';
import glossary from '../../docs/texts.md?raw';
import { tableWords } from '../rules/tableWords';
import { argumentsOf, type Message, parseMessage } from './message';
import { readStringTable } from './stringTable';

const files = import.meta.glob<string>('../../data/strings/*.csv', {
  query: '?raw',
  import: 'default',
  eager: true,
});
/**
 * The pattern for the tables does not reach into this folder, so a glossary is never read as a
 * table.
 */
const glossaries = import.meta.glob<string>('../../data/strings/glossary/*.csv', {
  query: '?raw',
  import: 'default',
  eager: true,
});
const tables = Object.entries(files).map(([path, csv]) => ({
  language: path.match(/([^/]+)\.csv$/)![1]!,
  csv,
}));
/**
 * The keys and texts that all tables are measured by. Where both sources have a key, the later
 * one, from `tableWords`, wins.
 */
const english = new Map([
  ...readStringTable(tables.find(({ language }) => language === 'en')!.csv),
  ...tableWords(),
]);

/** The canonical form of a table, so that diffs show only changed rows. */
function writeStringTable(table: ReadonlyMap<string, string>): string {
  // Plain comparison sorts by code unit, as the tables are.
  const rows = [...table].sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0));
  return `Key,Value\n${rows.map(([key, value]) => `${key},"${value.replaceAll('"', '""')}"\n`).join('')}`;
}

/** Glossaries begin with comments. Quoted fields hold no line breaks. */
const termsIn = (csv: string) =>
  csv
    .split('\n')
    .filter((line) => line !== '' && !line.startsWith('#'))
    .slice(1)
    .map((line) => [...line.matchAll(/(?:^|,)(?:"((?:[^"]|"")*)"|([^",]*))/g)])
    .map((fields) => fields.map(([, quoted, plain = '']) => quoted?.replaceAll('""', '"') ?? plain))
    .map(([term = '', translation = '', note = '']) => ({ term, translation, note }));

/** At least three words, besides the arguments. */
const isSentence = (text: string) => (text.replace(/\{[^{}]*\}/g, '').match(/\p{L}{2,}/gu) ?? []).length > 2;

/** The word itself, where it depends on a person's sex. */
const wordIn = (text = '') => /^\{sex, select, .* other \{(.+)\}\}$/.exec(text)?.[1] ?? text;

/**
 * Rows that say nothing but a term of the glossary, in other words than the glossary. Its note may name other words,
 * for another meaning of the English one.
 */
function wrongTerms(language: string, table: ReadonlyMap<string, string>, csv: string): string[] {
  const lower = (text: string) => text.toLocaleLowerCase(language);
  // Keyed by the English term in lower case, since the lookup below starts from the English text
  // of a row.
  const terms = new Map(termsIn(csv).map((entry) => [entry.term.toLowerCase(), entry]));
  return [...table].flatMap(([key, value]) => {
    const entry = terms.get(wordIn(english.get(key)).toLowerCase());
    // A row passes if its text occurs anywhere in the translation or the note. Rows whose English
    // text is no term of the glossary are not judged.
    if (!entry || lower(`${entry.translation} ${entry.note}`).includes(lower(wordIn(value)))) return [];
    return `${key} is "${value}", in the glossary "${entry.translation}"`;
  });
}

/** What a whole translation must not have. */
function gaps(language: string, csv: string): string[] {
  const table = readStringTable(csv);
  // A short text may rightly be the same in both languages, so only sentences count as left in
  // English. Keys ending in `.name` are exempt at any length.
  const untranslated = [...table].filter(
    ([key, value]) => value === english.get(key) && isSentence(wordIn(value)) && !key.endsWith('.name'),
  );
  return [
    ...[...english.keys()].filter((key) => !table.has(key)).map((key) => `${key} is missing`),
    ...untranslated.map(([key]) => `${key} is in English`),
    ...wrongTerms(language, table, glossaries[`../../data/strings/glossary/${language}.csv`]!),
  ];
}

/** Errors of a table, one line each. */
function faults(language: string, csv: string): string[] {
  const table = readStringTable(csv);
  const found: string[] = [];
  // Reading keeps one row per key and writing sorts them, so a doubled or misplaced row makes the
  // rewritten table differ from the file. So does a missing line break at the end.
  if (writeStringTable(table) !== csv)
    found.push('rows are doubled, unsorted or not in the form it is written in');
  // `=0` and `=1` match the number itself, so they are allowed in every language.
  const categories = new Set([
    ...new Intl.PluralRules(language).resolvedOptions().pluralCategories,
    '=0',
    '=1',
  ]);
  for (const [key, value] of table) {
    const template = english.get(key);
    // The order matters: a message is parsed and compared only if its key is known, as the
    // comparison needs the English text. A key has at least two parts joined by dots and begins
    // with a small letter.
    if (!/^[a-z]\w*(\.\w+)+$/.test(key) || template === undefined) found.push(`${key} is no key of the game`);
    else if (value.trim() !== value || value === '') found.push(`${key} is empty or has blanks around it`);
    else found.push(...messageFaults(key, value, template, categories));
    // A line may not begin with these signs.
    if (language === 'fr' && / [:;?!»]|« /.test(value)) found.push(`${key} needs no-break spaces`);
  }
  return found;
}

/**
 * Compares a translation with the English text by what it takes, not by its wording. A malformed
 * one gives just the parser's error, as there is nothing to compare.
 */
function messageFaults(key: string, value: string, template: string, categories: Set<string>): string[] {
  let message: Message;
  try {
    message = parseMessage(value);
  } catch (error) {
    return [`${key}: ${(error as Error).message}`];
  }
  const found: string[] = [];
  // Sorted, because a translation may name its arguments in another order. The branches of a
  // select must be the same as in English; those of a plural are left out here, as languages
  // differ in them.
  const sorted = (source: Message) => JSON.stringify([...argumentsOf(source)].sort());
  const [own, asked] = [sorted(message), sorted(parseMessage(template))];
  if (own !== asked) found.push(`${key} takes ${own}, in English ${asked}`);
  // The top level is enough, since the parser refuses a choice inside a choice.
  for (const piece of message) {
    if (typeof piece === 'string' || piece.kind !== 'plural') continue;
    const strange = [...piece.branches.keys()].filter((branch) => !categories.has(branch));
    if (strange.length > 0) found.push(`${key} counts by ${strange}, which the language does not`);
  }
  return found;
}

describe('the string tables', () => {
  it.each(tables)('$language has no errors', ({ language, csv }) => {
    expect(faults(language, csv)).toEqual([]);
  });

  it.each(tables.filter(({ language }) => language !== 'en'))(
    '$language is whole, and names things as its glossary does',
    ({ language, csv }) => {
      expect(gaps(language, csv)).toEqual([]);
    },
  );

  it('finds each kind of error', () => {
    // The rows are sorted and in the written form, so that only the three intended errors are
    // found. German has the categories `one` and `other`, but no `few`.
    const csv =
      'Key,Value\nmenu.save.agoDays,"{n, plural, few {#} other {#}}"\nmenu.save.agoHours,"{m}"\nmenu.x,"a"\n';
    expect(faults('de', csv)).toEqual([
      'menu.save.agoDays counts by few, which the language does not',
      expect.stringContaining('menu.save.agoHours takes'),
      'menu.x is no key of the game',
    ]);
  });

  it('have a glossary in each language, with the same terms', () => {
    // A term without a translation is left out, so a gap in one glossary makes its list differ
    // from the others.
    const termsOf = (csv: string) =>
      termsIn(csv)
        .flatMap(({ term, translation }) => (translation ? term : []))
        .sort();
    const codes = Object.keys(glossaries).map((path) => path.match(/([^/]+)\.csv$/)![1]);
    // English has a table but no glossary file, so its code is added by hand.
    expect([...codes, 'en'].sort()).toEqual(tables.map(({ language }) => language).sort());
    const [first, ...others] = Object.values(glossaries).map(termsOf);
    // Lists that are all empty would be equal too, so a minimum length is asked for.
    expect(first!.length).toBeGreaterThan(150);
    for (const terms of others) expect(terms).toEqual(first);
  });

  it('names things in English as the glossary does', () => {
    // Takes the words in backquotes from the last column of the tables in the document: only the
    // closing bar may follow on the line.
    const old = [...glossary.matchAll(/`([^`\n]+)`(?=[^|\n]*\|$)/gm)].map(([, word]) => word!);
    expect(old).toContain('realm');
    // Finds whole words in any letter case, also with an "s" added: "Realms" is found by `realm`.
    const isOld = new RegExp(`\\b(?:${old.join('|')})s?\\b`, 'i');
    const withOldWords = [...english].filter(([, text]) => isOld.test(text.replaceAll('CVO Zuvuvu', '')));
    expect(withOldWords).toEqual([]);
  });

  it('keeps quotes, commas and line breaks of a value', () => {
    // The second value is two quotation marks. Doubled and enclosed they are written as six, which
    // the reader must not take for an early end.
    const table = new Map([
      ['lang.offer', 'Say "yes",\nor not'],
      ['lang.offer.yes', '""'],
    ]);
    expect(readStringTable(writeStringTable(table))).toEqual(table);
  });

  // In turn: a wrong separator in the header, a value without quotes, one that is never closed,
  // and text after the closing quote.
  it.each(['Key;Value\n', 'Key,Value\na,b\n', 'Key,Value\na,"b\n', 'Key,Value\na,"b"c\n'])(
    'refuses %j',
    (csv) => {
      expect(() => readStringTable(csv)).toThrow('[text]');
    },
  );
});
