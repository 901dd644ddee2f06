/**
 * Two who have agreed on a bout come to the sand each in their own time: whoever stands there says so until the other
 * has said it, too. Called once a tick; nobody waits for ever.
 */

export interface BoutLink {
  readonly status: string;
  readonly room: string;
  send(kind: 'onSand', body: object, to: string): boolean;
}

interface Waiting {
  /** The other player. */
  readonly o: string;
  readonly link: BoutLink;
  readonly room: string;
  readonly at: number;
  sent: boolean;
}

export interface Bout extends Waiting {
  /** The other one has said that they are there. */
  heard: boolean;
  /** The fight has begun. */
  started: boolean;
}

/** Whoever shows the bout. */
export interface BoutPanel {
  relay(): { readonly o: string } | null;
  dismiss(): void;
}

/** Milliseconds that the other one is waited for, and after which one may try again. */
const [WAITS, PAUSE] = [20_000, 3000];

export class ArenaBoutRelay {
  bout: Bout | null = null;
  /** One who is answered once more although the bout is another one by now. */
  held: Waiting | null = null;
  /** No new bout before. */
  quietUntil = 0;

  constructor(private readonly panel: BoutPanel) {}

  begin(o: string, link: BoutLink, room: string, now: number): boolean {
    if (now < this.quietUntil) return false;
    this.held = this.bout;
    this.bout = { o, link, room, at: now, sent: false, heard: false, started: false };
    return true;
  }

  /** True when both stand there for the first time. */
  hear(from: string): boolean {
    const { bout } = this;
    if (!bout || bout.o !== from || bout.heard) return false;
    bout.heard = true;
    // They may have come after our word had gone out.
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
    if (bout && !bout.heard && now - bout.at > WAITS) {
      this.bout = null;
      this.quietUntil = now + PAUSE;
      if (shown === bout.o) this.panel.dismiss();
    }
    if (held && now - held.at > WAITS) this.held = null;
  }
}
