/*
 * Runs messages through the parser and the formatter with the grammar of a real language. One
 * table gives the text expected for a language, message and arguments; a second list holds
 * malformed messages that must be refused.
 */
import { describe, expect, it } from 'vitest';
import { formatMessage, grammarOf, type MessageArgs, parseMessage } from './message';

/**
 * Polish takes `few` for 22 but `many` for 12. Only the `many` branch has an exclamation mark, so
 * a mix-up of the two shows in the text.
 */
const AGO = '{n, plural, one {# dzień temu} few {# dni temu} many {# dni temu!} other {# dnia temu}}';
const IMPORTED =
  'Imported {n, plural, one {# save} other {# saves}}{skipped, plural, =0 {} other {, # already here}}{failed, plural, =0 {} other {, # could not be written}}.';

/**
 * An exact branch wins over a category: 1 gives "tomorrow", not "never". A category without a
 * branch falls back to `other`, as for a million in French, which counts as `many`.
 */
const cases: [language: string, message: string, args: MessageArgs, text: string][] = [
  [
    'en',
    "{label}: a ''{kind}'' frame, 100% of #1's",
    { label: 'net', kind: 'x' },
    "net: a 'x' frame, 100% of #1's",
  ],
  ['en', 'At most {max, number}; {max}', { max: 12000 }, 'At most 12,000; 12000'],
  ['en', IMPORTED, { n: 3, skipped: 2, failed: 0 }, 'Imported 3 saves, 2 already here.'],
  ['en', '{n, plural, =1 {tomorrow} one {never} other {in # days}}', { n: 1 }, 'tomorrow'],
  ['en', '{n, plural, other {# keys}}', { n: 1 }, '1 keys'],
  ['en', '{n, plural, =0 {no foe} one {{names}!} other {#: {names}}}', { n: 1, names: '$& {x}' }, '$& {x}!'],
  ['en', '{who, select, smith {from the smith} other {here}}', { who: 'baker' }, 'here'],
  ['en', 'Bring {name} online', {}, 'Bring  online'],
  ['pl', AGO, { n: 1 }, '1 dzień temu'],
  ['pl', AGO, { n: 22 }, '22 dni temu'],
  ['pl', AGO, { n: 12 }, '12 dni temu!'],
  ['fr', '{n, plural, =0 {aucune} one {#} other {# actions}}', { n: 0 }, 'aucune'],
  ['fr', '{n, plural, one {# action} other {# actions}}', { n: 1000000 }, '1 000 000 actions'],
  ['ja', '{n, plural, =0 {なし} other {#個}}', { n: 0 }, 'なし'],
  ['en', '{place}! You see {place}.', { place: 'The Moor' }, 'The Moor! You see the Moor.'],
  ['de', 'Du siehst {place}.', { place: 'The Moor' }, 'Du siehst The Moor.'],
  ['en', 'With {names}', { names: ['Anna', 'Bert', 'Clara'] }, 'With Anna, Bert, and Clara'],
  ['de', 'Mit {names}', { names: ['Anna', 'Bert', 'Clara'] }, 'Mit Anna, Bert und Clara'],
];

describe('a message', () => {
  it.each(cases)('in %s: %s', (language, message, args, text) => {
    const written = formatMessage(parseMessage(message), args, grammarOf(language), () => {});
    // French separates thousands with a narrow no-break space, which the table writes as a plain
    // one.
    expect(written.replaceAll('\u202f', ' ')).toBe(text);
  });

  it.each([
    'a { b',
    'a } b',
    '{n, plural, one {#}}',
    '{n, plural, one {#} other {#}',
    '{n, plural, other {{m, plural, other {#}}}}',
    '{0, date}',
  ])('is refused if malformed: %s', (message) => {
    // The pattern is the ending that the parser gives its errors, so an unrelated exception does
    // not pass.
    expect(() => parseMessage(message)).toThrow(/ at \d+ of/);
  });
});
