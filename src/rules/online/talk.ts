/** Lines and dice: what may be said, and where. */

import { isRecord, plainText, wholeUpTo } from '../../core/loose';

/** A line without a channel is heard by those around. */
export const CHAT_CHANNELS = ['world', 'region', 'guild', 'party', 'lang', 'trade', 'lfg'] as const;
export type ChatChannel = (typeof CHAT_CHANNELS)[number];
export const isChannel = (name: unknown): name is ChatChannel =>
  CHAT_CHANNELS.some((channel) => channel === name);

/** Channels that one joins and leaves by command. */
export const JOINED_CHANNELS = ['trade', 'lfg'] as const satisfies readonly ChatChannel[];
export type JoinedChannel = (typeof JOINED_CHANNELS)[number];

export const LONGEST_LINE = 300;

/** The line as it is sent: one line, single blanks, no hidden signs; empty when nothing is left. */
export const normalizeChatText = (text: unknown): string =>
  plainText(typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '', LONGEST_LINE)
    .replace(/\s+/g, ' ')
    .trim();

/** So many dice of so many faces, and what is added to their sum. */
export interface Roll {
  readonly n: number;
  readonly m: number;
  readonly k: number;
}

const DEFAULT_ROLL: Roll = { n: 1, m: 100, k: 0 };
const [MOST_DICE, MOST_FACES, MOST_ADDED] = [20, 1000, 1000];

export function validateRoll(roll: unknown): roll is Roll {
  if (!isRecord(roll)) return false;
  const { n, m, k } = roll;
  return (
    (wholeUpTo(n, MOST_DICE) ?? 0) >= 1 &&
    (wholeUpTo(m, MOST_FACES) ?? 0) >= 2 &&
    Number.isSafeInteger(k) &&
    Math.abs(k as number) <= MOST_ADDED
  );
}

/** `2d6+3`, `d%`, `20`; nothing at all is a roll of a hundred. */
export function parseDiceExpression(text: unknown): Roll | null {
  const dice = String(text ?? '')
    .replace(/\s+/g, '')
    .toLowerCase();
  if (dice === '') return { ...DEFAULT_ROLL };
  let roll: Roll;
  if (/^\d{1,4}$/.test(dice)) roll = { n: 1, m: Number(dice), k: 0 };
  else {
    const found = /^(\d{0,2})d(\d{1,4}|%)([+-]\d{1,4})?$/.exec(dice);
    if (!found) return null;
    const [, count, faces, added = '0'] = found;
    roll = { n: count === '' ? 1 : Number(count), m: faces === '%' ? 100 : Number(faces), k: Number(added) };
  }
  return validateRoll(roll) ? roll : null;
}
