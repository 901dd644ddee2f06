/** What a line of the chat asks for: words to others, or a command. Reads and answers; whoever has the client acts. */

import {
  type ChatChannel,
  JOINED_CHANNELS,
  type JoinedChannel,
  parseDiceExpression,
  type Roll,
} from '../../rules/online/talk';

/** Events of the shared world that its keepers call and end. */
export const EVENT_KINDS = ['raid', 'breach', 'siege', 'market', 'tourney'] as const;
export type EventKind = (typeof EVENT_KINDS)[number];

export type EventCommand = { readonly kind: EventKind | '' } | { readonly error: string };

/** Null for a line that is not this command; an empty kind ends every event. */
export function parseEventCommand(line: string | null | undefined): EventCommand | null {
  const [, rest] = /^\/event(?:\s+(.*))?$/is.exec((line ?? '').trim()) ?? [null, null];
  if (rest === null) return null;
  const words = (rest ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 1 && words[0] === 'off') return { kind: '' };
  const [name, state = 'on'] = words;
  const kind = EVENT_KINDS.find((known) => known === name);
  if (words.length > 2 || !kind || (state !== 'on' && state !== 'off'))
    return { error: `Usage: /event <${EVENT_KINDS.join('|')}> [on|off], or /event off.` };
  return { kind: state === 'on' ? kind : '' };
}

export const LONGEST_MUTE = 10_080;

export type ChatWish =
  | {
      readonly do: 'say';
      readonly text: string;
      readonly channel: ChatChannel | null;
      readonly emote: boolean;
    }
  | { readonly do: 'roll'; readonly roll: Roll }
  | { readonly do: 'channel'; readonly id: JoinedChannel; readonly on: boolean }
  | { readonly do: 'mute'; readonly name: string; readonly minutes: number | null }
  | { readonly do: 'event'; readonly kind: string }
  | { readonly do: 'journey'; readonly argument: string }
  | { readonly do: 'invite'; readonly name: string }
  | { readonly do: 'point' }
  /** A tab for those who speak the player's language. */
  | { readonly do: 'language' }
  | { readonly do: 'help' }
  /** Something to tell the player: a text key with its arguments, or a ready text. */
  | { readonly do: 'tell'; readonly key: string; readonly args: Readonly<Record<string, string | number>> }
  | { readonly do: 'tellText'; readonly text: string };

const SHORT: Readonly<Record<string, ChatChannel>> = {
  trade: 'trade',
  tr: 'trade',
  lfg: 'lfg',
  world: 'world',
  region: 'region',
  party: 'party',
  guild: 'guild',
  lang: 'lang',
};

function readMute(command: string, rest: string): ChatWish {
  const usage: ChatWish = { do: 'tell', key: 'net.mod.usage', args: {} };
  if (command === 'unmute') return rest === '' ? usage : { do: 'mute', name: rest, minutes: null };
  const [, name = '', given] = /^(.*?)(?:\s+(-?\d+))?$/.exec(rest) ?? [];
  if (name === '') return usage;
  const minutes = given === undefined ? 10 : Number(given);
  if (minutes < 1 || minutes > LONGEST_MUTE)
    return { do: 'tell', key: 'net.mod.muteRange', args: { max: LONGEST_MUTE } };
  return { do: 'mute', name, minutes };
}

/** `channel` is the one of the open tab; null speaks to those around. Null for a line with nothing in it. */
export function readChatLine(line: string, channel: ChatChannel | null): ChatWish | null {
  const text = line.trim();
  if (text === '') return null;
  if (!text.startsWith('/')) return { do: 'say', text, channel, emote: false };
  const event = parseEventCommand(text);
  if (event)
    return 'error' in event ? { do: 'tellText', text: event.error } : { do: 'event', kind: event.kind };
  const [, word = '', rest = ''] = /^\/(\S*)\s*(.*)$/s.exec(text) ?? [];
  const command = word.toLowerCase();
  if (command === 'join' || command === 'leave') {
    const id = JOINED_CHANNELS.find((known) => known === rest.toLowerCase());
    return id
      ? { do: 'channel', id, on: command === 'join' }
      : { do: 'tell', key: 'net.chat.badJoin', args: { cmd: command } };
  }
  if (command === 'me' || command === 'rp')
    return rest === '' ? { do: 'help' } : { do: 'say', text: rest, channel, emote: true };
  if (command === 'roll') {
    const roll = parseDiceExpression(rest);
    return roll ? { do: 'roll', roll } : { do: 'help' };
  }
  if (command === 'mute' || command === 'unmute') return readMute(command, rest);
  if (command === 'point') return { do: 'point' };
  if (command === 'invite' && rest !== '') return { do: 'invite', name: rest };
  if (command === 'journey') return { do: 'journey', argument: rest.toLowerCase() };
  if (command === 'lang' && rest === '') return { do: 'language' };
  const spoken = Object.hasOwn(SHORT, command) ? SHORT[command] : undefined;
  return spoken && rest !== '' ? { do: 'say', text: rest, channel: spoken, emote: false } : { do: 'help' };
}

/** Where the marks of a search lie in a text: beginnings and ends, never overlapping. The query is in lower case. */
export function chatMatches(text: string, query: string): readonly (readonly [from: number, to: number])[] {
  if (query === '' || query.startsWith('#')) return [];
  // Some letters are longer in lower case: each place remembers which letter it came from.
  const places: number[] = [];
  let lower = '';
  for (let at = 0; at < text.length; ) {
    const letter = String.fromCodePoint(text.codePointAt(at)!);
    const small = letter.toLowerCase();
    for (let unit = 0; unit < small.length; unit++) places.push(at);
    lower += small;
    at += letter.length;
  }
  places.push(text.length);
  const found: [number, number][] = [];
  for (let at = lower.indexOf(query); at >= 0; at = lower.indexOf(query, at + query.length)) {
    const last = places[at + query.length - 1]!;
    found.push([places[at]!, last + String.fromCodePoint(text.codePointAt(last)!).length]);
  }
  return found;
}
