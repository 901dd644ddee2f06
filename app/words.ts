/**
 * The shell's texts are English in the code and are translated when they are sent to a page. `data/shell` has
 * a table for each language with the English sentences as keys, and `{names}` for variable parts.
 */

import { matchLanguage } from '../src/text/languages';

const tables = import.meta.glob<Readonly<Record<string, string>>>('../data/shell/*.json', {
  eager: true,
  import: 'default',
});
const byLanguage = new Map(
  Object.entries(tables).map(([file, table]) => [
    file.slice(file.lastIndexOf('/') + 1, -'.json'.length),
    table,
  ]),
);
const SHELL_LANGUAGES: readonly string[] = ['en', ...byLanguage.keys()];

interface Pattern {
  readonly shape: RegExp;
  readonly text: string;
}

let table = new Map<string, string>();
let patterns: readonly Pattern[] = [];

let current = 'en';

/** `wished` is a language code from the platform or the game. Unsupported languages fall back to English. */
export function speak(wished: string): void {
  current = matchLanguage(wished, SHELL_LANGUAGES) ?? 'en';
  const words = Object.entries(byLanguage.get(current) ?? {});
  table = new Map(words);
  patterns = words
    .filter(([english]) => english.includes('{'))
    .map(([english, text]) => ({ shape: shapeOf(english), text }));
}

export function currentLanguage(): string {
  return current;
}

/** A date and time in the player's language. */
export function spokenTime(time: Date): string {
  return time.toLocaleString(current, { dateStyle: 'medium', timeStyle: 'short' });
}

function shapeOf(english: string): RegExp {
  const plain = english.replace(/[.*+?^$()|[\]\\]/g, '\\$&');
  return new RegExp(`^${plain.replace(/\{(\w+)\}/g, '(?<$1>.+)')}$`);
}

/** The launcher's date format: "29 Sep 2026". */
const DAY = /^\d{1,2} [A-Z][a-z]{2} \d{4}$/;
/** The prefix of headings and list items in patch notes. */
const MARK = /^\s*(?:#+|[-*]) /;

function say(english: string): string {
  const known = table.get(english);
  if (known !== undefined || current === 'en') return known ?? english;
  if (english.includes('\n')) return english.split('\n').map(sayLine).join('\n');
  if (DAY.test(english))
    return new Date(`${english} UTC`).toLocaleDateString(current, { dateStyle: 'medium', timeZone: 'UTC' });
  for (const { shape, text } of patterns) {
    const found = shape.exec(english)?.groups;
    if (found) return text.replace(/\{(\w+)\}/g, (_, name: string) => say(found[name] ?? ''));
  }
  return english;
}

function sayLine(line: string): string {
  const mark = MARK.exec(line)?.[0] ?? '';
  return mark + say(line.slice(mark.length));
}

/** A copy of the value in which all known sentences are translated. */
export function translated<T>(value: T): T {
  if (typeof value === 'string') return say(value) as T;
  if (Array.isArray(value)) return value.map(translated) as T;
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, translated(part)])) as T;
}
