/** Parses chat lines into text or commands. Nothing here has an effect: the caller carries out the result. */

import {
  type ChatChannel,
  JOINED_CHANNELS,
  type JoinedChannel,
  MAX_MUTE_MINUTES,
  parseDiceExpression,
  type Roll,
} from '../../rules/online/talk';

/** Events that developers of the shared world can start. */
export const EVENT_KINDS = ['raid', 'breach'] as const;
export type EventKind = (typeof EVENT_KINDS)[number];

export type EventCommand = { readonly kind: EventKind | '' } | { readonly error: string };

/** Null for a line that is not this command. An empty `kind` ends the current event. */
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

export type ChatWish =
  | {
      readonly do: 'say';
      readonly text: string;
      readonly channel: ChatChannel | null;
      readonly emote: boolean;
    }
  | { readonly do: 'roll'; readonly roll: Roll }
  | { readonly do: 'channel'; readonly id: JoinedChannel; readonly on: boolean }
  /** Makes this the channel for the next lines. */
  | { readonly do: 'turnTo'; readonly channel: ChatChannel }
  | { readonly do: 'mute'; readonly name: string; readonly minutes: number | null }
  | { readonly do: 'event'; readonly kind: EventKind | '' }
  | { readonly do: 'journey'; readonly argument: string }
  /** Without a name: the player in front of the camera. */
  | { readonly do: 'invite' | 'ignore' | 'report'; readonly name: string }
  | { readonly do: 'unignore'; readonly name: string }
  | { readonly do: 'point' | 'help' }
  /** Shows the player a text: a key with arguments, or a ready text. */
  | { readonly do: 'tell'; readonly key: string; readonly args: Readonly<Record<string, string | number>> }
  | { readonly do: 'tellText'; readonly text: string };

type Args = Extract<ChatWish, { do: 'tell' }>['args'];
const tell = (key: string, args: Args = {}): ChatWish => ({ do: 'tell', key, args });

/** Parses the text after a command. `channel` is that of the open tab. */
type Command = (rest: string, command: string, channel: ChatChannel | null) => ChatWish;

const readMute: Command = (rest, command) => {
  if (command === 'unmute')
    return rest === '' ? tell('net.mod.usage') : { do: 'mute', name: rest, minutes: null };
  const [, name = '', given] = /^(.*?)(?:\s+(-?\d+))?$/.exec(rest) ?? [];
  if (name === '') return tell('net.mod.usage');
  const minutes = given === undefined ? 10 : Number(given);
  if (minutes < 1 || minutes > MAX_MUTE_MINUTES) return tell('net.mod.muteRange', { max: MAX_MUTE_MINUTES });
  return { do: 'mute', name, minutes };
};

const readChannel: Command = (rest, command) => {
  const id = JOINED_CHANNELS.find((known) => known === rest.toLowerCase());
  return id ? { do: 'channel', id, on: command === 'join' } : tell('net.chat.badJoin', { cmd: command });
};

const readDeed: Command = (text, _command, channel) =>
  text === '' ? tell('net.chat.rpHelp') : { do: 'say', text, channel, emote: true };

const speakOn =
  (channel: ChatChannel): Command =>
  (text) =>
    text === '' ? { do: 'turnTo', channel } : { do: 'say', text, channel, emote: false };

const about =
  (deed: 'invite' | 'ignore' | 'report'): Command =>
  (name) => ({ do: deed, name });

/** The help texts of the commands. */
export const CHAT_HELP = [
  'net.chat.joinHelp',
  'net.chat.tradeHelp',
  'net.chat.lfgHelp',
  'net.chat.rpHelp',
  'chat.help.reach',
  'chat.help.deeds',
  'chat.help.point',
  'chat.help.party',
  'chat.help.journey',
  'chat.help.peace',
  'chat.help.report',
] as const;

export const COMMANDS: Readonly<Record<string, Command>> = {
  help: () => ({ do: 'help' }),
  join: readChannel,
  leave: readChannel,
  me: readDeed,
  rp: readDeed,
  roll(rest) {
    const roll = parseDiceExpression(rest);
    return roll ? { do: 'roll', roll } : tell('chat.help.deeds');
  },
  point: () => ({ do: 'point' }),
  mute: readMute,
  unmute: readMute,
  invite: about('invite'),
  ignore: about('ignore'),
  unignore: (name) => (name === '' ? tell('chat.help.peace') : { do: 'unignore', name }),
  report: about('report'),
  journey: (rest) => ({ do: 'journey', argument: rest.toLowerCase() }),
  trade: speakOn('trade'),
  tr: speakOn('trade'),
  lfg: speakOn('lfg'),
  world: speakOn('world'),
  region: speakOn('region'),
  party: speakOn('party'),
  guild: speakOn('guild'),
  lang: speakOn('lang'),
};

/** `channel` is that of the open tab; null speaks to players nearby. Returns null for an empty line. */
export function readChatLine(line: string, channel: ChatChannel | null): ChatWish | null {
  const text = line.trim();
  if (text === '') return null;
  if (!text.startsWith('/')) return { do: 'say', text, channel, emote: false };
  const event = parseEventCommand(text);
  if (event)
    return 'error' in event ? { do: 'tellText', text: event.error } : { do: 'event', kind: event.kind };
  const [, word = '', rest = ''] = /^\/(\S*)\s*(.*)$/s.exec(text) ?? [];
  const command = word.toLowerCase();
  const read = Object.hasOwn(COMMANDS, command) ? COMMANDS[command] : undefined;
  return read ? read(rest, command, channel) : tell('chat.unknown', { command });
}

/** Positions of all matches, without overlaps. `query` must be in lower case. */
export function chatMatches(text: string, query: string): readonly (readonly [from: number, to: number])[] {
  if (query === '' || query.startsWith('#')) return [];
  // Some letters become longer in lower case: `places` has the original position of each unit.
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
