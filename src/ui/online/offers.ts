/**
 * Requests from other players as lines over the world. One key accepts the topmost, another refuses it. A
 * request that is ignored lapses.
 */

import type { Action } from '../../systems/input/actions';
import { OfferedButtons } from '../../systems/input/handButtons';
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
  /** Null if the request lapsed. */
  answer(agrees: boolean | null): void;
}

/** A line that informs. It is no request, so the keys that answer requests do not reach it. */
export interface StatusLine {
  readonly key: string;
  readonly text: string;
  /** The only way to end it: a key that must be held for `HOLD_MS`. */
  readonly holds?: { readonly action: Action; readonly label: string; act(): void };
}

interface Line {
  readonly offer: Offer;
  readonly element: HTMLElement;
  stop(): void;
}

interface Status {
  readonly element: HTMLElement;
  readonly words: HTMLElement;
  stop(): void;
}

/** Requests beyond this many lapse at once. */
const MAX_OFFERS = 4;
/** Milliseconds for which a key must be held, and between two checks that it is. */
const [HOLD_MS, HOLD_CHECK_MS] = [1500, 50];

/** Adds the keys of the player's device, without actions that it has no key for. Returns the unsubscribe function. */
function addPrompts(
  element: HTMLElement,
  prompts: readonly (readonly [Action, label: string])[],
): () => void {
  const place = document.createElement('span');
  const draw = () =>
    place.replaceChildren(
      ...prompts.flatMap(([action, label]) => {
        if (!hasKey(action)) return [];
        const key = document.createElement('kbd');
        key.textContent = keyOf(action);
        return [' ', key, ` ${label}`];
      }),
    );
  draw();
  element.append(place);
  return input.deviceChanged.on(draw);
}

export class Offers {
  readonly #root = document.createElement('div');
  #lines: Line[] = [];
  readonly #buttons = new OfferedButtons(['agree', 'refuse']);
  readonly #statuses = new Map<string, Status>();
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
    const { text, lapsesAfterMs } = offer;
    element.textContent = text;
    // A pad has no button to refuse: requests lapse.
    const endPrompts = addPrompts(element, [
      ['agree', t('offer.yes')],
      ['refuse', t('offer.no')],
    ]);
    const lapse = () => {
      this.#take(offer.key);
      offer.answer(null);
    };
    const timer = lapsesAfterMs === undefined ? undefined : setTimeout(lapse, lapsesAfterMs);
    const stop = () => {
      clearTimeout(timer);
      endPrompts();
    };
    this.#lines.push({ offer, element, stop });
    this.#root.append(element);
    this.#buttons.show(true);
  }

  /** Shows a status line above the requests. Another call with the same key replaces it. */
  showStatus({ key, text, holds }: StatusLine): void {
    this.hideStatus(key);
    const element = document.createElement('p');
    element.className = 'status';
    const words = document.createElement('span');
    words.textContent = text;
    element.append(words);
    let stop = () => {};
    if (holds) {
      const endPrompts = addPrompts(element, [[holds.action, holds.label]]);
      const endHold = whenHeld(holds.action, element, holds.act);
      stop = () => {
        endPrompts();
        endHold();
      };
    }
    this.#statuses.set(key, { element, words, stop });
    this.#root.prepend(element);
  }

  setStatus(key: string, text: string): void {
    const status = this.#statuses.get(key);
    if (status) status.words.textContent = text;
  }

  hideStatus(key: string): void {
    const status = this.#statuses.get(key);
    status?.stop();
    status?.element.remove();
    this.#statuses.delete(key);
  }

  /** Removes a request that its sender has taken back. */
  withdraw(key: string): void {
    this.#take(key);
  }

  /** Accepts a request, if there is one with this key. Returns whether there was. */
  accept(key: string): boolean {
    const offer = this.#take(key);
    offer?.answer(true);
    return offer !== null;
  }

  #take(key: string | undefined): Offer | null {
    const line = this.#lines.find(({ offer }) => offer.key === key);
    if (!line) return null;
    line.stop();
    line.element.remove();
    this.#lines = this.#lines.filter((other) => other !== line);
    this.#buttons.show(this.#lines.length > 0);
    return line.offer;
  }

  /** Answers the topmost request. */
  #answer(agrees: boolean): void {
    this.#take(this.#lines[0]?.offer.key)?.answer(agrees);
  }

  end(): void {
    for (const undo of this.#undo) undo();
    for (const { offer } of [...this.#lines]) this.#take(offer.key);
    for (const key of [...this.#statuses.keys()]) this.hideStatus(key);
    this.#root.remove();
  }
}

/**
 * Calls `act` when the action's key has been held for `HOLD_MS`; meanwhile the element has the class `held`. Returns
 * the unsubscribe function.
 */
function whenHeld(action: Action, element: HTMLElement, act: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const button = new OfferedButtons([action]);
  button.show(true);
  element.style.setProperty('--hold', `${HOLD_MS}ms`);
  const release = () => {
    clearInterval(timer);
    element.classList.remove('held');
  };
  const undo = input.onPressed(action, () => {
    release();
    element.classList.add('held');
    const since = performance.now();
    timer = setInterval(() => {
      const isHeld = input.held(action);
      if (isHeld && performance.now() - since < HOLD_MS) return;
      release();
      if (isHeld) act();
    }, HOLD_CHECK_MS);
  });
  return () => {
    release();
    undo();
    button.show(false);
  };
}
