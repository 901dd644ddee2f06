/** Loads the pass for foes' telegraphs when the first one is needed. Without it the game goes on. */

import type { Gpu } from '../gl/gpu';
import type { View } from '../view';
import type { FoeTelegraph, FoeTelegraphPass } from './foeTelegraph';

const NONE: readonly FoeTelegraph[] = [];

export class Telegraphs {
  readonly #gpu: Gpu;
  #pass: FoeTelegraphPass | null = null;
  #loading: Promise<void> | null = null;
  #list = NONE;

  constructor(gpu: Gpu) {
    this.#gpu = gpu;
  }

  restore(): void {
    this.#pass = null;
    this.#loading = null;
  }

  /** Returns how many will be drawn: none until the pass is loaded. */
  set(telegraphs: readonly FoeTelegraph[]): number {
    this.#list = telegraphs;
    if (telegraphs.length === 0) return 0;
    if (this.#pass) return telegraphs.length;
    this.#loading ??= import('./foeTelegraph')
      .then((module) => {
        this.#pass = new module.FoeTelegraphPass(this.#gpu);
      })
      .catch((error: unknown) => {
        console.warn(
          '[renderer] attack marks could not be loaded:',
          error instanceof Error ? error.message : error,
        );
      });
    return 0;
  }

  draw(view: View): void {
    if (this.#pass && this.#list.length > 0) this.#pass.draw(this.#list, view);
  }

  endFrame(): void {
    this.#list = NONE;
  }
}
