import { expect, it } from 'vitest';
import { t } from '../../text/textManager';
import { CHAT_HELP, COMMANDS } from './chatCommands';

/** Commands that `/help` need not name: itself, aliases, and those for moderators. */
const UNNAMED = ['help', 'me', 'mute', 'unmute'];

it('/help names every command', () => {
  const help = CHAT_HELP.map((key) => t(key)).join(' ');
  const named = new Set([...help.matchAll(/\/(\w+)/g)].map(([, command]) => command));
  expect(
    Object.keys(COMMANDS).filter((command) => !named.has(command) && !UNNAMED.includes(command)),
  ).toEqual([]);
});
