import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import type { AccountService } from '../../../net/account/accountService';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { onHudText } from '../../../ui/notify';
import type { Offers } from '../../../ui/online/offers';
import { testWorld } from '../../testWorld';
import { OwnGuild } from './ownGuild';

const wolves = { id: 'w', name: 'Wolves', tag: 'WO' };

test.each([
  ['a request to join', { guild: { ...wolves, wishes: [{ id: 'b', name: 'Ben' }] } }, 'Ben'],
  ['an invitation', { invitations: [wolves] }, 'Wolves'],
] as [string, UnknownRecord, string][])('on arrival, players are notified of %s', async (_, news, name) => {
  const lines: string[] = [];
  const stop = onHudText((line) => lines.push(line));
  const own = new OwnGuild(
    testWorld({ boards: { pages: { answer: () => {} } } } as never),
    { notice: new Emitter() } as unknown as RareziSessionClient,
    { ask: async () => ({ ok: true, ...news }) } as unknown as AccountService,
    'ann',
    {} as Offers,
    () => {},
    async () => {},
  );
  await own.begin();
  stop();
  expect(lines).toEqual([expect.stringContaining(name)]);
});
