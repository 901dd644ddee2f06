/**
 * Brings two players together for an arena bout. Each tells the other when they are on the sand; the bout begins when
 * both have. Gives up after a timeout. Call `tick` regularly.
 */

export interface BoutLink {
  readonly status: string;
  readonly room: string;
  send(kind: 'onSand', body: object, to: string): boolean;
}

interface Waiting {
  /** Id of the other player. */
  readonly o: string;
  readonly link: BoutLink;
  readonly room: string;
  readonly at: number;
  sent: boolean;
}

export interface Bout extends Waiting {
  /** The other player has reported that they are there. */
  heard: boolean;
  /** The fight has begun. */
  started: boolean;
}

/** The window that shows the bout. */
export interface BoutPanel {
  relay(): { readonly o: string } | null;
  dismiss(): void;
}

/** Milliseconds to wait for the other player, and until the next attempt after a timeout. */
const [WAIT_MS, RETRY_PAUSE_MS] = [20_000, 3000];

export class ArenaBoutRelay {
  bout: Bout | null = null;
  /** The bout before this one: its other player still gets an answer. */
  held: Waiting | null = null;
  /** No new bout before this time. */
  quietUntil = 0;

  constructor(private readonly panel: BoutPanel) {}

  begin(o: string, link: BoutLink, room: string, now: number): boolean {
    if (now < this.quietUntil) return false;
    this.held = this.bout;
    this.bout = { o, link, room, at: now, sent: false, heard: false, started: false };
    return true;
  }

  /** Returns true if the other player has just reported for the first time. */
  receive(from: string): boolean {
    const { bout } = this;
    if (!bout || bout.o !== from || bout.heard) return false;
    bout.heard = true;
    // Send our report again: they may have come after the first one.
    bout.sent = false;
    return true;
  }

  tick(now: number): void {
    const shown = this.panel.relay()?.o;
    if (this.bout) {
      if (shown === this.bout.o) this.bout.started = true;
      else if (this.bout.started) this.bout = null;
    }
    for (const one of [this.bout, this.held]) {
      if (!one) continue;
      const { link, room } = one;
      if (link.status !== 'open' || link.room !== room) one.sent = false;
      else if (!one.sent) one.sent = link.send('onSand', {}, one.o);
    }
    const { bout, held } = this;
    if (bout && !bout.heard && now - bout.at > WAIT_MS) {
      this.bout = null;
      this.quietUntil = now + RETRY_PAUSE_MS;
      if (shown === bout.o) this.panel.dismiss();
    }
    if (held && now - held.at > WAIT_MS) this.held = null;
  }
}
