/** Large digits over the world that count down to something that begins for several players at once. */

import './online.css';

export class Countdown {
  readonly #element = document.createElement('output');

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin countdown';
    stage.append(this.#element);
  }

  /** Shows the seconds left; nothing from zero on. */
  show(seconds: number): void {
    const text = seconds > 0 ? String(Math.ceil(seconds)) : '';
    if (this.#element.textContent !== text) this.#element.textContent = text;
  }

  end(): void {
    this.#element.remove();
  }
}
