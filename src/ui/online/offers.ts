/**
 * Requests from other players as lines over the world. One key accepts the topmost, another refuses it. A
 * request that is ignored lapses.
 */

import { input } from '../../systems/input/input';
import { hasKey, keyOf } from '../../systems/input/keyOf';
import { t } from '../../text/textManager';
import { ensureEnhancedStyle } from '../skin/enhancedStyle';
import './online.css';

export interface Offer {
  /** Identifies the sender and the kind of request. A repeated request replaces the earlier one. */
  readonly key: string;
  readonly text: string;
  /** Milliseconds until it lapses. Without it, it stays until withdrawn. */
  readonly lapsesAfterMs?: number;
  /** The label of the refusing key, for requests that cannot be accepted. */
  readonly refuseLabel?: string;
  /** Null if the request lapsed. */
  answer(agrees: boolean | null): void;
}

interface Line {
  readonly offer: Offer;
  readonly element: HTMLElement;
  readonly words: HTMLElement;
  readonly timer: ReturnType<typeof setTimeout> | undefined;
}

/** Requests beyond this many lapse at once. */
const MAX_OFFERS = 4;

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
    if (this.#lines.length >= MAX_OFFERS) {
      offer.answer(null);
      return;
    }
    const element = document.createElement('p');
    const { text, lapsesAfterMs, refuseLabel } = offer;
    const words = document.createElement('span');
    words.textContent = text;
    element.append(words);
    for (const [action, word] of [
      ['agree', refuseLabel === undefined ? t('offer.yes') : null],
      ['refuse', refuseLabel ?? t('offer.no')],
    ] as const) {
      // A pad has no button to refuse: such requests lapse.
      if (word === null || !hasKey(action)) continue;
      const key = document.createElement('kbd');
      key.textContent = keyOf(action);
      element.append(' ', key, ` ${word}`);
    }
    const lapse = () => {
      this.#take(offer.key);
      offer.answer(null);
    };
    const timer = lapsesAfterMs === undefined ? undefined : setTimeout(lapse, lapsesAfterMs);
    this.#lines.push({ offer, element, words, timer });
    this.#root.append(element);
  }

  /** Changes the text of a request; it can still be answered. */
  setText(key: string, text: string): void {
    const line = this.#lines.find(({ offer }) => offer.key === key);
    if (line) line.words.textContent = text;
  }

  /** Removes a request that its sender has taken back. */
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

  /** Answers the topmost request that can be answered this way. */
  #answer(agrees: boolean): void {
    const line = this.#lines.find(({ offer }) => !agrees || offer.refuseLabel === undefined);
    if (line) this.#take(line.offer.key)?.answer(agrees);
  }

  end(): void {
    for (const undo of this.#undo) undo();
    for (const { offer } of [...this.#lines]) this.#take(offer.key);
    this.#root.remove();
  }
}
