/** Letters to other players: length limits, and the notices about them. */

import { numberOf, recordsOf, textOf } from '../../core/loose';
import { currentLanguage, t } from '../../text/textManager';

export const [MAX_SUBJECT_LENGTH, MAX_BODY_LENGTH, MAX_BODY_LINES] = [60, 2000, 40];

/** A report about a player, with the last lines that they have said, as far as there is room. `said` ends with the newest. */
export function reportOn(words: string, said: readonly string[]): string {
  const quotes: string[] = [];
  const report = () => [words, ...quotes].join('\n');
  for (const line of said.toReversed()) {
    quotes.unshift(`> ${line}`);
    if (report().length <= MAX_BODY_LENGTH && report().split('\n').length <= MAX_BODY_LINES) continue;
    quotes.shift();
    break;
  }
  return report();
}

export interface Letter {
  readonly id: string;
  /** Name of the writer. */
  readonly name: string;
  readonly subject: string;
  readonly body: string;
  /** Unix time in milliseconds. */
  readonly at: number;
  readonly read: boolean;
}

export const readLetters = (raw: unknown): readonly Letter[] =>
  recordsOf(raw).map((letter) => ({
    id: textOf(letter['id']),
    name: textOf(letter['name']),
    subject: textOf(letter['subject']),
    body: textOf(letter['body']),
    at: numberOf(letter['at']),
    read: letter['read'] === true,
  }));

/** What moderators read about one player. */
export interface Reported {
  readonly about: string;
  readonly name: string;
  readonly count: number;
  /** The newest reports. */
  readonly lines: readonly Pick<Letter, 'name' | 'body' | 'at'>[];
}

export const readReported = (raw: unknown): readonly Reported[] =>
  recordsOf(raw).map((entry) => ({
    about: textOf(entry['about']),
    name: textOf(entry['name']),
    count: numberOf(entry['count']),
    lines: readLetters(entry['lines']),
  }));

export type LettersEvent =
  | { readonly kind: 'new'; readonly letters?: readonly Pick<Letter, 'name' | 'subject'>[] }
  | { readonly kind: 'unread'; readonly count?: number };

export function lettersNotice(event: LettersEvent): string {
  if (event.kind !== 'new') return t('letters.unread', { n: event.count ?? 0 });
  const { letters = [] } = event;
  const [only] = letters;
  return only && letters.length === 1
    ? t('letters.one', { name: only.name, subject: only.subject })
    : t('letters.many', { n: letters.length });
}

const DAY = 24 * 3_600_000;

/** A time in its shortest form: `18:05`, `Friday 18:05`, `Friday 3 July 18:05`. */
export function formatEventTime(time: number, now = Date.now()): string {
  const [date, today] = [new Date(time), new Date(now)];
  const two = (number: number) => String(number).padStart(2, '0');
  const clock = `${two(date.getHours())}:${two(date.getMinutes())}`;
  if (date.toDateString() === today.toDateString()) return clock;
  const language = currentLanguage();
  // Languages inflect the month and order the parts differently, so one formatter writes the whole date.
  const day = new Intl.DateTimeFormat(language === 'en' ? 'en-GB' : language, {
    weekday: 'long',
    ...(time - now < 6 * DAY ? {} : { day: 'numeric', month: 'long' }),
  });
  return `${day.format(date)} ${clock}`;
}

/** A time in the past: from the sixth day on with its date, as a weekday alone would mislead. */
export const formatPastTime = (time: number, now = Date.now()): string =>
  formatEventTime(time, now - time < 6 * DAY ? now : time - 7 * DAY);
