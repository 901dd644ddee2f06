import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { newWork } from '../../rules/crafts/workRecord';
import type { MessageKind } from '../../rules/online/messages';
import { testCharacter } from '../../rules/testCharacter';
import type { Offer, Offers } from '../../ui/online/offers';
import type { TradeHost } from '../../ui/online/tradeWindow';
import { testWorld } from '../testWorld';
import { Trading } from './trading';

const windows = vi.hoisted((): TradeHost[] => []);
vi.mock('../../ui/online/tradeWindow', () => ({ showTrade: (host: TradeHost) => windows.push(host) }));

/** Players beside each other. Messages and offers reach them as in the game. */
function market(...names: readonly string[]) {
  const takers = new Map<string, (from: string, body: never) => void>();
  const players = names.map((name) => {
    const peers = new Map(
      names.map((id) => [id, { id, name: id, feet: [0, 0, 0] } as unknown as PeerRecord] as const),
    );
    const client = {
      peers,
      peerLeft: new Emitter<[PeerRecord]>(),
      on: (kind: MessageKind, take: (from: string, body: never) => void) => {
        takers.set(`${name} ${kind}`, take);
        return () => {};
      },
      send: (kind: MessageKind, body: unknown, to: string) => {
        queueMicrotask(() => takers.get(`${to} ${kind}`)?.(name, body as never));
        return true;
      },
    } as unknown as RareziSessionClient;
    const offers: Offer[] = [];
    const trading = new Trading(
      testWorld({ player: testCharacter(), body: { pos: [0, 0, 0] } }),
      { record: newWork() },
      client,
      { make: (offer: Offer) => offers.push(offer) } as unknown as Offers,
      name,
      () => {},
      { ask: async () => ({ ok: false, code: 'offline' }) } as never,
    );
    return {
      trading,
      ask: (id: string) => trading.offer(peers.get(id)!),
      agree: () => offers.shift()?.answer(true),
    };
  });
  return players as [(typeof players)[0], (typeof players)[0], (typeof players)[0]];
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('a player who takes an offer is not drawn into a second trade by a late answer to their own', async () => {
  const [ann, ben, cid] = market('ann', 'ben', 'cid');
  ann.ask('ben');
  cid.ask('ann');
  await settled();
  ann.agree();
  await settled();
  expect([ann.trading.busy, cid.trading.busy, windows.length]).toEqual([true, true, 2]);
  ben.agree();
  await settled();
  expect([ann.trading.busy, ben.trading.busy, cid.trading.busy]).toEqual([true, false, true]);
  expect(windows.filter(({ session }) => !session.over).map(({ name }) => name)).toEqual(['cid', 'ann']);
});
