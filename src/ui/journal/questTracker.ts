/** A card at the top right of the screen: the tracked quest and its next step. */

import { watchSetting } from '../../systems/settings/settings';
import { timeLeftText } from './dates';
import './journal.css';

export interface TrackedQuest {
  readonly name: string;
  /** The next step, otherwise the newest journal entry. */
  readonly text: string;
  /** Game minutes until the deadline; null if there is none. */
  readonly timeLeft: number | null;
}

export class QuestTracker {
  readonly #element = document.createElement('div');
  readonly #card = document.createElement('aside');
  readonly #name = document.createElement('b');
  readonly #text = document.createElement('p');
  readonly #way = document.createElement('small');
  readonly #left = document.createElement('small');
  readonly #stop: () => void;

  constructor(stage: HTMLElement) {
    this.#element.className = 'skin hud';
    this.#card.className = 'quest-card';
    this.#card.hidden = true;
    this.#way.className = 'way';
    this.#card.append(this.#name, this.#text, this.#way, this.#left);
    this.#element.append(this.#card);
    stage.append(this.#element);
    this.#stop = watchSetting('Gameplay', 'QuestTracker', (on) => {
      this.#element.hidden = !on;
    });
  }

  /** `way` is the direction and distance of the goal. */
  show(quest: TrackedQuest | null, way: string | null): void {
    this.#card.hidden = quest === null;
    if (!quest) return;
    this.#name.textContent = quest.name;
    this.#text.textContent = quest.text;
    this.#way.textContent = way ?? '';
    this.#left.textContent = quest.timeLeft === null ? '' : timeLeftText(quest.timeLeft);
  }

  end(): void {
    this.#stop();
    this.#element.remove();
  }
}
