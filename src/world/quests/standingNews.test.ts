/*
 * Checks the first line that a guild member reads after a quest, from a table of reputation
 * changes. No daily limit is passed, so each change counts in full.
 */
import { expect, it } from 'vitest';
import type { Entity } from '../../rules/entity';
import { GUILDS } from '../../rules/guilds/guilds';
import { standingLines } from './standingNews';

it.each([
  [{}, undefined],
  [{ FightersGuild: 5 }, 'Standing: Fighters Guild +5 (now 25)'],
  [{ FightersGuild: -3, MagesGuild: 1, Arkay: 2 }, 'Standing: Fighters Guild −3 (now 17), 2 other guilds'],
  [{ MagesGuild: 1 }, 'Standing moved with 1 guild you do not belong to.'],
])(
  'a member of the Fighters Guild whose reputation changes by %j reads %j',
  (moves: Record<string, number>, line) => {
    // Every guild starts at 20, so a change of -3 must read as 17.
    const before = GUILDS.map(() => 20);
    const factionReputation = Object.fromEntries(
      GUILDS.map(({ key, faction }) => [faction, 20 + (moves[key] ?? 0)]),
    );
    const guilds = [{ guild: 'FightersGuild', rank: 1, joinedAt: 0 }];
    // Without any change the list is empty, and its first element is undefined.
    expect(standingLines({ factionReputation, guilds } as unknown as Entity, before)[0]).toBe(line);
  },
);
