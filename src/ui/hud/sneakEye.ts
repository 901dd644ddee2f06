/**
 * An eye under the crosshair while the player sneaks: shut while undetected, half open while a foe is
 * suspicious.
 */

import { inEveryLanguage, t } from '../words';
import './sneakEye.css';

export type Noticed = 'hidden' | 'suspected' | 'seen';

/**
 * The data-noticed attribute holds the only copy of the state. It is absent while the eye is
 * hidden, and both show() and #name() read it back from the element.
 */
export class SneakEye {
  readonly #element = document.createElement('div');
  readonly #stop: () => void;

  constructor(stage: HTMLElement) {
    this.#element.classList.add('sneak-eye');
    this.#element.setAttribute('role', 'img');
    this.#element.append(document.createElement('i'));
    this.#element.hidden = true;
    stage.append(this.#element);
    this.#stop = inEveryLanguage(() => this.#name());
  }

  show(noticed: Noticed | null): void {
    const { dataset } = this.#element;
    // A missing attribute counts as null, so show(null) on a new eye returns here; the constructor
    // has already hidden it.
    if ((dataset['noticed'] ?? null) === noticed) return;
    this.#element.hidden = noticed === null;
    if (noticed) dataset['noticed'] = noticed;
    else delete dataset['noticed'];
    this.#name();
  }

  #name(): void {
    const { noticed } = this.#element.dataset;
    this.#element.ariaLabel = noticed ? t(`hud.sneak.${noticed}`) : '';
  }

  end(): void {
    // Ends the language callback, which would otherwise keep the removed element referenced.
    this.#stop();
    this.#element.remove();
  }
}
