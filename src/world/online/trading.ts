/** Trades with other players: one at a time, and the account service settles them. */

import { accountService } from '../../net/accountService';
import type { PeerRecord } from '../../net/peer';
import type { RareziSessionClient } from '../../net/rareziSessionClient';
import { type Settlement, TradeSession } from '../../net/tradeSession';
import type { Loose } from '../../rules/online/read';
import type { Deal, Goods } from '../../rules/online/trade';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import { showExchange } from '../../ui/online/exchangeWindow';
import { anyWindowOpen } from '../../ui/parts/windowStack';
import type { WorldRuntime } from '../worldRuntime';

/** Milliseconds that an offer stands. */
const OFFER_STANDS = 30_000;

interface Running {
  readonly id: string;
  readonly peer: PeerRecord;
  readonly session: TradeSession;
}

export class Trading {
  #running: Running | null = null;
  #asked: { readonly id: string; readonly peer: PeerRecord; readonly at: number } | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly client: RareziSessionClient,
    private readonly character: string,
    private readonly settle: (deal: Deal) => void,
  ) {
    this.#undo = [
      client.traded.on((from, data) => this.#hear(from, data)),
      client.peerLeft.on(({ id }) => {
        if (this.#running?.peer.id === id) this.#running.session.abandoned();
      }),
    ];
  }

  get busy(): boolean {
    return this.#running !== null;
  }

  offer(peer: PeerRecord): void {
    const id = crypto.randomUUID();
    if (!this.client.sendTrade(peer.id, { k: 'ask', id })) return;
    this.#asked = { id, peer, at: performance.now() };
    hudText(t('exchange.sent', { name: peer.name }));
  }

  /** Once a frame, also while the window is open. */
  update(): void {
    this.#running?.session.update();
    const asked = this.#asked;
    if (!asked || performance.now() - asked.at < OFFER_STANDS) return;
    this.#asked = null;
    hudText(t('exchange.lost', { name: asked.peer.name }));
  }

  #hear(from: string, data: Loose): void {
    const peer = this.client.peers.get(from);
    const id = typeof data['id'] === 'string' ? data['id'] : '';
    if (!peer || id === '') return;
    const { k } = data;
    if (k === 'ask') void this.#answer(peer, id);
    else if (k === 'accept' || k === 'refuse' || k === 'busy') {
      if (this.#asked?.id !== id || this.#asked.peer.id !== from) return;
      this.#asked = null;
      if (k === 'accept') this.#begin(peer, id);
      else hudText(t(k === 'busy' ? 'exchange.busy' : 'exchange.declined', { name: peer.name }));
    } else if (this.#running?.id === id && this.#running.peer.id === from) this.#running.session.hear(data);
  }

  async #answer(peer: PeerRecord, id: string): Promise<void> {
    const answer = (k: string) => this.client.sendTrade(peer.id, { k, id });
    if (this.busy || anyWindowOpen()) {
      answer('busy');
      return;
    }
    const asked = performance.now();
    const buttons = [t('exchange.begin'), t('exchange.later')];
    const yes = (await messageBox(t('exchange.asked', { name: peer.name }), { buttons })) === 0;
    // The other side has stopped waiting.
    if (performance.now() - asked > OFFER_STANDS) return;
    if (!yes || this.busy) answer('refuse');
    else if (answer('accept')) this.#begin(peer, id);
  }

  #begin(peer: PeerRecord, id: string): void {
    const facts = { trade: id, character: this.character, with: peer.id };
    const ask = async (request: string, goods: Loose): Promise<Settlement | null> => {
      const answer = await accountService.ask(request, { ...facts, ...goods });
      const state = answer.ok ? answer['state'] : null;
      return state === 'waiting' || state === 'committed' || state === 'cancelled' ? state : null;
    };
    const session = new TradeSession({
      send: (data) => this.client.sendTrade(peer.id, { ...data, id }),
      commit: (gives: Goods, gets: Goods) => ask('commitTrade', { gives, gets }),
      withdraw: () => ask('cancelTrade', {}),
      settled: (gives, gets) => this.settle({ id, gives, gets }),
    });
    this.#running = { id, peer, session };
    session.changed.on(() => {
      if (!session.over || this.#running?.session !== session) return;
      this.#running = null;
      hudText(t(session.phase === 'done' ? 'exchange.done' : 'exchange.ended', { name: peer.name }));
    });
    showExchange({ name: peer.name, trader: this.world.player, session });
  }

  end(): void {
    this.#running?.session.cancel('left');
    for (const undo of this.#undo) undo();
  }
}
