/** The edge of the picture reddens when the player is hurt, the more the harder the blow. */

const SECONDS = 0.55;

export class HurtFlash {
  readonly #element = document.createElement('div');
  #running: Animation | null = null;

  constructor(stage: HTMLElement) {
    this.#element.style.cssText =
      'position:absolute;inset:0;pointer-events:none;opacity:0;' +
      'background:radial-gradient(ellipse at center, transparent 45%, rgb(150 10 6 / 0.75) 120%)';
    stage.append(this.#element);
  }

  /** `share` is the part of the whole health that the blow took. */
  show(share: number): void {
    this.#running?.cancel();
    const opacity = Math.min(1, 0.35 + share * 3);
    this.#running = this.#element.animate([{ opacity }, { opacity: 0 }], {
      duration: SECONDS * 1000,
      easing: 'ease-out',
    });
  }

  end(): void {
    this.#element.remove();
  }
}
