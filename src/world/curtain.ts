/** A short dark moment between two scenes, like an eye that blinks. */

const FALL_MS = 90;
const RISE_MS = 160;

export class Curtain {
  readonly #cloth = document.createElement('div');

  constructor(canvas: HTMLElement) {
    this.#cloth.style.cssText =
      'position:absolute;inset:0;background:#000;opacity:0;pointer-events:none;will-change:opacity';
    canvas.after(this.#cloth);
  }

  async change(work: () => Promise<void>): Promise<void> {
    this.#draw(1, FALL_MS);
    await new Promise((resolve) => setTimeout(resolve, FALL_MS));
    try {
      await work();
    } finally {
      this.#draw(0, RISE_MS);
    }
  }

  #draw(opacity: number, milliseconds: number): void {
    this.#cloth.style.transition = `opacity ${milliseconds}ms ease-out`;
    this.#cloth.style.opacity = String(opacity);
  }

  close(): void {
    this.#cloth.remove();
  }
}
