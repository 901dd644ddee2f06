/** A line at the edge of the screen: the keys needed now, and what they do. */

import './hud.css';

export interface HintView {
  readonly keys: readonly string[];
  readonly text: string;
}

export class HintCard {
  readonly #element = document.createElement('div');
  readonly #card = document.createElement('aside');
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin hud';
    this.#card.className = 'hint-card';
    this.#card.hidden = true;
    this.#card.setAttribute('role', 'status');
    this.#element.append(this.#card);
    stage.append(this.#element);
  }

  show(hint: HintView | null): void {
    // The keys and the text, one per line, identify a hint: E and F with the text Open give three
    // lines. Null gives an empty text, the initial value, so a first call with null leaves the
    // card hidden.
    const shown = hint ? [...hint.keys, hint.text].join('\n') : '';
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#card.hidden = hint === null;
    if (!hint) return;
    const keys = hint.keys.map((name) => {
      const key = document.createElement('kbd');
      key.textContent = name;
      return key;
    });
    // Strings passed here become text nodes, so markup in a hint is not parsed.
    this.#card.replaceChildren(...keys, hint.text);
  }

  end(): void {
    this.#element.remove();
  }
}
