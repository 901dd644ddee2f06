/**
 * Trades between players. Each side hands in what it gives and gets; when both say the same, the goods have changed
 * hands, and both hear so as often as they ask. A trade ends once, whatever is lost on the way.
 */

import { isDeepStrictEqual } from 'node:util';
import { type Deal, readGoods } from '../../src/rules/online/trade';
import { type Call, type Handlers, played, Refusal, textOf } from './requests';
import type { Trade } from './state';

/** Goods change hands here, whatever becomes of the message that tells of it. */
export function deal({ state }: Call, character: string, { id, gives, gets }: Deal): void {
  state.characters.find((one) => one.id === character)?.deals.push({ id, gives, gets });
}

/** Milliseconds that one side waits for the other. */
const PATIENCE = 20_000;

function find(call: Call): { readonly trade: Trade; readonly character: string } {
  const { id: character } = played(call, call.body['character']);
  const id = textOf(call.body['trade']);
  const other = textOf(call.body['with']);
  if (!/^[\w-]{8,40}$/.test(id) || other === character) throw new Refusal('badEntry');
  const { state, now } = call;
  let trade = state.trades.find((one) => one.id === id);
  if (!trade) {
    if (!state.characters.some((one) => one.id === other)) throw new Refusal('noPlayer');
    trade = { id, at: now, pair: [character, other], sides: [], state: 'waiting' };
    state.trades.push(trade);
  }
  // Somebody else's trade says nothing to strangers.
  if (!trade.pair.includes(character) || !trade.pair.includes(other)) throw new Refusal('badEntry');
  if (trade.state === 'waiting' && now - trade.at > PATIENCE) trade.state = 'cancelled';
  return { trade, character };
}

export const TRADES: Handlers = {
  commitTrade(call) {
    const { trade, character } = find(call);
    if (trade.state !== 'waiting') return { state: trade.state };
    const gives = readGoods(call.body['gives']);
    const gets = readGoods(call.body['gets']);
    if (!gives || !gets) throw new Refusal('badEntry');
    trade.sides = [
      ...trade.sides.filter((side) => side.character !== character),
      { character, gives, gets },
    ] as Trade['sides'];
    const [one, other] = trade.sides;
    if (one && other) {
      const agree = isDeepStrictEqual(one.gives, other.gets) && isDeepStrictEqual(one.gets, other.gives);
      trade.state = agree ? 'committed' : 'cancelled';
      if (agree) for (const side of [one, other]) deal(call, side.character, { id: trade.id, ...side });
    }
    return { state: trade.state };
  },

  /** Withdraws, unless the goods have changed hands already. */
  cancelTrade(call) {
    const { trade } = find(call);
    if (trade.state === 'waiting') trade.state = 'cancelled';
    return { state: trade.state };
  },

  askTrade: (call) => ({ state: find(call).trade.state }),
};
