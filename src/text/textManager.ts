/** All texts that the player reads: looked up by key in the current language, with English as the fallback. */

import english from '../../data/strings/en.csv?raw';
import type { RandomSource } from '../core/random';
import { firstLetter } from './graphemes';
import {
  formatMessage,
  type Grammar,
  grammarOf,
  type Message,
  type MessageArgs,
  parseMessage,
} from './message';
import { readStringTable } from './stringTable';

export type { MessageArgs } from './message';

const ENGLISH = readStringTable(english);
const ENGLISH_GRAMMAR = grammarOf('en');
const NO_ARGS: MessageArgs = Object.freeze({});

/** Texts of a language other than English. */
export interface LanguageTexts {
  readonly table: ReadonlyMap<string, string>;
  /** Messages of the engine (keys without a dot), if a translation pack has them. */
  readonly engine?: ReadonlyMap<string, string>;
}

interface Language {
  readonly code: string;
  readonly grammar: Grammar;
  readonly texts: LanguageTexts;
}

let current: Language | undefined;
/** By their source; null if it is malformed. */
const parsed = new Map<string, Message | null>();
const warned = new Set<string>();

function warnOnce(what: string): void {
  if (warned.has(what)) return;
  warned.add(what);
  console.warn(`[text] ${what}`);
}

let lookedUp = (): void => {};

/** Sets the callback for text lookups. The UI uses it to redraw texts when the language changes. */
export function onTextLookup(callback: () => void): void {
  lookedUp = callback;
}

/** The text of `key` in the current language, or in English if it is not translated. */
export function t(key: string, args?: MessageArgs): string {
  lookedUp();
  const template = ENGLISH.get(key);
  if (template === undefined) warnOnce(`no text has the key ${key}`);
  return translate(key, template ?? '', args);
}

/** Whether the key exists: for keys that are built from external data. */
export function hasText(key: string): boolean {
  return ENGLISH.has(key);
}

const wordings = new Map<string, readonly string[]>();

/** The keys of all wordings of a text: `key` or `key.0`, then `key.1`, `key.2` and so on. */
export function wordingsOf(key: string): readonly string[] {
  let keys = wordings.get(key);
  if (!keys) {
    const found = [key, `${key}.0`].filter((first) => ENGLISH.has(first));
    while (found.length > 0 && ENGLISH.has(`${key}.${found.length}`)) found.push(`${key}.${found.length}`);
    keys = found;
    wordings.set(key, keys);
  }
  return keys;
}

/** As `t`, in one of the text's wordings. */
export function tAny(key: string, random: RandomSource, args?: MessageArgs): string {
  const keys = wordingsOf(key);
  return t(keys[Math.floor(random() * keys.length)] ?? key, args);
}

const grammar = (): Grammar => current?.grammar ?? ENGLISH_GRAMMAR;

/** Words in a row without "and", for labels and notes. Within a sentence give `t` the words themselves. */
export const listText = (words: readonly string[]): string => grammar().shortList(words);

/** Alphabetical order of the language, for sorting names. */
export const compareNames = (a: string, b: string): number => grammar().compare(a, b);

/** A number as the language writes it: "1,234.5". `digits` is the number of decimal places; without it, four at most. */
export const numberText = (value: number, digits?: 0 | 1 | 2): string => grammar().number(value, digits);

/** "50%". */
export const percentText = (fraction: number): string => grammar().percent(fraction);

/** As `t`, with the English text given by the caller. */
export function translate(key: string, template: string, args: MessageArgs = NO_ARGS): string {
  const own = current?.texts.table.get(key);
  const text = own === undefined ? null : fillParsed(key, own, args, grammar());
  // Also if a translation of the player's own is malformed.
  return text ?? fill(key, template, args, ENGLISH_GRAMMAR);
}

const fill = (key: string, source: string, args: MessageArgs, grammar: Grammar): string =>
  fillParsed(key, source, args, grammar) ?? source;

/** Null if the message is malformed. */
function fillParsed(key: string, source: string, args: MessageArgs, grammar: Grammar): string | null {
  let message = parsed.get(source);
  if (message === undefined) {
    message = parseSoftly(key, source);
    parsed.set(source, message);
  }
  if (!message) return null;
  if (message.length === 1 && typeof message[0] === 'string') return message[0];
  return formatMessage(message, args, grammar, (name) => warnOnce(`${key} misses its argument ${name}`));
}

function parseSoftly(key: string, source: string): Message | null {
  try {
    return parseMessage(source);
  } catch (error) {
    warnOnce(`${key}: ${(error as Error).message}`);
    return null;
  }
}

/** A message of the engine: that of a translation pack, filled with `values`, or the game's own text. */
export function engineText(key: string, own: string, ...values: readonly (string | number)[]): string {
  const packed = current?.texts.engine?.get(key);
  return packed === undefined ? own : fillPlaces(packed, ...values);
}

/** A region's name as the player reads it: that of a translation pack, or the stored one. */
export function regionNameText(index: number, storedName: () => string): string {
  lookedUp();
  return current?.texts.table.get(`region.${index}`) ?? storedName();
}

/** As `regionNameText`, for a town or dungeon. */
export function locationNameText(mapId: number, storedName: string): string {
  lookedUp();
  return current?.texts.table.get(`location.${mapId}`) ?? storedName;
}

/** Puts values into `{0}`, `{1}` or, in order, into `%s` and `%d`. */
export function fillPlaces(template: string, ...values: readonly (string | number)[]): string {
  let next = 0;
  // A function, because a `$` in a replacement string has a special meaning.
  return template.replace(/\{(\d)\}|%[sd]/g, (_, place: string | undefined) =>
    String(values[place === undefined ? next++ : Number(place)] ?? ''),
  );
}

export function currentLanguage(): string {
  return current?.code ?? 'en';
}

/** For words that also occur within sentences, such as "the palace", where they are a title or an entry. */
export function capitalised(words: string): string {
  const first = firstLetter(words);
  return first.toLocaleUpperCase(currentLanguage()) + words.slice(first.length);
}

/** Languages that write names of things with a capital letter anywhere. */
const CAPITAL_NAMES: readonly string[] = ['de', 'en'];

/** A thing's name as part of a longer one: "Éles vas hosszúkard". */
export function uncapitalised(name: string): string {
  const language = currentLanguage();
  if (CAPITAL_NAMES.includes(language)) return name;
  const first = firstLetter(name);
  return first.toLocaleLowerCase(language) + name.slice(first.length);
}

/** Runs `work` with English texts: for words within a text that has no translation. */
export function inEnglish<T>(work: () => T): T {
  const before = current;
  current = undefined;
  try {
    return work();
  } finally {
    current = before;
  }
}

/** Switches the language. Without texts it is English. */
export function setLanguage(code: string, texts?: LanguageTexts): void {
  current = texts && { code, grammar: grammarOf(code), texts };
}
