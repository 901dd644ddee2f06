/** Work that can rest between its steps, so that a frame does only as much of it as it has time for. */

export type Steps<T> = Generator<void, T>;

/** The whole work, for whoever cannot go on without it. */
export function atOnce<T>(steps: Steps<T>): T {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

/** Milliseconds that a slice takes while nobody waits for the work. */
export const UNNOTICED = 2;

/** The whole work, a few milliseconds at a time: frames come in between. Who comes to wait for it may lengthen them. */
export async function inSlices<T>(steps: Steps<T>, milliseconds = () => UNNOTICED): Promise<T> {
  for (;;) {
    const begun = performance.now();
    do {
      const step = steps.next();
      if (step.done) return step.value;
    } while (performance.now() - begun < milliseconds());
    await new Promise<void>((resolve) => setTimeout(resolve));
  }
}
