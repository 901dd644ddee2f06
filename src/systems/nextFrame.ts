/** Browsers request no frames for a window that is hidden or covered. What must go on there runs this often. */
export const HIDDEN_INTERVAL_MS = 100;

/** Calls back in the next frame, or soon if there is none. */
export function inNextFrame(call: () => void): void {
  const frame = requestAnimationFrame(() => {
    clearTimeout(unseen);
    call();
  });
  const unseen = setTimeout(() => {
    cancelAnimationFrame(frame);
    call();
  }, HIDDEN_INTERVAL_MS);
}
