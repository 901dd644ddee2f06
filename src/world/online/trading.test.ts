/*
 * Lets Trading objects trade with each other in memory. Messages pass between them through a fake
 * client, offers wait in a plain array, and the account service replies with whatever `answer`
 * holds. The trade window is mocked: a trade that begins puts its host into `windows`, where the
 * tests reach its session. Tests wait with `settled()` for messages to arrive, and call `update()`
 * themselves where the game would do so once a frame.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { newWork } from '../../rules/crafts/workRecord';
import { makeByName } from '../../rules/items/makeItem';
import { readItemRecord } from '../../rules/items/readItem';
import type { MessageKind } from '../../rules/online/messages';
import { testCharacter } from '../../rules/testCharacter';
import { onHudText } from '../../ui/notify';
import type { Offer, Offers } from '../../ui/online/offers';
import type { TradeHost } from '../../ui/online/tradeWindow';
import { testWorld } from '../testWorld';
import { Trading } from './trading';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory uses this array.
 */
const windows = vi.hoisted((): TradeHost[] => []);
vi.mock('../../ui/online/tradeWindow', () => ({ showTrade: (host: TradeHost) => windows.push(host) }));

/** What the service says. */
const answer: { value: object } = { value: {} };
/** Ids of the trades that were offered. */
const trades: string[] = [];
beforeEach(() => {
  // Emptied in place, since the mock keeps hold of this same array.
  windows.length = 0;
  trades.length = 0;
  // `stateIn` in Trading makes null of this, so no trade is settled until a test sets another
  // answer.
  answer.value = { ok: false, code: 'offline' };
});

/** Players beside each other. Messages and offers reach them as in the game. */
function market(...names: readonly string[]) {
  // Handlers of all players in one market, by receiver and kind, such as 'ben tradeAsked'.
  const takers = new Map<string, (from: string, body: never) => void>();
  const players = names.map((name) => {
    // A map for each player, so that a peer can vanish for one of them alone. All stand at the
    // origin, never too far apart to trade.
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
      send: (kind: MessageKind, body: { readonly trade: string }, to: string) => {
        if (!peers.has(to)) return false;
        if (kind === 'tradeAsked') trades.push(body.trade);
        // Delivered after `send` has returned, because `offer` sets `#asked` only then. An
        // immediate 'busy' would find no question of that id and be dropped.
        queueMicrotask(() => takers.get(`${to} ${kind}`)?.(name, body as never));
        return true;
      },
    } as unknown as RareziSessionClient;
    const offers: Offer[] = [];
    const player = testCharacter({ gold: 50, items: [makeByName('Dagger')] });
    /** Whether the trade still ran when its deal was applied. */
    const settledWhileRunning: boolean[] = [];
    const trading: Trading = new Trading(
      testWorld({ player, body: { pos: [0, 0, 0] } }),
      { record: newWork() },
      client,
      {
        make: (offer: Offer) => offers.push(offer),
        // True makes `Trading.offer` stop there: asking somebody whose own offer is waiting
        // accepts that offer.
        accept: (key: string) => {
          const at = offers.findIndex((offer) => offer.key === key);
          const [offer] = at < 0 ? [] : offers.splice(at, 1);
          offer?.answer(true);
          return offer !== undefined;
        },
      } as unknown as Offers,
      name,
      ({ id }) => settledWhileRunning.push(trading.isRunning(id)),
      { ask: async () => answer.value } as never,
    );
    return {
      trading,
      player,
      peers,
      settledWhileRunning,
      ask: (id: string) => trading.offer(peers.get(id)!),
      agree: () => offers.shift()?.answer(true),
    };
  });
  return players as [(typeof players)[0], (typeof players)[0], (typeof players)[0]];
}

/**
 * A timer runs after all queued microtasks, so messages and the replies they cause have arrived by
 * then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('a player who takes an offer is not drawn into a second trade by a late answer to their own', async () => {
  const [ann, ben, cid] = market('ann', 'ben', 'cid');
  ann.ask('ben');
  cid.ask('ann');
  await settled();
  ann.agree();
  await settled();
  expect([ann.trading.busy, cid.trading.busy, windows.length]).toEqual([true, true, 2]);
  // Ann's question was cleared when she took Cid's offer. Ben's acceptance opens a third window,
  // but Ann replies with a cancel step, which ends his session.
  ben.agree();
  await settled();
  expect([ann.trading.busy, ben.trading.busy, cid.trading.busy]).toEqual([true, false, true]);
  expect(windows.filter(({ session }) => !session.over).map(({ name }) => name)).toEqual(['cid', 'ann']);
});

// At the same moment, both have asked before either message arrives. Only the lower name accepts,
// so Ann takes Ben's trade and Ben ignores hers. Later, Ben's `offer` finds Ann's waiting and
// accepts it.
test.each([
  ['at the same moment', false],
  ['one after the other', true],
])('two players who ask each other %s trade at once', async (_, isLater) => {
  const [ann, ben] = market('ann', 'ben');
  ann.ask('ben');
  if (isLater) await settled();
  ben.ask('ann');
  await settled();
  expect(windows.map(({ name, session }) => [name, session.over]).sort()).toEqual([
    ['ann', false],
    ['ben', false],
  ]);
  const [one, other] = windows.map(({ session }) => session);
  one!.offer({ items: [], gold: 5, silver: 0 });
  for (const { trading } of [ann, ben]) trading.update();
  await settled();
  expect(other!.theirs.gold).toBe(5);
});

test('what a player has agreed to give is out of reach until the trade is settled, and comes back if it fails', async () => {
  const [ann, ben] = market('ann', 'ben');
  const heard: string[] = [];
  const stop = onHudText((line) => heard.push(line));
  ann.ask('ben');
  await settled();
  ben.agree();
  await settled();
  // Windows carry the partner's name, so this one is Ann's.
  const session = windows.find(({ name }) => name === 'ben')!.session;
  const owned = () => [ann.player.gold, ann.player.items.length];
  session.offer({ items: [readItemRecord(ann.player.items[0])!], gold: 20, silver: 0 });
  expect(owned()).toEqual([50, 1]);
  session.confirm();
  // Confirming moves the goods from the pack to `pledged`: 50 gold becomes 30 with 20 pledged, and
  // the dagger goes too.
  expect([owned(), ann.trading.pledged.gold, ann.trading.pledged.items.length]).toEqual([[30, 0], 20, 1]);
  ann.trading.update();
  session.cancel();
  // Cancelling returns nothing yet, as the service has not said how the trade ended.
  expect(owned()).toEqual([30, 0]);
  answer.value = { ok: true, state: 'cancelled', why: 'gone' };
  await vi.waitFor(() => {
    ann.trading.update();
    expect(ann.trading.busy).toBe(false);
  });
  expect(owned()).toEqual([50, 1]);
  expect(heard.at(-1)).toContain('ben');
  stop();
});

test('a deal that is fetched before the trade knows of it waits until the pledged goods are back', async () => {
  const [ann, ben] = market('ann', 'ben');
  ann.ask('ben');
  await settled();
  ben.agree();
  await settled();
  for (const { session } of windows) session.confirm();
  const [trade] = trades;
  expect(ann.trading.isRunning(trade!)).toBe(true);
  answer.value = { ok: true, state: 'committed', why: '' };
  await vi.waitFor(() => {
    for (const { trading } of [ann, ben]) trading.update();
    // One entry means that the deal was applied once, and false that the trade had ended by then.
    expect(ann.settledWhileRunning).toEqual([false]);
  });
});

test('a player reads that the one to whom they offer a trade has left', () => {
  const [{ trading, peers }] = market('ann', 'ben');
  const heard: string[] = [];
  const stop = onHudText((line) => heard.push(line));
  const ben = peers.get('ben')!;
  // Like a player who leaves while their card is open: `send` returns false, and `offer` writes
  // its line before it returns.
  peers.delete('ben');
  trading.offer(ben);
  stop();
  expect(heard).toEqual([expect.stringContaining('ben')]);
});
