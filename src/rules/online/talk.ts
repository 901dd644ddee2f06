/** Rules for chat lines, channels and dice. */

import * as v from 'valibot';
import { plainText } from '../../core/loose';
import { whole } from '../../core/schema';

/** A line without a channel reaches players nearby. */
export const CHAT_CHANNELS = ['world', 'region', 'guild', 'party', 'lang', 'trade', 'lfg'] as const;
export type ChatChannel = (typeof CHAT_CHANNELS)[number];
export const isChannel = (name: unknown): name is ChatChannel =>
  CHAT_CHANNELS.some((channel) => channel === name);

/** Channels that players join and leave. */
export const JOINED_CHANNELS = ['trade', 'lfg'] as const satisfies readonly ChatChannel[];
export type JoinedChannel = (typeof JOINED_CHANNELS)[number];

export const MAX_LINE_LENGTH = 300;
/** In minutes. */
export const MAX_MUTE_MINUTES = 10_080;

/** A line as it is sent: no line breaks, single spaces, no hidden characters. It may be empty. */
export const normalizeChatText = (text: unknown): string =>
  plainText(typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '', MAX_LINE_LENGTH)
    .replace(/\s+/g, ' ')
    .trim();

/** `n` dice with `m` faces; `k` is added to the sum. */
export const ROLL = v.object({ n: whole(1, 20), m: whole(2, 1000), k: whole(-1000, 1000) });
export type Roll = Readonly<v.InferOutput<typeof ROLL>>;

const DEFAULT_ROLL: Roll = { n: 1, m: 100, k: 0 };

/** Parses `2d6+3`, `d%` or `20`. An empty text is one die with 100 faces. */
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
  return v.is(ROLL, roll) ? roll : null;
}
