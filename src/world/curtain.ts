/** Fades to black between two scenes. */

const FALL_MS = 90;
const RISE_MS = 160;
/** Waiting time after which the caption appears. */
const PATIENCE_MS = 700;

export class Curtain {
  readonly #cloth = document.createElement('div');
  readonly #caption = document.createElement('span');
  #down = false;
  /** The scene is fully visible. */
  up = true;

  constructor() {
    this.#cloth.style.cssText =
      'position:absolute;inset:0;display:grid;place-content:end center;padding-bottom:22vh;background:#000;opacity:0;pointer-events:none;will-change:opacity';
    this.#caption.style.cssText = 'font:600 1.5rem var(--display);color:var(--lamp);opacity:0';
    this.#cloth.append(this.#caption);
  }

  hangOver(canvas: HTMLElement): void {
    canvas.after(this.#cloth);
  }

  /**
   * Runs `work` while the screen is black. Nested calls, such as a door at the end of a journey, share the
   * same fade.
   */
  async change(work: () => Promise<void>, caption = ''): Promise<void> {
    if (this.#down) return work();
    this.#down = true;
    this.up = false;
    this.#caption.textContent = caption;
    fade(this.#caption, 1, FALL_MS, PATIENCE_MS);
    fade(this.#cloth, 1, FALL_MS);
    await new Promise((resolve) => setTimeout(resolve, FALL_MS));
    try {
      await work();
    } finally {
      this.#down = false;
      fade(this.#caption, 0, RISE_MS);
      fade(this.#cloth, 0, RISE_MS);
      setTimeout(() => {
        this.up = !this.#down;
      }, RISE_MS);
    }
  }

  close(): void {
    this.#cloth.remove();
  }
}

function fade({ style }: HTMLElement, opacity: number, milliseconds: number, after = 0): void {
  style.transition = `opacity ${milliseconds}ms ease-out ${after}ms`;
  style.opacity = String(opacity);
}
