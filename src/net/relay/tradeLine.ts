/**
 * Delivers the steps of a trade in order and once, although the relay may drop messages: it does so without an error if
 * two players are too far apart or too fast. Each side sends a step again until the other has confirmed it.
 */

import type { Body } from '../../rules/online/messages';
import type { TradeStep } from './tradeSession';

type Sent = Omit<Body<'tradeStep'>, 'trade'>;

interface Open {
  readonly no: number;
  readonly step: TradeStep;
  readonly since: number;
  at: number;
}

/** Milliseconds until an unconfirmed step is sent again, and until the other side counts as unreachable. */
const [RESEND_MS, UNREACHABLE_MS] = [1000, 6000];

export class TradeLine {
  #open: Open[] = [];
  #sent = 0;
  /** Number of the last step from the other side that was taken. */
  #taken = 0;

  constructor(
    private readonly transmit: (message: Sent) => boolean,
    private readonly take: (step: TradeStep) => void,
    private readonly now: () => number = () => performance.now(),
  ) {}

  /** The other side has confirmed nothing for long. */
  get isCut(): boolean {
    const [oldest] = this.#open;
    return oldest !== undefined && this.now() - oldest.since > UNREACHABLE_MS;
  }

  /** Returns false if it cannot be sent now. The last word is kept and sent later. */
  send(step: TradeStep): boolean {
    const no = this.#sent + 1;
    const isSent = this.transmit({ no, taken: this.#taken, step });
    if (!isSent && step.k !== 'cancel') return false;
    this.#sent = no;
    this.#open.push({ no, step, since: this.now(), at: this.now() });
    return true;
  }

  /** Call once a frame. */
  update(): void {
    const now = this.now();
    for (const open of this.#open) {
      if (now - open.at < RESEND_MS) return;
      open.at = now;
      this.transmit({ no: open.no, taken: this.#taken, step: open.step });
    }
  }

  receive({ no, taken, step }: Sent): void {
    this.#open = this.#open.filter((open) => open.no > taken);
    if (!step) return;
    const isNext = no === this.#taken + 1;
    if (isNext) this.#taken = no;
    // Also for a step that was taken before: its confirmation was lost.
    if (no <= this.#taken) this.transmit({ no: 0, taken: this.#taken, step: null });
    if (isNext) this.take(step);
  }
}
