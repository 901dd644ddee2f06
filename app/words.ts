/**
 * The shell speaks English within. Where its words leave it for a page they are translated: a table of `data/shell` has
 * a language's sentences by the English ones, with `{names}` for what differs each time.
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

/** `wished` as the platform or the game names a language; English where the shell does not speak it. */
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

/** A day and its time, as the player's language writes them. */
export function spokenTime(time: Date): string {
  return time.toLocaleString(current, { dateStyle: 'medium', timeStyle: 'short' });
}

function shapeOf(english: string): RegExp {
  const plain = english.replace(/[.*+?^$()|[\]\\]/g, '\\$&');
  return new RegExp(`^${plain.replace(/\{(\w+)\}/g, '(?<$1>.+)')}$`);
}

/** The launcher's way to write a day: "29 Sep 2026". */
const DAY = /^\d{1,2} [A-Z][a-z]{2} \d{4}$/;
/** What marks a line of patch notes as a heading or a point. */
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

/** The same value with every sentence in it that the shell knows in the player's language. */
export function translated<T>(value: T): T {
  if (typeof value === 'string') return say(value) as T;
  if (Array.isArray(value)) return value.map(translated) as T;
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, translated(part)])) as T;
}
