/**
 * What others ask of the player, as quiet lines over the world: one key agrees to the topmost, another refuses, and
 * whoever goes on playing has answered, too.
 */

import { input } from '../../systems/input/input';
import { hasKey, keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import './online.css';

export interface Offer {
  /** Who asks for what: asked again, it takes the place of the first. */
  readonly key: string;
  readonly text: string;
  /** Milliseconds that it stands. */
  readonly stands: number;
  /** Null for an offer that has lapsed. */
  answer(agrees: boolean | null): void;
}

interface Line {
  readonly offer: Offer;
  readonly element: HTMLElement;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** Whoever asks when so many wait has asked in vain. */
const MOST = 4;

export class Offers {
  readonly #root = document.createElement('div');
  #lines: Line[] = [];
  readonly #undo: (() => void)[];

  constructor(stage: HTMLElement) {
    ensureEnhancedStyle();
    this.#root.className = 'skin offers';
    this.#root.setAttribute('role', 'status');
    stage.append(this.#root);
    this.#undo = [
      input.onPressed('agree', () => this.#answer(true)),
      input.onPressed('refuse', () => this.#answer(false)),
    ];
  }

  make(offer: Offer): void {
    this.withdraw(offer.key);
    if (this.#lines.length >= MOST) {
      offer.answer(null);
      return;
    }
    const element = document.createElement('p');
    element.append(offer.text);
    for (const [action, word] of [
      ['agree', 'offer.yes'],
      ['refuse', 'offer.no'],
    ] as const) {
      // A pad has no button to refuse with: whoever plays on has refused.
      if (!hasKey(action)) continue;
      const key = document.createElement('kbd');
      key.textContent = keyOf(action);
      element.append(' ', key, ` ${t(word)}`);
    }
    const timer = setTimeout(() => {
      this.#take(offer.key);
      offer.answer(null);
    }, offer.stands);
    this.#lines.push({ offer, element, timer });
    this.#root.append(element);
  }

  /** Whoever asked has thought better of it. */
  withdraw(key: string): void {
    this.#take(key);
  }

  #take(key: string | undefined): Offer | null {
    const line = this.#lines.find(({ offer }) => offer.key === key);
    if (!line) return null;
    clearTimeout(line.timer);
    line.element.remove();
    this.#lines = this.#lines.filter((other) => other !== line);
    return line.offer;
  }

  #answer(agrees: boolean): void {
    this.#take(this.#lines[0]?.offer.key)?.answer(agrees);
  }

  end(): void {
    for (const undo of this.#undo) undo();
    for (const { offer } of [...this.#lines]) this.#take(offer.key);
    this.#root.remove();
  }
}
