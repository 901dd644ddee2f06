/*
 * Feeds announceCommissions a stub service and a real Emitter. The lines must name Ann once for
 * her two asked rows, leave out Ben, and end with Cid from the live notice.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { UnknownRecord } from '../../core/loose';
import type { AccountService } from '../../net/account/accountService';
import { onHudText } from '../../ui/notify';
import { announceCommissions } from './commissions';

test('crafters are notified of open and new commissions that name them', async () => {
  const rows = [
    { asked: true, poster: 'Ann' },
    { asked: true, poster: 'Ann' },
    { asked: false, poster: 'Ben' },
  ];
  const lines: string[] = [];
  const stop = onHudText((line) => lines.push(line));
  const notice = new Emitter<[kind: string, args: UnknownRecord]>();
  const service = { ask: async () => ({ ok: true, rows }) } as unknown as AccountService;
  const end = announceCommissions({ notice }, service, 'eve');
  // The rows come through a promise, so its callback needs microtask turns to run before Cid's
  // notice is emitted.
  await Promise.resolve();
  await Promise.resolve();
  notice.emit('commission', { name: 'Cid' });
  end();
  stop();
  expect(lines).toEqual([expect.stringContaining('Ann'), expect.stringContaining('Cid')]);
});
