/** Work in small steps, so that a frame does only as much of it as it has time for. */

export type Steps<T> = Generator<void, T>;

/** Runs all steps at once, blocking the caller. */
export function runToEnd<T>(steps: Steps<T>): T {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

/** Milliseconds per slice, short enough not to be noticed in a frame. */
export const SLICE_MS = 2;

/**
 * Runs all steps in slices, with frames in between. `milliseconds` is read before each slice ends, so a caller that
 * starts to wait can make the slices longer.
 */
export async function runInSlices<T>(steps: Steps<T>, milliseconds = () => SLICE_MS): Promise<T> {
  for (;;) {
    const begun = performance.now();
    do {
      const step = steps.next();
      if (step.done) return step.value;
    } while (performance.now() - begun < milliseconds());
    await new Promise<void>((resolve) => setTimeout(resolve));
  }
}
