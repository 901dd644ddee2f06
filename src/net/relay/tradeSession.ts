/**
 * A trade with another player. Both put up goods and confirm the same ones; then the account service carries it out.
 * Goods only move after the service has said so, and it gives the same answer however often it is asked. So a lost
 * message can neither lose nor double anything.
 */

import { Emitter } from '../../core/emitter';
import type { Body } from '../../rules/online/messages';
import { type Goods, NO_GOODS } from '../../rules/online/trade';

export type TradePhase = 'open' | 'committing' | 'done' | 'cancelled';

/** State of the trade at the service, and why it was cancelled. */
export interface Settlement {
  readonly state: 'waiting' | 'committed' | 'cancelled';
  readonly why?: string;
}

/** A message between the two sides. */
export type TradeStep = NonNullable<Body<'tradeStep'>['step']>;

export interface TradeLink {
  /** Sends a message to the other side. Returns false if it was not sent. */
  send(step: TradeStep): boolean;
  /** Tells the service that this side agrees. */
  commit(gives: Goods, gets: Goods): Promise<Settlement | null>;
  /** Cancels the trade at the service, unless it was carried out. */
  withdraw(): Promise<Settlement | null>;
  /** The service has carried it out: exchange the goods now. */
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

/** Milliseconds that a message may wait for the connection, and between two requests to the service. */
const MESSAGE_TIMEOUT_MS = 6000;
const ASK_INTERVAL_MS = 1500;

export class TradeSession {
  phase: TradePhase = 'open';
  /** The player has confirmed the goods as they are now. */
  myConfirm = false;
  theirConfirm = false;
  mine: Goods = NO_GOODS;
  theirs: Goods = NO_GOODS;
  /** Why it ended: a reason from either side, or `timeout`. */
  reason = '';
  readonly changed = new Emitter();
  readonly #outbox: TradeMessage[] = [];
  #withdrawn: { readonly why: string; readonly at: number } | null = null;
  /** Rise with each change of the goods, so that a confirmation only counts for the goods that were shown. */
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

  /** Replaces the player's goods. Both sides must confirm again. */
  offer(goods: Goods): boolean {
    if (this.phase !== 'open' || this.#confirmIsOut()) return false;
    this.mine = goods;
    this.#myRound++;
    this.myConfirm = false;
    this.theirConfirm = false;
    // A confirmation that was not sent yet is for the old goods.
    this.#dropUnsent('confirm');
    this.#dropUnsent('goods');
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
      this.#withdraw(why);
      return { ok: true, pending: true };
    }
    this.#end(why);
    return { ok: true };
  }

  /** Whether the player's goods may change hands without another word from the player. */
  get binds(): boolean {
    return !this.over && (this.myConfirm || this.withdrawing);
  }

  /** Call when the other player has left or cannot be reached. */
  abandoned(why: string): void {
    if (this.phase !== 'open') return;
    if (this.#confirmIsOut()) this.#withdraw(why);
    else if (!this.#withdrawn) this.#end(why);
  }

  /** The other side must hear of it: it may still wait for a confirmation. */
  #withdraw(why: string): void {
    if (this.#withdrawn) return;
    this.#withdrawn = { why, at: this.now() };
    this.#enqueue({ k: 'cancel', why });
    this.#changed();
  }

  /** Call once a frame. */
  update(): void {
    this.#flush();
    if (this.phase === 'committing') void this.#ask(() => this.link.commit(this.mine, this.theirs));
    else if (this.phase === 'open' && this.#withdrawn) void this.#ask(() => this.link.withdraw());
  }

  receive(data: TradeStep): void {
    if (data.k === 'goods') {
      if (this.phase !== 'open') return;
      this.theirs = data.goods;
      this.#theirRound = data.round;
      this.theirConfirm = false;
      // Our confirmation was for the old goods: both sides ignore it.
      this.myConfirm = false;
      this.#dropUnsent('confirm');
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

  /** The other side may have acted on it, so only the service can end the trade. */
  #confirmIsOut(): boolean {
    return this.myConfirm && !this.#outbox.some(({ data }) => data.k === 'confirm');
  }

  async #ask(question: () => Promise<Settlement | null>): Promise<void> {
    if (this.#asking || this.now() - this.#askedAt < ASK_INTERVAL_MS) return;
    this.#asking = true;
    this.#askedAt = this.now();
    const answer = await question().catch(() => null);
    this.#asking = false;
    if (this.over) return;
    if (answer?.state === 'committed') {
      this.#finish('done', '');
      this.link.settled(this.mine, this.theirs);
    } else if (answer?.state === 'cancelled')
      this.#finish('cancelled', this.#withdrawn?.why ?? answer.why ?? 'cancelled');
  }

  #enqueue(data: TradeStep, fate?: TradeMessage['fate']): void {
    this.#outbox.push({ data, at: this.now(), sent: false, ...(fate ? { fate } : {}) });
  }

  #dropUnsent(kind: TradeStep['k']): void {
    for (let at = this.#outbox.length - 1; at >= 0; at--) {
      if (this.#outbox[at]?.data.k === kind) this.#outbox.splice(at, 1)[0]?.fate?.dropped?.();
    }
  }

  #flush(): void {
    const now = this.now();
    for (let message = this.#outbox[0]; message; message = this.#outbox[0]) {
      if (now - message.at > MESSAGE_TIMEOUT_MS) {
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
    // The other side may have our confirmation: the service ends the trade.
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

  /** Ends the trade, and tells the other side if possible. */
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
