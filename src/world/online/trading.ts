/** Trades with other players, one at a time. The account service carries them out. */

import type { AccountService, Answer } from '../../net/account/accountService';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { type Settlement, TradeSession } from '../../net/relay/tradeSession';
import type { Body } from '../../rules/online/messages';
import type { Deal, Goods } from '../../rules/online/trade';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Offers } from '../../ui/online/offers';
import type { PeerRow } from '../../ui/online/peerCard';
import { showTrade } from '../../ui/online/tradeWindow';
import type { Work } from '../crafts/work';
import type { Uses } from '../uses';

/** Milliseconds until an offer expires, and that its answer may take. */
const [OFFER_MS, ANSWER_DELAY_MS] = [30_000, 1500];
/** Metres between two players who trade. */
const RANGE_M = 10;

type TradeAnswer = Body<'tradeAnswered'>['answer'];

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
    private readonly world: Uses<'body' | 'player'>,
    private readonly work: Pick<Work, 'record'>,
    private readonly client: RareziSessionClient,
    private readonly offers: Offers,
    private readonly character: string,
    private readonly settle: (deal: Deal) => void,
    private readonly service: AccountService,
  ) {
    this.#undo = [
      client.on('tradeAsked', (from, { trade }) => this.#offered(from, trade)),
      client.on('tradeAnswered', (from, { trade, answer }) => this.#answered(from, trade, answer)),
      client.on('tradeStep', (from, { trade, step }) => {
        if (this.#running?.id === trade && this.#running.peer.id === from)
          this.#running.session.receive(step);
      }),
      client.peerLeft.on(({ id }) => {
        if (this.#running?.peer.id === id) this.#running.session.abandoned();
      }),
    ];
  }

  get busy(): boolean {
    return this.#running !== null;
  }

  /** Menu entry for a trade with this player. */
  rows(peer: PeerRecord): readonly PeerRow[] {
    const { pos } = this.world.body;
    const isNear = peer.feet !== null && Math.hypot(peer.feet[0] - pos[0], peer.feet[2] - pos[2]) <= RANGE_M;
    // The last trade may still be settled after its window was closed.
    const why = this.busy ? t('online.trade.withdrawing') : isNear ? '' : t('duel.far');
    return [{ label: t('online.trade.ask'), why, act: () => this.offer(peer) }];
  }

  offer(peer: PeerRecord): void {
    const id = crypto.randomUUID();
    if (!this.client.send('tradeAsked', { trade: id }, peer.id)) return;
    this.#asked = { id, peer, at: performance.now() };
    hudText(t('online.trade.sent', { name: peer.name }));
  }

  /** Call once a frame, also while the window is open. */
  update(): void {
    this.#running?.session.update();
    const asked = this.#asked;
    if (!asked || performance.now() - asked.at < OFFER_MS) return;
    this.#asked = null;
    hudText(t('online.trade.lost', { name: asked.peer.name }));
  }

  #answered(from: string, id: string, answer: TradeAnswer): void {
    const peer = this.client.peers.get(from);
    if (!peer || this.#asked?.id !== id || this.#asked.peer.id !== from) {
      // Too late: the offer has expired, or another trade has begun. The other side has opened its window.
      if (answer === 'accept' && this.#running?.id !== id)
        this.client.send('tradeStep', { trade: id, step: { k: 'cancel', why: 'busy' } }, from);
      return;
    }
    this.#asked = null;
    if (answer === 'accept') this.#begin(peer, id);
    else hudText(t(answer === 'busy' ? 'online.trade.busy' : 'online.trade.declined', { name: peer.name }));
  }

  #offered(from: string, id: string): void {
    const peer = this.client.peers.get(from);
    if (!peer) return;
    const answer = (what: TradeAnswer) =>
      this.client.send('tradeAnswered', { trade: id, answer: what }, peer.id);
    if (this.busy) {
      answer('busy');
      return;
    }
    this.offers.make({
      key: `trade ${peer.id}`,
      text: t('online.trade.asked', { name: peer.name }),
      lapsesAfterMs: OFFER_MS - ANSWER_DELAY_MS,
      answer: (agrees) => {
        if (!agrees || this.busy) answer(agrees ? 'busy' : 'refuse');
        else if (answer('accept')) this.#begin(peer, id);
      },
    });
  }

  #begin(peer: PeerRecord, id: string): void {
    // Taking an offer ends the player's own.
    this.#asked = null;
    const facts = { trade: id, character: this.character, with: peer.id };
    const stateIn = (answer: Answer<'commitTrade' | 'cancelTrade'>): Settlement | null => {
      const state = answer.ok ? answer.state : null;
      return state === 'waiting' || state === 'committed' || state === 'cancelled' ? state : null;
    };
    const session = new TradeSession({
      send: (step) => this.client.send('tradeStep', { trade: id, step }, peer.id),
      commit: async (gives: Goods, gets: Goods) =>
        stateIn(await this.service.ask('commitTrade', { ...facts, gives, gets })),
      withdraw: async () => stateIn(await this.service.ask('cancelTrade', facts)),
      settled: (gives, gets) => this.settle({ id, gives, gets }),
    });
    this.#running = { id, peer, session };
    session.changed.on(() => {
      if (!session.over || this.#running?.session !== session) return;
      this.#running = null;
      hudText(t(session.phase === 'done' ? 'online.trade.done' : 'online.trade.ended', { name: peer.name }));
    });
    showTrade({ name: peer.name, trader: this.world.player, purse: this.work.record.goods, session });
  }

  end(): void {
    this.#running?.session.cancel('left');
    for (const undo of this.#undo) undo();
  }
}
