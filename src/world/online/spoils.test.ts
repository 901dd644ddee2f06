/*
 * Tests Spoils against a service that keeps claimed pieces in `held` until they are collected. The
 * player wins a cuirass that is too heavy and then a dagger, which must arrive while the cuirass
 * waits; once the load is gone, the cuirass follows. Each win opens a mocked window, whose claim
 * callback the test calls itself.
 */
import { expect, test, vi } from 'vitest';
import type { AccountService } from '../../net/account/accountService';
import type { PeerRecord } from '../../net/relay/peer';
import { canCarry } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { readItemRecord } from '../../rules/items/readItem';
import { alike } from '../../rules/items/stacks';
import { NO_GOODS, settleDeals } from '../../rules/online/trade';
import { testCharacter } from '../../rules/testCharacter';
import { Spoils } from './spoils';

/**
 * vi.mock is moved above the imports, so its factory needs an array that is hoisted as well.
 */
const windows = vi.hoisted((): ((item: ItemRecord) => void)[] => []);
vi.mock('../../ui/online/spoilsWindow', () => ({
  showSpoils: (_name: string, _gear: unknown, claim: (item: ItemRecord) => void) => windows.push(claim),
}));

test('a piece that is too heavy does not keep the winner from another one', async () => {
  const [plate, dagger] = ['Steel:Cuirass', 'Steel:Dagger'].map((name) => readItemRecord(makeByName(name))!);
  const player = testCharacter({ items: [] });
  // Loads the player just far enough that the cuirass no longer fits; one more dagger must still
  // fit for the test to hold.
  while (canCarry(player, [plate!], [])) player.items.push(makeByName('Steel:Dagger'));
  const load = player.items.length;
  const held: ItemRecord[] = [];
  const service = {
    ask: async (name: string, { item }: { readonly item?: ItemRecord }) => {
      if (name === 'claimPiece') held.push(item!);
      if (name !== 'collectPiece') return { ok: true, items: [], minutes: 10 };
      const at = held.findIndex((piece) => !item || alike(piece, item));
      const deal = { id: 'deal', gives: NO_GOODS, gets: { ...NO_GOODS, items: held.splice(at, 1) } };
      return at < 0 ? { ok: false, code: 'noEscrow' } : { ok: true, deal };
    },
  } as unknown as AccountService;
  const spoils = new Spoils({ player }, service, 'ann', (deal) => settleDeals(player, { silver: 0 }, [deal]));
  const answers = () => new Promise((done) => setTimeout(done));
  const pass = async () => {
    await answers();
    // Five seconds is the whole collect interval, so each pass can make an attempt: after the
    // first, 5 - 5 = 0 lets the next one through.
    spoils.update(5);
    await answers();
  };
  for (const piece of [plate, dagger]) {
    await spoils.won({ id: 'ben', name: 'Ben' } as PeerRecord);
    windows.shift()?.(piece!);
    await pass();
  }
  expect([player.items.length, held]).toEqual([load + 1, [plate]]);
  player.items = [];
  await pass();
  expect([player.items.map(({ name }) => name), held]).toEqual([['Steel Cuirass'], []]);
});
