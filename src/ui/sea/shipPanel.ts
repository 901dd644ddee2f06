/** The panel at the helm: damage, crew, shot, the guns' aim, and the enemy ship. */

import { placeHud } from '../hud/hudPlacer';
import { t } from '../words';
import './shipPanel.css';

export interface ShipPanelView {
  /** Fractions of the full values. */
  readonly hull: number;
  /** Null for a boat without sails. */
  readonly sails: number | null;
  /** Null for a boat without room for sailors. */
  readonly crew: number | null;
  readonly burns: boolean;
  /** The loaded kind of shot and how much is left; null for a ship without guns. */
  readonly shot: { readonly name: string; readonly left: number } | null;
  /** The guns that can hit, their range in metres, and the fraction that is loaded. */
  readonly aim: { readonly side: 'left' | 'right'; readonly range: number; readonly loaded: number } | null;
  /** `side` is its direction relative to the player's bow. */
  readonly foe: {
    readonly name: string;
    readonly hull: number;
    readonly away: number;
    readonly side: string;
  } | null;
  /** Tactical advice; empty in peace. */
  readonly advice: string;
  /** Debug figures; empty unless the player turned them on. */
  readonly values: string;
}

export class ShipPanel {
  readonly #element = document.createElement('div');
  readonly #hull = document.createElement('meter');
  readonly #sails = document.createElement('meter');
  readonly #people = document.createElement('p');
  readonly #aim = document.createElement('p');
  readonly #foe = document.createElement('p');
  readonly #advice = document.createElement('p');
  readonly #values = document.createElement('p');
  readonly #foeHull = document.createElement('meter');
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin ship-panel';
    this.#aim.className = 'aim';
    this.#advice.className = 'advice';
    this.#element.append(
      this.#advice,
      this.#foe,
      this.#foeHull,
      this.#aim,
      this.#people,
      this.#hull,
      this.#sails,
      this.#values,
    );
    this.#element.hidden = true;
    stage.append(this.#element);
    placeHud({ piece: 'ship', element: this.#element });
  }

  show(view: ShipPanelView): void {
    const shown = JSON.stringify(view);
    if (shown === this.#shown) return;
    this.#shown = shown;
    this.#element.hidden = false;
    for (const part of this.#element.children) (part as HTMLElement).hidden = false;
    const { hull, sails, crew, burns, shot, aim, foe } = view;
    this.#hull.value = hull;
    this.#hull.title = this.#hull.ariaLabel = t('sea.panel.hull');
    this.#sails.hidden = sails === null;
    this.#sails.value = sails ?? 0;
    this.#sails.title = this.#sails.ariaLabel = t('sea.panel.sails');
    const people = crew === null ? '' : t('sea.panel.crew', { crew });
    const loaded = shot ? ` · ${t('sea.panel.shot', { shot: shot.name, left: shot.left })}` : '';
    this.#people.textContent = burns ? t('sea.panel.burns') : people + loaded;
    this.#people.classList.toggle('burns', burns);
    this.#aim.textContent = aim
      ? t(aim.loaded < 1 ? 'sea.panel.loading' : `sea.panel.${aim.side}`, {
          range: aim.range,
          percent: Math.floor(aim.loaded * 10) * 10,
        })
      : '';
    this.#foe.textContent = foe ? t('sea.panel.foe', foe) : '';
    this.#advice.textContent = view.advice;
    this.#values.textContent = view.values;
    this.#foeHull.hidden = foe === null;
    this.#foeHull.value = foe?.hull ?? 0;
    this.#foeHull.ariaLabel = foe?.name ?? '';
  }

  /** Shows a single line instead of the panel, away from the helm; empty for nothing. */
  tell(line: string): void {
    if (line === this.#shown) return;
    this.#shown = line;
    this.#element.hidden = line === '';
    for (const part of this.#element.children)
      if (part !== this.#advice) (part as HTMLElement).hidden = line !== '';
    this.#advice.textContent = line;
  }

  end(): void {
    this.#element.remove();
  }
}
