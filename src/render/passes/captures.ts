/** Pictures of the finished frame, taken before the browser clears it. */

interface Wish {
  readonly width: number;
  readonly height: number;
  readonly resolve: (picture: Blob) => void;
  readonly reject: (fault: unknown) => void;
}

export class Captures {
  readonly #wishes: Wish[] = [];

  /**
   * The promise settles only when `serve` next runs, since this call just queues the wish.
   */
  ask(width: number, height: number): Promise<Blob> {
    return new Promise((resolve, reject) => this.#wishes.push({ width, height, resolve, reject }));
  }

  serve(canvas: HTMLCanvasElement): void {
    // `splice(0)` empties the queue before any work, so each wish is served once even if its
    // context fails.
    for (const { width, height, resolve, reject } of this.#wishes.splice(0)) {
      const picture = new OffscreenCanvas(width, height);
      const context = picture.getContext('2d');
      if (!context) {
        reject(new Error('[renderer] no picture could be taken'));
        continue;
      }
      // The middle of the frame, as large as its shape allows.
      const scale = Math.min(canvas.width / width, canvas.height / height);
      // For a canvas of 1920 by 1080 and a wish of 400 by 400, the scale is 2.7, so a square of
      // 1080 is read from x = 420 and y = 0.
      const w = width * scale;
      const h = height * scale;
      context.imageSmoothingQuality = 'high';
      context.drawImage(canvas, (canvas.width - w) / 2, (canvas.height - h) / 2, w, h, 0, 0, width, height);
      picture.convertToBlob({ type: 'image/png' }).then(resolve, reject);
    }
  }
}
