/** Short messages about recent events, which disappear after a while. */

import { onHudText } from '../notify';
import { anyWindowOpen } from '../parts/windowStack';

const MAX_LINES = 5;
/** Most milliseconds that count between two updates. While a place loads there is none, and nobody can read. */
const MAX_STEP_MS = 250;
/** Milliseconds for which a line stays: long enough to read it. */
const readingMs = (text: string) => 2600 + text.length * 45;

interface Line {
  readonly text: string;
  readonly element: HTMLElement;
  times: number;
  /** By `readableMs`. */
  endsAt: number;
}

export class HudLines {
  readonly element = document.createElement('div');
  private lines: Line[] = [];
  /** Milliseconds for which the lines could be read so far: windows cover them. */
  private readableMs = 0;
  private updatedAt: number;
  private readonly stop: () => void;

  constructor(private readonly now: () => number = () => performance.now()) {
    this.updatedAt = now();
    this.element.className = 'hud-lines';
    this.stop = onHudText((text) => this.add(text));
  }

  private add(text: string): void {
    const last = this.lines[this.lines.length - 1];
    if (last?.text === text) {
      last.times++;
      last.element.textContent = `${text} ×${last.times}`;
      last.endsAt = this.readableMs + readingMs(text);
      return;
    }
    const element = document.createElement('p');
    element.textContent = text;
    this.element.append(element);
    this.lines.push({ text, element, times: 1, endsAt: this.readableMs + readingMs(text) });
    if (this.lines.length > MAX_LINES) this.lines.shift()!.element.remove();
  }

  /** Call once a frame. */
  update(): void {
    const now = this.now();
    // The shared world goes on while another program covers the game.
    const isReadable = !anyWindowOpen() && !document.hidden;
    if (isReadable) this.readableMs += Math.min(now - this.updatedAt, MAX_STEP_MS);
    this.updatedAt = now;
    const first = this.lines[0];
    if (!first || this.readableMs < first.endsAt) return;
    this.lines.shift();
    first.element.classList.add('gone');
    setTimeout(() => first.element.remove(), 400);
  }

  end(): void {
    this.stop();
  }
}
