/** The keys that work while one furnishes a house, along the lower edge of the view. */

import { input } from '../../systems/input/input';
import { t } from '../words';
import './home.css';

export class DecorBar {
  readonly #element = document.createElement('dl');

  constructor(hud: HTMLElement) {
    this.#element.className = 'skin decor-bar';
    this.#element.hidden = true;
    hud.append(this.#element);
  }

  /** With a piece in hand there is more to do. */
  show(holding: boolean): void {
    const touch = input.device === 'touch';
    const rows: readonly (readonly [what: string, keys: string])[] = holding
      ? [
          [t('decor.bar.place'), t('decor.bar.keys.place')],
          [t('decor.bar.back'), t('decor.bar.keys.back')],
          [t('decor.bar.look'), t(touch ? 'decor.bar.keys.lookTouch' : 'decor.bar.keys.look')],
          [t('decor.bar.turn'), t('decor.bar.keys.turn')],
          [t('decor.bar.raise'), t('decor.bar.keys.raise')],
          [t('decor.bar.fly'), t(touch ? 'decor.bar.keys.flyTouch' : 'decor.bar.keys.fly')],
        ]
      : [
          [t('decor.bar.take'), t('decor.bar.keys.place')],
          [t('decor.bar.done'), t('decor.bar.keys.back')],
          [t('decor.bar.fly'), t(touch ? 'decor.bar.keys.flyTouch' : 'decor.bar.keys.fly')],
        ];
    this.#element.replaceChildren(
      ...rows.flatMap(([what, keys]) => [element('dt', what), element('dd', keys)]),
    );
    this.#element.hidden = false;
  }

  hide(): void {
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
