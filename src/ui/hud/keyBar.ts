/**
 * The keys that work in the current mode, such as furnishing or travelling, as a list at the edge of the
 * screen.
 */

import './hud.css';

export type KeyRow = readonly [what: string, keys: string];

export class KeyBar {
  readonly #element = document.createElement('dl');
  #shown = '';

  constructor(hud: HTMLElement) {
    this.#element.className = 'skin key-bar';
    this.#element.hidden = true;
    hud.append(this.#element);
  }

  show(rows: readonly KeyRow[]): void {
    const shown = rows.join('\n');
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#element.replaceChildren(
      ...rows.flatMap(([what, keys]) => [element('dt', what), element('dd', keys)]),
    );
    this.#element.hidden = false;
  }

  hide(): void {
    if (this.#element.hidden) return;
    this.#shown = '';
    this.#element.hidden = true;
  }

  end(): void {
    this.#element.remove();
  }
}

function element(kind: 'dt' | 'dd', text: string): HTMLElement {
  const made = document.createElement(kind);
  made.textContent = text;
  return made;
}
