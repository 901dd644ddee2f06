/** Trades with other players, one at a time. The account service carries them out. */

import { textOf } from '../../core/loose';
import type { AccountService, Answer } from '../../net/account/accountService';
import type { PeerRecord } from '../../net/relay/peer';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { TradeLine } from '../../net/relay/tradeLine';
import { type Settlement, TradeSession } from '../../net/relay/tradeSession';
import { receive } from '../../rules/items/pack';
import type { Body } from '../../rules/online/messages';
import { type Deal, type Goods, removeItems } from '../../rules/online/trade';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Offers } from '../../ui/online/offers';
import type { PeerRow } from '../../ui/online/peerCard';
import { showTrade } from '../../ui/online/tradeWindow';
import type { Work } from '../crafts/work';
import type { Pledge } from '../subjects/others';
import type { Uses } from '../uses';

/** Milliseconds until an offer expires, and that its answer may take. */
const [OFFER_MS, ANSWER_DELAY_MS] = [30_000, 1500];
/** Metres between two players: to begin a trade, and at most while they trade, as the relay has it. */
const [RANGE_M, MAX_RANGE_M] = [10, 20];
/** Milliseconds that the last words of a trade may need to arrive. */
const LINE_TTL_MS = 10_000;
/** Reasons that have a text of their own. */
const REASONS = ['timeout', 'left', 'far', 'gone', 'differs', 'silver'];
const NOTHING: Pledge = { items: [], gold: 0, silver: 0 };

/** For a player whose answer came too late, and who has opened the window. */
const TOO_LATE = { no: 1, taken: 0, step: { k: 'cancel', why: 'busy' } } as const;

type TradeAnswer = Body<'tradeAnswered'>['answer'];

const offerOf = ({ id }: PeerRecord): string => `trade ${id}`;

interface Running {
  readonly id: string;
  readonly peer: PeerRecord;
  readonly session: TradeSession;
}

interface Line {
  readonly peer: string;
  readonly line: TradeLine;
  /** When its trade has ended; null while it runs. */
  endedAt: number | null;
}

export class Trading {
  #running: Running | null = null;
  #asked: { readonly id: string; readonly peer: PeerRecord; readonly at: number } | null = null;
  /** By the trade's id. They outlive their trade until the other side knows how it ended. */
  readonly #lines = new Map<string, Line>();
  /** Goods that the player has agreed to give. Nothing else can be done with them until the trade has ended. */
  pledged: Pledge = NOTHING;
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
      client.on('tradeStep', (from, { trade, ...message }) => {
        const line = this.#lines.get(trade);
        if (line?.peer === from) line.line.receive(message);
      }),
      client.peerLeft.on(({ id }) => {
        if (this.#running?.peer.id === id) this.#running.session.abandoned('left');
      }),
    ];
  }

  get busy(): boolean {
    return this.#running !== null;
  }

  /** Whether this deal is the trade that still runs. It applies the deal itself, once the pledged goods are back. */
  isRunning(deal: string): boolean {
    return this.#running?.id === deal;
  }

  /** Menu entry for a trade with this player. */
  rows(peer: PeerRecord): readonly PeerRow[] {
    const isNear = peer.feet !== null && this.#distanceTo(peer) <= RANGE_M;
    // The last trade may still be settled after its window was closed.
    const why = this.busy ? t('online.trade.withdrawing') : isNear ? '' : t('duel.far');
    return [{ label: t('online.trade.ask'), why, act: () => this.offer(peer) }];
  }

  /** Zero if unknown. */
  #distanceTo({ feet }: PeerRecord): number {
    const { pos } = this.world.body;
    return feet ? Math.hypot(feet[0] - pos[0], feet[2] - pos[2]) : 0;
  }

  offer(peer: PeerRecord): void {
    // Their offer came while their card was open.
    if (this.offers.accept(offerOf(peer))) return;
    const id = crypto.randomUUID();
    if (!this.client.send('tradeAsked', { trade: id }, peer.id)) {
      // Their card may have been open for a while.
      hudText(t('online.trade.why.left', { name: peer.name }));
      return;
    }
    this.#asked = { id, peer, at: performance.now() };
    hudText(t('online.trade.sent', { name: peer.name }));
  }

  /** Call once a frame, also while the window is open. */
  update(): void {
    this.#updateLines();
    const running = this.#running;
    if (running) {
      const isFar = this.#distanceTo(running.peer) > MAX_RANGE_M;
      if (isFar) running.session.abandoned('far');
      else if (this.#lines.get(running.id)?.line.isCut) running.session.abandoned('timeout');
      running.session.update();
    }
    const asked = this.#asked;
    if (!asked || performance.now() - asked.at < OFFER_MS) return;
    this.#asked = null;
    hudText(t('online.trade.lost', { name: asked.peer.name }));
  }

  #updateLines(): void {
    for (const [id, { line, endedAt }] of this.#lines) {
      if (endedAt !== null && performance.now() - endedAt > LINE_TTL_MS) this.#lines.delete(id);
      else line.update();
    }
  }

  #answered(from: string, id: string, answer: TradeAnswer): void {
    const peer = this.client.peers.get(from);
    if (!peer || this.#asked?.id !== id || this.#asked.peer.id !== from) {
      // Too late: the offer has expired, or another trade has begun. The other side has opened its window.
      if (answer === 'accept' && this.#running?.id !== id)
        this.client.send('tradeStep', { trade: id, ...TOO_LATE }, from);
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
    // Both have asked each other: if both accepted as well, there would be two trades.
    if (this.#asked?.peer.id === from) {
      if (this.character < from && answer('accept')) this.#begin(peer, id);
      return;
    }
    this.offers.make({
      key: offerOf(peer),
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
      const why = answer.ok ? textOf(answer.why) : '';
      return state === 'waiting' || state === 'committed' || state === 'cancelled' ? { state, why } : null;
    };
    const line = new TradeLine(
      (message) => this.client.send('tradeStep', { trade: id, ...message }, peer.id),
      (step) => session.receive(step),
    );
    const open: Line = { peer: peer.id, line, endedAt: null };
    this.#lines.set(id, open);
    const session: TradeSession = new TradeSession({
      send: (step) => line.send(step),
      commit: async (gives: Goods, gets: Goods) =>
        stateIn(await this.service.ask('commitTrade', { ...facts, gives, gets })),
      withdraw: async () => stateIn(await this.service.ask('cancelTrade', facts)),
      settled: (gives, gets) => this.settle({ id, gives, gets }),
    });
    this.#running = { id, peer, session };
    session.changed.on(() => {
      if (this.#running?.session !== session) return;
      if (session.binds) this.#pledge(session.mine);
      else this.#release();
      if (!session.over) return;
      this.#running = null;
      open.endedAt = performance.now();
      hudText(endText(session, peer.name));
    });
    showTrade({ name: peer.name, trader: this.world.player, purse: this.work.record.goods, session });
  }

  /** Takes the goods out of the pack, so that they can be neither sold nor used meanwhile. */
  #pledge({ items, gold, silver }: Goods): void {
    if (this.pledged !== NOTHING) return;
    const { player } = this.world;
    this.pledged = { items: [...removeItems(player, items)], gold, silver };
    player.gold -= gold;
    this.work.record.goods.silver -= silver;
  }

  #release(): void {
    const { items, gold, silver } = this.pledged;
    const { player } = this.world;
    this.pledged = NOTHING;
    for (const item of items) receive(player, item);
    player.gold += gold;
    this.work.record.goods.silver += silver;
  }

  end(): void {
    this.#running?.session.cancel('left');
    this.#release();
    for (const undo of this.#undo) undo();
  }
}

function endText({ phase, reason }: TradeSession, name: string): string {
  if (phase === 'done') return t('online.trade.done', { name });
  const why = REASONS.includes(reason) && t(`online.trade.why.${reason}`, { name });
  return sentences(why, t('online.trade.ended', { name }));
}
