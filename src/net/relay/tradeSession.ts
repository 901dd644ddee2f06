/**
 * One trade with one other player. Goods are put up, both sides confirm the same goods, and then the account service
 * settles it: nothing leaves or enters a pack before the service has said so, and it says the same however often it is
 * asked. So no message that is lost can cost or double anything.
 */

import { Emitter } from '../../core/emitter';
import type { Body } from '../../rules/online/messages';
import { type Goods, NO_GOODS } from '../../rules/online/trade';

export type TradePhase = 'open' | 'committing' | 'done' | 'cancelled';

/** What the service says of a trade. */
export type Settlement = 'waiting' | 'committed' | 'cancelled';

/** What the two sides tell each other. */
export type TradeStep = Body<'tradeStep'>['step'];

export interface TradeLink {
  /** Hands a message to the other side; anything but true counts as refused. */
  send(step: TradeStep): boolean;
  /** Hands in what changes hands. */
  commit(gives: Goods, gets: Goods): Promise<Settlement | null>;
  /** Withdraws, unless it is settled already. */
  withdraw(): Promise<Settlement | null>;
  /** The service has settled it: the goods leave and enter now. */
  settled(gives: Goods, gets: Goods): void;
}

export interface TradeMessage {
  readonly data: TradeStep;
  readonly at: number;
  sent: boolean;
  readonly fate?: { readonly sent?: () => void; readonly dropped?: () => void };
}

export interface CancelAnswer {
  readonly ok: boolean;
  readonly pending?: true;
  /** The text key of the refusal. */
  readonly why?: string;
}

/** Milliseconds that a message may wait for the link, and between two questions to the service. */
const EXPIRY = 6000;
const ASK_EVERY = 1500;

export class TradeSession {
  phase: TradePhase = 'open';
  /** The local player has confirmed the goods as they stand. */
  myConfirm = false;
  theirConfirm = false;
  mine: Goods = NO_GOODS;
  theirs: Goods = NO_GOODS;
  /** Why it ended: a reason of either side, or `timeout`. */
  reason = '';
  readonly changed = new Emitter();
  readonly #outbox: TradeMessage[] = [];
  #withdrawn: { readonly why: string; readonly at: number } | null = null;
  /** Rise with each change of the goods, so that nobody confirms what they have not seen. */
  #myRound = 0;
  #theirRound = 0;
  #asking = false;
  #askedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly link: TradeLink,
    private readonly now: () => number = () => performance.now(),
  ) {}

  get over(): boolean {
    return this.phase === 'done' || this.phase === 'cancelled';
  }

  get withdrawing(): boolean {
    return this.#withdrawn !== null;
  }

  /** Puts up other goods; both sides have to confirm anew. */
  offer(goods: Goods): boolean {
    if (this.phase !== 'open' || this.#confirmIsOut()) return false;
    this.mine = goods;
    this.#myRound++;
    this.myConfirm = false;
    this.theirConfirm = false;
    // A confirm that has not gone out yet is for other goods.
    this.#forget('confirm');
    this.#forget('goods');
    this.#enqueue({ k: 'goods', goods, round: this.#myRound });
    this.#changed();
    return true;
  }

  confirm(): void {
    if (this.phase !== 'open' || this.myConfirm || this.#withdrawn) return;
    this.myConfirm = true;
    this.#enqueue({ k: 'confirm', mine: this.#myRound, yours: this.#theirRound });
    this.#agree();
    this.#changed();
  }

  cancel(why = 'cancelled'): CancelAnswer {
    if (this.phase === 'committing') return { ok: false, why: 'online.trade.changing' };
    if (this.phase !== 'open') return { ok: false };
    if (this.#confirmIsOut()) {
      if (!this.#withdrawn) {
        this.#withdrawn = { why, at: this.now() };
        this.#enqueue({ k: 'cancel', why });
        this.#changed();
      }
      return { ok: true, pending: true };
    }
    this.#end(why);
    return { ok: true };
  }

  /** The other side has gone. */
  abandoned(): void {
    if (this.phase === 'open' && !this.#confirmIsOut()) this.#end('left');
    else if (this.phase === 'open') this.#withdrawn ??= { why: 'left', at: this.now() };
  }

  /** Call it once a frame. */
  update(): void {
    this.#flush();
    if (this.phase === 'committing') void this.#ask(() => this.link.commit(this.mine, this.theirs));
    else if (this.phase === 'open' && this.#withdrawn) void this.#ask(() => this.link.withdraw());
  }

  hear(data: TradeStep): void {
    if (data.k === 'goods') {
      if (this.phase !== 'open') return;
      this.theirs = data.goods;
      this.#theirRound = data.round;
      this.theirConfirm = false;
      // What went out was for other goods; the other side takes it for nothing, and so do we.
      this.myConfirm = false;
      this.#forget('confirm');
      this.#changed();
    } else if (data.k === 'confirm') {
      if (this.phase !== 'open' || data.mine !== this.#theirRound || data.yours !== this.#myRound) return;
      this.theirConfirm = true;
      this.#agree();
      this.#changed();
    } else if (this.phase === 'open') {
      if (this.#confirmIsOut()) this.#withdrawn ??= { why: data.why, at: this.now() };
      else this.#end(data.why, false);
    }
  }

  #agree(): void {
    if (this.myConfirm && this.theirConfirm && !this.#withdrawn) this.phase = 'committing';
  }

  /** The other side may have acted on it: only the service can say how the trade ends. */
  #confirmIsOut(): boolean {
    return this.myConfirm && !this.#outbox.some(({ data }) => data.k === 'confirm');
  }

  async #ask(question: () => Promise<Settlement | null>): Promise<void> {
    if (this.#asking || this.now() - this.#askedAt < ASK_EVERY) return;
    this.#asking = true;
    this.#askedAt = this.now();
    const answer = await question().catch(() => null);
    this.#asking = false;
    if (this.over) return;
    if (answer === 'committed') {
      this.#finish('done', '');
      this.link.settled(this.mine, this.theirs);
    } else if (answer === 'cancelled') this.#finish('cancelled', this.#withdrawn?.why ?? 'cancelled');
  }

  #enqueue(data: TradeStep, fate?: TradeMessage['fate']): void {
    this.#outbox.push({ data, at: this.now(), sent: false, ...(fate ? { fate } : {}) });
  }

  #forget(kind: TradeStep['k']): void {
    for (let at = this.#outbox.length - 1; at >= 0; at--) {
      if (this.#outbox[at]?.data.k === kind) this.#outbox.splice(at, 1)[0]?.fate?.dropped?.();
    }
  }

  #flush(): void {
    const now = this.now();
    for (let message = this.#outbox[0]; message; message = this.#outbox[0]) {
      if (now - message.at > EXPIRY) {
        this.#expire();
        return;
      }
      if (!this.#send(message.data)) return;
      this.#outbox.shift();
      message.sent = true;
      message.fate?.sent?.();
    }
  }

  #expire(): void {
    const confirmWasOut = this.#confirmIsOut();
    for (const message of this.#outbox.splice(0)) message.fate?.dropped?.();
    if (this.phase !== 'open') return;
    // The other side may hold our confirm: the service ends it then.
    if (confirmWasOut) this.#withdrawn ??= { why: 'timeout', at: this.now() };
    else this.#finish('cancelled', 'timeout');
  }

  #send(data: TradeStep): boolean {
    try {
      return this.link.send(data) === true;
    } catch {
      return false;
    }
  }

  /** Ends it at once, and tells the other side as far as it can be reached. */
  #end(why: string, tells = true): void {
    this.#outbox.length = 0;
    if (tells) this.#send({ k: 'cancel', why });
    this.#finish('cancelled', why);
  }

  #finish(phase: 'done' | 'cancelled', reason: string): void {
    this.phase = phase;
    this.reason = reason;
    this.#changed();
  }

  #changed(): void {
    this.changed.emit();
  }
}
