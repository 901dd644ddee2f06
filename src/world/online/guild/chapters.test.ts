/*
 * Checks two duties of Chapters against a fake service: reporting merit at intervals, and setting
 * guild ranks on arrival. The first test drives the report timer by hand and collects what the
 * service was told. The second feeds chairs into begin and reads back the player's rank and the
 * HUD lines.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { AccountService } from '../../../net/account/accountService';
import { changeReputation } from '../../../rules/guilds/factions';
import { GUILDS } from '../../../rules/guilds/guilds';
import { testCharacter } from '../../../rules/testCharacter';
import { onHudText } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import { Chapters } from './chapters';

test('Merit that could not be reported is sent again, once', async () => {
  const [{ key: guild, faction }] = GUILDS as [(typeof GUILDS)[number]];
  const player = testCharacter({ guilds: [{ guild, rank: 1 }] } as object);
  const playedFrame = new Emitter<[seconds: number]>();
  let isOffline = false;
  const told: unknown[] = [];
  // Reads isOffline at the moment of the call, so the loop below decides which report fails. The
  // request for chairs also comes here, but only merit is recorded.
  const ask = async (name: string, { guilds }: { guilds: readonly { merit: number }[] }) => {
    if (name === 'merit') told.push(isOffline ? 'lost' : guilds[0]?.merit);
    return { ok: !isOffline };
  };
  const chapters = new Chapters(
    testWorld({ player, playedFrame }),
    { ask } as unknown as AccountService,
    'ann',
  );
  // Must come before the reputation changes: begin stores the present reputation as the baseline,
  // and merit is what is added to it.
  await chapters.begin();
  changeReputation(player, faction, 3);
  // The loop assigns the outer variable. Round one fails and its 3 points become unreported again,
  // round two sends them, and round three finds no merit and asks nothing.
  for (isOffline of [true, false, false]) {
    playedFrame.emit(1000);
    // Lets the report continue past its request, so that a failed one has put its merit back
    // before the next frame.
    await Promise.resolve();
    await Promise.resolve();
  }
  expect(told).toEqual(['lost', 3]);
});

test.each([
  ['a chair that they won', 7, [{ guild: 'FightersGuild', rank: 9 }], 9],
  ['a chair that they lost', 8, [], 7],
  ['nothing if the rank stays', 7, [], 7],
])('on arrival, players are notified of %s', async (_, before, chairs, after) => {
  const player = testCharacter({ guilds: [{ guild: 'FightersGuild', rank: before }] } as object);
  const lines: string[] = [];
  const stop = onHudText((line) => lines.push(line));
  const service = { ask: async () => ({ ok: true, chairs }) } as unknown as AccountService;
  await new Chapters(testWorld({ player, playedFrame: new Emitter() }), service, 'ann').begin();
  stop();
  expect(player.guilds?.[0]?.rank).toBe(after);
  // A HUD line is expected only when the rank changed. From 8 without a chair the rank falls to 7,
  // which is news; from 7 it stays.
  expect(lines).toEqual(before === after ? [] : [expect.stringContaining('Fighters Guild')]);
});
