/** The horse's stamina bar, beside the player's own bars. */

import { placeHud } from '../hud/hudPlacer';
import { t } from '../words';
import './home.css';

/**
 * Keeps a small HUD element in step with a stamina share from 0 to 1, touching the page only when
 * the rounded percentage changes. The constructor adds the element hidden, and end removes it.
 */
export class BreathBar {
  readonly #element = document.createElement('div');
  readonly #level = document.createElement('i');
  #shown = -1;

  constructor(hud: HTMLElement) {
    this.#element.className = 'skin horse-breath';
    this.#element.hidden = true;
    this.#element.append(this.#level);
    hud.append(this.#element);
    placeHud({ piece: 'saddle', element: this.#element });
  }

  /** Called every frame; null hides it. */
  show(breath: number | null): void {
    // Null becomes -1, which differs from an empty bar at 0; 0.456 becomes 46.
    const percent = breath === null ? -1 : Math.round(breath * 100);
    if (percent === this.#shown) return;
    this.#shown = percent;
    this.#element.hidden = percent < 0;
    this.#element.setAttribute('aria-label', t('ride.breath'));
    this.#level.style.width = `${Math.max(0, percent)}%`;
  }

  end(): void {
    this.#element.remove();
  }
}
