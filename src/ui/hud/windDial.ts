/** At the helm: wind direction, sail position and speed. */

import { t } from '../words';
import { placeHud } from './hudPlacer';
import './windDial.css';

export interface WindDialView {
  /** The direction in which the wind blows, in radians from the ship's heading. */
  readonly wind: number;
  /** Metres a second. */
  readonly strength: number;
  /** The yard's angle in radians; null while no sail is set. */
  readonly trim: number | null;
  /** Metres a second. */
  readonly speed: number;
}

const KNOTS_PER_MPS = 1.944;
const SVG = `<svg viewBox="-50 -50 100 100" aria-hidden="true">
  <circle r="46"/>
  <path class="boat" d="M0 -26 C10 -14 11 4 8 22 L-8 22 C-11 4 -10 -14 0 -26Z"/>
  <path class="yard" d="M-17 -4 Q0 -11 17 -4"/>
  <g class="wind"><path d="M0 44 L0 30 M-5 36 L0 29 L5 36"/></g>
</svg>`;

export class WindDial {
  readonly #element = document.createElement('div');
  readonly #yard: SVGElement;
  readonly #wind: SVGElement;
  readonly #speed = document.createElement('span');
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin wind-dial';
    this.#element.hidden = true;
    this.#element.innerHTML = SVG;
    this.#yard = this.#element.querySelector('.yard')!;
    this.#wind = this.#element.querySelector('.wind')!;
    this.#element.append(this.#speed);
    stage.append(this.#element);
    placeHud({ piece: 'helm', element: this.#element });
  }

  show({ wind, strength, trim, speed }: WindDialView): void {
    const degrees = (radians: number) => Math.round((radians * 180) / Math.PI);
    const knots = Math.round(Math.abs(speed) * KNOTS_PER_MPS);
    const thick = Math.min(6, 1.5 + strength * 0.4).toFixed(1);
    const shown = `${degrees(wind)} ${thick} ${trim === null ? '-' : degrees(trim)} ${knots}`;
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#element.hidden = false;
    this.#element.setAttribute('aria-label', t('sea.wind'));
    this.#wind.setAttribute('transform', `rotate(${degrees(wind)})`);
    this.#wind.style.strokeWidth = thick;
    this.#yard.style.visibility = trim === null ? 'hidden' : 'visible';
    if (trim !== null) this.#yard.setAttribute('transform', `rotate(${degrees(trim)})`);
    this.#speed.textContent = t('sea.knots', { speed: knots });
  }

  /** Sets the corner of the screen and the colour. */
  place(corner: string, colour: string): void {
    this.#element.dataset['corner'] = corner;
    this.#element.dataset['colour'] = colour;
  }

  /** Sets the size, and whether it grows with the screen. */
  resize(scale: number, by: string): void {
    const sizes: Readonly<Record<string, string>> = {
      doNotScale: `${16 * scale}px`,
      screenDimensions: `calc(${scale} * (0.5rem + 0.75vw))`,
    };
    this.#element.style.fontSize = sizes[by] ?? (scale === 1 ? '' : `${scale}em`);
  }

  hide(): void {
    if (this.#shown === '') return;
    this.#shown = '';
    this.#element.hidden = true;
  }

  end(): void {
    this.#element.remove();
  }
}
