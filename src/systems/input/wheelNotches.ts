/** Counts the notches of a mouse wheel. A touchpad has none, and sends a turn in dozens of small parts. */

/** Minimum pixels of a wheel event that count as a full notch. Most browsers send 100, and fewer on scaled screens. */
const NOTCH_PX = 50;
/** Pixels after which smaller parts make up a notch. */
const PARTS_PX = 100;
/** After a pause of this many milliseconds any turn is a notch: on a Mac, a slow wheel sends only a few pixels. */
const PAUSE_MS = 80;

type Turn = Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'shiftKey' | 'timeStamp'>;

export class WheelNotches {
  #pixels = 0;
  #last = Number.NEGATIVE_INFINITY;

  /** 1 for a notch downwards, -1 for one upwards, and 0 if the notch is not complete. */
  turn({ deltaMode, deltaX, deltaY, shiftKey, timeStamp }: Turn): -1 | 0 | 1 {
    // With Shift, by which players run, a Mac turns the wheel to the side.
    const pixels = shiftKey && deltaY === 0 ? deltaX : deltaY;
    if (pixels === 0) return 0;
    const isNew = timeStamp - this.#last > PAUSE_MS;
    this.#last = timeStamp;
    this.#pixels = isNew ? 0 : this.#pixels + pixels;
    // Some browsers send lines instead of pixels.
    const isWhole = isNew || deltaMode !== 0 || Math.abs(pixels) >= NOTCH_PX;
    if (!isWhole && Math.abs(this.#pixels) < PARTS_PX) return 0;
    this.#pixels = 0;
    return pixels > 0 ? 1 : -1;
  }
}
