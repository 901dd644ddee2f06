/** Fades to black between two scenes. */

const FALL_MS = 90;
const RISE_MS = 160;
/** Waiting time after which the caption appears. */
const CAPTION_AFTER_MS = 700;

export class Curtain {
  readonly #overlay = document.createElement('div');
  readonly #caption = document.createElement('span');
  /** From the start of the fade until the new scene is there. */
  isDown = false;
  /** The scene is fully visible. */
  isClear = true;

  constructor() {
    this.#overlay.style.cssText =
      'position:absolute;inset:0;display:grid;place-content:end center;padding-bottom:22vh;background:#000;opacity:0;pointer-events:none;will-change:opacity';
    this.#caption.style.cssText = 'font:600 1.5rem var(--display);color:var(--lamp);opacity:0';
    this.#overlay.append(this.#caption);
  }

  attachTo(canvas: HTMLElement): void {
    canvas.after(this.#overlay);
  }

  /**
   * Runs `work` while the screen is black. Nested calls, such as a door at the end of a journey, share the
   * same fade.
   */
  async change(work: () => Promise<void>, caption = ''): Promise<void> {
    if (this.isDown) return work();
    this.isDown = true;
    this.isClear = false;
    this.#caption.textContent = caption;
    fade(this.#caption, 1, FALL_MS, CAPTION_AFTER_MS);
    fade(this.#overlay, 1, FALL_MS);
    await new Promise((resolve) => setTimeout(resolve, FALL_MS));
    try {
      await work();
    } finally {
      this.isDown = false;
      fade(this.#caption, 0, RISE_MS);
      fade(this.#overlay, 0, RISE_MS);
      setTimeout(() => {
        this.isClear = !this.isDown;
      }, RISE_MS);
    }
  }

  close(): void {
    this.#overlay.remove();
  }
}

function fade({ style }: HTMLElement, opacity: number, milliseconds: number, after = 0): void {
  style.transition = `opacity ${milliseconds}ms ease-out ${after}ms`;
  style.opacity = String(opacity);
}
