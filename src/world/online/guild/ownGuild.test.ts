/*
 * Tests what OwnGuild does with news about guilds, with a fake service, session client and world.
 * One test lets begin read what happened while the player was away and checks the HUD lines. The
 * other sends notices and checks that an open guild window is told to reload.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import type { AccountService } from '../../../net/account/accountService';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { onHudText } from '../../../ui/notify';
import { showGuild } from '../../../ui/online/guild/guildWindow';
import type { Offers } from '../../../ui/online/offers';
import { testWorld } from '../../testWorld';
import { OwnGuild } from './ownGuild';

// Replaces the real window, so that the test can read the options that open passes to it.
vi.mock('../../../ui/online/guild/guildWindow', () => ({ showGuild: vi.fn() }));

const wolves = { id: 'w', name: 'Wolves', tag: 'WO' };

/**
 * The fake service gives the same answer to every request, with the given news merged into it.
 */
function ownGuild(news: UnknownRecord = {}) {
  const notice = new Emitter<[kind: string, args: UnknownRecord]>();
  const own = new OwnGuild(
    testWorld({ boards: { pages: { answer: () => {} } }, data: {}, player: {} } as never),
    { notice, ignored: new Set() } as unknown as RareziSessionClient,
    { ask: async () => ({ ok: true, ...news }) } as unknown as AccountService,
    'ann',
    { make: () => {} } as unknown as Offers,
    () => {},
    async () => {},
  );
  return { own, notice };
}

test.each([
  ['a request to join', { guild: { ...wolves, wishes: [{ id: 'b', name: 'Ben' }] } }, 'Ben'],
  ['an invitation', { invitations: [wolves] }, 'Wolves'],
] as [string, UnknownRecord, string][])('on arrival, players are notified of %s', async (_, news, name) => {
  const lines: string[] = [];
  const stop = onHudText((line) => lines.push(line));
  await ownGuild(news).own.begin();
  stop();
  expect(lines).toEqual([expect.stringContaining(name)]);
});

test.each(['guildAsked', 'guildInvites'])('an open guild window reloads after the notice %s', (kind) => {
  const { own, notice } = ownGuild();
  own.open();
  const reload = vi.fn();
  // Listens on the emitter that the window received. The event that open itself sends after
  // reporting deeds comes later, in a promise callback, so it is not counted by the check below.
  vi.mocked(showGuild).mock.lastCall?.[0].changed.on(reload);
  notice.emit(kind, { name: 'Ben' });
  expect(reload).toHaveBeenCalledOnce();
});
