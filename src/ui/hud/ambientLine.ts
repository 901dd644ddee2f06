/** A discreet line in the corner of the screen that fades in and out slowly. */

import './hud.css';

const FADE_MS = 900;

export class AmbientLine {
  readonly #element = document.createElement('div');
  readonly #line = document.createElement('p');
  #running: Animation | null = null;

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin hud';
    this.#line.className = 'ambient-line';
    this.#element.append(this.#line);
    stage.append(this.#element);
  }

  show(text: string, seconds: number): void {
    this.#line.textContent = text;
    // `seconds` counts only the time at full opacity. For 3 seconds the whole lasts 4800 ms, and
    // each fade takes 0.1875 of it.
    const duration = seconds * 1000 + FADE_MS * 2;
    const fade = FADE_MS / duration;
    // Stops the line before it, so that two fades never run on the element together.
    this.#running?.cancel();
    this.#running = this.#line.animate(
      [{ opacity: 0 }, { opacity: 1, offset: fade }, { opacity: 1, offset: 1 - fade }, { opacity: 0 }],
      { duration },
    );
  }

  end(): void {
    this.#element.remove();
  }
}
