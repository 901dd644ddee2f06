/** Keeps the screen on during play with a gamepad: systems take only keys and the mouse for a sign of activity. */

import { input } from './input';

/** Returns the function that lets the screen go dark again. */
export function keepScreenOn(): () => void {
  const stop = new AbortController();
  let lock: WakeLockSentinel | null = null;
  const apply = async () => {
    if (input.device === 'pad' && !document.hidden && !stop.signal.aborted) {
      // Browsers release it when the page is hidden. Some have none.
      if (!lock || lock.released) lock = (await navigator.wakeLock?.request('screen')) ?? null;
    } else {
      await lock?.release();
      lock = null;
    }
  };
  // One after the other, as each may take a moment.
  let last = Promise.resolve();
  const update = () => {
    last = last.then(apply).catch((error: unknown) => console.warn('[input] the screen may go dark:', error));
  };
  update();
  document.addEventListener('visibilitychange', update, { signal: stop.signal });
  const forget = input.deviceChanged.on(update);
  return () => {
    stop.abort();
    forget();
    update();
  };
}
